/** The editing shortcuts. Each use is reported to analytics under its number. */
import type { Editor } from 'hugerte'
import { copySelection, cutSelection } from '../shared/clipboard-actions'
import { fire, sendTask, type NoArguments } from '../shared/events'

declare module '../shared/events' {
  interface NoteEvents {
    /** After a cut: a table empties its selected cells. */
    qnoteshortcut: NoArguments
  }
}

const TEXT_STYLES = [
  ['b', 'Bold', '7'],
  ['i', 'Italic', '8'],
  ['u', 'Underline', '9'],
  ['shift+e', 'Strikethrough', '10'],
] as const
const ALIGNMENTS = [
  ['l', 'JustifyLeft', '15'],
  ['e', 'JustifyCenter', '16'],
  ['r', 'JustifyRight', '17'],
] as const

/**
 * Keys of the engine that the note editor has no use for: they make headings and other blocks that a note can't hold,
 * print the page, and look for the engine's own menus.
 */
const UNWANTED = [
  ...['1', '2', '3', '4', '5', '6', '7', '8', '9'].map((digit) => `access+${digit}`),
  ...['meta+p', 'alt+F9', 'alt+F10', 'alt+F11'],
]

export default function qnoteshortscut(editor: Editor) {
  const report = (type: string) => sendTask(editor, 'SHORTCUT_FINISH', { type })
  const bind = (keys: string, type: string, action: () => void) =>
    editor.addShortcut(`meta+${keys}`, '', () => {
      report(type)
      action()
    })

  function cut() {
    cutSelection(editor)
    fire(editor, 'qnoteshortcut')
  }

  // The engine binds some of these keys while it starts, and the last binding holds.
  editor.on('init', () => {
    for (const keys of UNWANTED) editor.shortcuts.remove(keys)
    for (const [keys, command, type] of TEXT_STYLES) {
      bind(
        keys,
        type,
        () => editor.selection.getNode().closest('[data-forbidden-tool="All"]') || editor.execCommand(command),
      )
    }
    for (const [keys, command, type] of ALIGNMENTS) bind(keys, type, () => editor.execCommand(command))
    bind('c', '1', () => copySelection(editor))
    bind('x', '2', cut)
  })

  // The other keys for a cut on Windows.
  editor.on('keydown', (event) => {
    if (event.key !== 'Delete' || !event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return
    event.preventDefault()
    event.stopImmediatePropagation()
    report('2')
    cut()
  })

  editor.on('keydown', ({ key, ctrlKey, metaKey, shiftKey }) => {
    if (!ctrlKey && !metaKey) return
    if (key === 'v') report('3')
    else if (key?.toLowerCase() === 'z') report(shiftKey ? '6' : '5')
  })
}
