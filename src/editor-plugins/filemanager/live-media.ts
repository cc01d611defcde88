/**
 * The engine clones the note for every save and undo level, and a clone of a player would fetch its file again. So players
 * are built with `NO_PRELOAD`, and only those that are really in the note are told to load.
 */
import type { Editor } from 'hugerte'
import { TWIN_HOLDER } from './file-blocks'

export const NO_PRELOAD = { preload: 'none' }

export function loadLiveMedia(editor: Editor) {
  const loaded = new WeakMap<HTMLMediaElement, string>()

  // A player fires this when it gets an address, whatever its `preload`; and again after `load`.
  function onLoadStart({ target }: Event) {
    const player = target as HTMLMediaElement
    if (!player.paused || player.closest(TWIN_HOLDER) || loaded.get(player) === player.src) return
    loaded.set(player, player.src)
    player.load()
  }
  // The event doesn't bubble, but it can be caught on its way down.
  editor.on('PreInit', () => editor.getBody().addEventListener('loadstart', onLoadStart, true))
}
