/** Plays recordings in their blocks. All state is in the block, so that it works on what an undo brings back too. */
import type { Editor } from 'hugerte'
import { changeFileBlock, findFileBlock } from '../filemanager/file-blocks'
import { NO_PRELOAD } from '../filemanager/live-media'
import { addressesOf, storedFileOf } from '../filemanager/stored-files'
import { formatDuration } from '../shared/display-texts'
import { closest, findInNote, getAttr } from '../shared/dom'
import { escapeHtml } from '../shared/markup'
import { BLOCK, pauseButton, PLAYBACK_VIEW, playbackView, RECORDING_VIEW, resumeButton } from './audio-block'

const SLIDER = `${BLOCK} .progress input`
const TOGGLE = '.audio-status-playing > [role="button"]'

export const idOf = (node: Node) => getAttr(closest(node, BLOCK), 'data-plugin-id')
const playerOf = (editor: Editor, id: string) => findFileBlock(editor, id)?.block.querySelector('audio') ?? undefined

function changePart(editor: Editor, id: string, selector: string, change: (part: HTMLElement) => void) {
  changeFileBlock(editor, id, ({ block }) => block.querySelectorAll<HTMLElement>(selector).forEach(change))
}

export function showDuration(editor: Editor, id: string, ms: number) {
  changePart(editor, id, 'h2.audio-ready__duration', (label) => label.replaceChildren(formatDuration(ms, 'ms')))
}

/** Returns false for a recording that hasn't ended. */
export function showPlaybackView(editor: Editor, id: string): boolean {
  const { 'data-name': name, 'data-createdate': date, 'data-duration': ms } = editor.resourceDataStore[id] ?? {}
  if (!date) return false
  const length = ms ? formatDuration(Number(ms), 'ms') : formatDuration(0)
  changePart(editor, id, RECORDING_VIEW, (view) => (view.outerHTML = playbackView(String(name), Number(date), length)))
  return true
}

/** Gives the block a new player; undefined when the block is gone or its file has no address. */
export async function createAudio(editor: Editor, id: string): Promise<HTMLAudioElement | undefined> {
  const record = findFileBlock(editor, id)?.resource
  const src = (await addressesOf(storedFileOf(editor, record?.dataset.guid)))?.origin ?? getAttr(record, 'src')
  if (!src) return undefined
  changeFileBlock(editor, id, ({ block }) => {
    block.querySelector('audio')?.remove()
    block.append(editor.dom.create('audio', { id, controls: '', hidden: '', ...NO_PRELOAD, src }))
  })
  return playerOf(editor, id)
}

/** From the start, or from where it was paused. */
export async function play(editor: Editor, id: string) {
  const present = playerOf(editor, id)
  const player = present && !present.error ? present : await createAudio(editor, id)
  if (!player) return
  pauseAllRecordings(editor)
  editor.execCommand('stopQnoteVideo', false, undefined, { skip_focus: true })
  changeToPlayStatus(editor, id)
  try {
    await player.play()
  } catch (error) {
    // A pause that came before the sound is no failure.
    if ((error as DOMException).name === 'AbortError') return
    changeToReadyStatus(editor, id)
    editor.windowManager.alert(escapeHtml((error as DOMException).message))
  }
}

export function audioPause(editor: Editor, id: string) {
  playerOf(editor, id)?.pause()
  changePart(editor, id, `.playing ${TOGGLE}`, (button) => (button.outerHTML = resumeButton()))
}

/** Both those that are being recorded and those that are playing. */
export function pauseAllRecordings(editor: Editor) {
  editor.metaDataAudioMedia.pruneAudioRegistry()
  for (const controller of editor.metaDataAudioMedia.controllers) controller.stop()
  for (const view of findInNote(editor, `${PLAYBACK_VIEW}.playing`)) audioPause(editor, idOf(view))
}

function setView(editor: Editor, id: string, from: string, to: string) {
  changePart(editor, id, PLAYBACK_VIEW, (view) => {
    view.classList.replace(from, to)
    view.querySelector(TOGGLE)!.outerHTML = pauseButton()
  })
}

const changeToPlayStatus = (editor: Editor, id: string) => setView(editor, id, 'ordinary', 'playing')

export function changeToReadyStatus(editor: Editor, id: string) {
  const player = playerOf(editor, id)
  if (player) player.currentTime = 0
  setView(editor, id, 'playing', 'ordinary')
}

function updateAudioCurrentTime(editor: Editor, player: HTMLAudioElement) {
  const percent = Math.round((player.currentTime / player.duration) * 100) || 0
  changePart(editor, idOf(player), '.audio-status-playing', (part) => {
    const slider = part.querySelector('input')!
    slider.value = String(percent)
    slider.style.backgroundSize = `${percent}% 100%`
    part.querySelector('.duration-currenttime')!.textContent = formatDuration(player.currentTime)
  })
}

export function listenAudioProgress(editor: Editor) {
  // A player's events don't bubble, but they can be caught on their way down.
  function onPlayer(name: string, handler: (player: HTMLAudioElement) => void) {
    const listener = ({ target }: Event) => {
      const player = target as HTMLAudioElement
      if (player.matches(`${BLOCK} > audio`)) handler(player)
    }
    editor.getBody().addEventListener(name, listener, true)
  }
  onPlayer('timeupdate', (player) => updateAudioCurrentTime(editor, player))
  onPlayer('ended', (player) => changeToReadyStatus(editor, idOf(player)))
  onPlayer('loadedmetadata', (player) => {
    if (Number.isFinite(player.duration)) showDuration(editor, idOf(player), player.duration * 1000)
  })

  // The slider is none of the editor's business: it would select the block, or take its keys for edits.
  const keepForSlider = (event: Event) => {
    const slider = closest(event.target as Node, SLIDER) as HTMLInputElement | null
    if (!slider) return
    event.stopImmediatePropagation()
    const player = playerOf(editor, idOf(slider))
    if (event.type === 'input' && player?.duration) player.currentTime = (slider.valueAsNumber / 100) * player.duration
  }
  editor.on('mousedown mouseup click keydown input', keepForSlider, true)
}
