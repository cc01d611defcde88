/** The block that holds the settings of the whole note, and shows its two tips. The host saves it. */
import type { AstNode, Editor } from 'hugerte'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { delegateEvent, fire, later, onEachNote, type NoArguments } from '../shared/events'
import { escapeHtml, translate } from '../shared/markup'
import { getEditorFlag, setEditorFlag } from '../shared/note-flags'

declare module '../shared/events' {
  interface NoteEvents {
    QnoteCloseConfiltTips: NoArguments
  }
}

const CONFLICT_TIP = 'plugin-qnoteconfig-conflict'
const UNSUPPORTED_TIP = 'plugin-qnoteconfig-notype'
const TIP_CLOSED_FLAG = 'hasClickedNotype'
/** As long as the style sheet takes to open a tip. */
const TIP_OPENING_MS = 300

export default function qnoteconfig(editor: Editor) {
  editor.on('PreInit', () => {
    editor.parser.addNodeFilter('qnote-config', ([first]) => buildBlock(editor, first!))
    addBlockSerializer(editor, 'qnote-config', (nodes) => serializeEachSafely(editor, nodes, (node) => node.remove()))
  })
  onEachNote(editor, () => later(editor, 0, () => showUnsupportedTip(editor)))

  delegateEvent(editor, `.${CONFLICT_TIP}__close`, 'click', (icon) => {
    icon.parentElement!.classList.add('hide')
    fire(editor, 'QnoteCloseConfiltTips')
    fire(editor, 'qnoteDrawMak')
  })
  delegateEvent(editor, `.${UNSUPPORTED_TIP}__close`, 'click', (icon) => {
    setEditorFlag(editor, TIP_CLOSED_FLAG, true)
    icon.parentElement!.classList.remove('active')
    fire(editor, 'qnoteDrawMak')
  })
}

const tipHtml = (name: string, text: string, attributes = '') =>
  `<div class="${name}" ${attributes}><i class="${name}__info"></i><div class="${name}__content">${escapeHtml(text)}</div>` +
  `<i class="${name}__close" role="button" aria-label="${escapeHtml(translate('关闭'))}"></i></div>`

function buildBlock(editor: Editor, node: AstNode) {
  editor.getBody().setAttribute('data-image-mode', node.attr('data-image-mode') || '0')
  const conflict = node.attr('data-qnote-conflict') ?? ''
  const block = parseBlock(
    editor,
    '<div class="plugin-qnoteconfig" data-qnote-tag="qnote-config" data-qnote-preventdelete="true" ' +
      `data-qnote-conflict="${Boolean(conflict)}" contenteditable="false">` +
      '<span class="plugin-qnoteconfig-noshow">&nbsp;</span>' +
      tipHtml(CONFLICT_TIP, translate('多端冲突笔记 {0}', conflict), `data-conflict="${escapeHtml(conflict)}"`) +
      tipHtml(UNSUPPORTED_TIP, translate('此笔记中部分内容样式暂无法正常展示，尝试升级至更高版本。')) +
      '</div>',
  )
  for (const name of ['data-divider-info', 'data-symbol-info', 'data-font-info'])
    block.attr(name, node.attr(name) ?? '')
  // Without its end tag the element holds the rest of the note.
  node.parent!.insert(block, node, true)
  node.unwrap()
}

function showUnsupportedTip(editor: Editor) {
  const body = editor.getBody()
  const tip = body.querySelector(`.${UNSUPPORTED_TIP}`)
  if (!tip || !body.querySelector('.notype') || getEditorFlag(editor, TIP_CLOSED_FLAG)) return
  // The tip pushes the text down, away from the marks that are drawn behind it.
  const marks = editor.getDoc().getElementById('markcanvas')
  marks?.style.setProperty('display', 'none')
  tip.classList.add('active')
  // Opening a tip is no edit, so there must be nothing to undo after it.
  if (!editor.undoManager.hasUndo() && !editor.undoManager.hasRedo()) editor.undoManager.reset()
  later(editor, TIP_OPENING_MS, () => {
    marks?.style.removeProperty('display')
    fire(editor, 'qnoteDrawMak')
  })
}
