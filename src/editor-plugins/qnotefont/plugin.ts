/** Font decorations and highlights: their stored and edited form, the commands that make them, and editing in them. */
import type { Editor } from 'hugerte'
import { MARKER } from '../shared/dom'
import { mirrorInRightToLeftText } from '../shared/mirroring'
import { refuseUndoLevelsWhile } from '../shared/undo-holds'
import { keepCaretInText } from './caret-at-edges'
import { registerFontCommands } from './commands'
import { convertDecorations } from './conversion'
import { handleDeletionAtEdges } from './delete-at-edges'
import { deleteWords } from './delete-words'
import { continueOnEnter } from './enter'
import { addOverlay } from './overlay'
import { addRecolouring } from './recolour'
import { repairBeforeChanges } from './repair'

/**
 * The keys are also the values handed to the insert command, and their order is the order of the
 * menu.
 */
export const DECORATION_LABELS = {
  border: '边框样式',
  slash: '斜体样式',
  angle: '括号样式',
  quote: '引用样式',
  background: '背景样式',
  clear: '清除样式',
}
const NEED_SELECTION = ['border', 'background']

export default function qnotefont(editor: Editor) {
  convertDecorations(editor)
  // Deleting, Enter and the repairs hold undo levels under this same name. With another name here,
  // their preparation would no longer be refused a level of its own.
  refuseUndoLevelsWhile(editor, ['fontInsertFlag'])
  // The overlay reads the document, window and body of the editor, which exist only after init.
  editor.on('init', () => addOverlay(editor))
  mirrorInRightToLeftText(editor, MARKER)
  addRecolouring(editor)
  keepCaretInText(editor)
  // The key handlers run in the order they are added here. Word deletion comes before the
  // single-character rules, which skip a key already handled. The repairs come before
  // continueOnEnter, because on Enter they delete a selection that touches a decoration and so
  // leave the collapsed caret it asks for.
  deleteWords(editor)
  repairBeforeChanges(editor)
  handleDeletionAtEdges(editor)
  continueOnEnter(editor)
  registerFontCommands(editor)

  const { registry } = editor.ui
  registry.addMenuButton('qnote-font', {
    text: '字体样式',
    fetch: (show) =>
      show(
        Object.entries(DECORATION_LABELS).map(([value, text]) => ({
          type: 'togglemenuitem',
          text,
          onAction: () =>
            editor.execCommand('InsertQnoteFontCollection', false, {
              value,
              needSelection: NEED_SELECTION.includes(value),
            }),
        })),
      ),
  })
  registry.addButton('qnote-hilitecolor', { text: '荧光笔', onAction: () => editor.execCommand('qnotehilitecolor') })
}
