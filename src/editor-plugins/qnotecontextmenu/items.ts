/** What the items of the right-click menu do. */
import type { Editor, Ui } from 'hugerte'
import { refitVideo } from '../qnotevideo/video-size'
import { mayHaveClipboardItems, runClipboardAction } from '../shared/clipboard-actions'
import { findInNote, getAttr, matches, previousElementSibling } from '../shared/dom'
import { fire, type NoArguments } from '../shared/events'
import { leaveNextSymbol } from '../shared/list-symbols'
import { changeQuietly } from '../shared/quiet-change'
import { fileManager } from '../shared/resources'
import { sortAllSymbols } from '../shared/symbol-sort'

declare module '../shared/events' {
  interface NoteEvents {
    HideContextMenu: NoArguments
  }
}

/** By a block's tag: its element that names the file, unless that is the block, and what that name lacks. */
const FILES: Partial<Record<string, { selector?: string; extension?: string }>> = {
  'qnote-image': { selector: '.plugin-mode_main' },
  'qnote-video': { selector: '.plugin-mode_main' },
  'qnote-audio': { selector: '[data-file-uid]', extension: '.mp3' },
  'qnote-audio2': {},
  'qnote-doc': {},
}

/** `report` gets the item's number in analytics. */
export function addMenuItems(editor: Editor, report: (number: number) => void) {
  type Item = Ui.Menu.MenuItemInstanceApi
  function add(name: string, text: string, number: number, action: () => unknown, prepare?: (item: Item) => unknown) {
    editor.ui.registry.addMenuItem(name, {
      text,
      // An action returns false when it was refused.
      onAction: () => void (action() === false || report(number)),
      onSetup(item) {
        prepare?.(item)
        return () => undefined
      },
    })
  }
  const needsSelection = (item: Item) => item.setEnabled(!editor.selection.isCollapsed())
  const needsClipboard = async (item: Item) => item.setEnabled(await mayHaveClipboardItems())

  add('qnotecopy', '复制', 5, () => runClipboardAction(editor, 'Copy'), needsSelection)
  add('qnotecut', '剪切', 3, () => runClipboardAction(editor, 'Cut'), needsSelection)
  add('qnotepaste', '粘贴', 4, () => void runClipboardAction(editor, 'Paste'), needsClipboard)
  add('qnotesaveas', '另存为', 6, () => saveFile(editor))
  add('qnotedownload', '下载', 8, () => saveFile(editor))
  add('qnoteimagebig', '大图模式', 1, () => setPictureMode(editor, 0))
  add('qnoteimagesmall', '小图模式', 1, () => setPictureMode(editor, 1))
  add('qnotedelete', '删除', 2, () => deleteSelection(editor))
  add('qnoteopen', '打开', 7, () => fire(editor, 'QnoteOpenFileBySys'))
}

function saveFile(editor: Editor) {
  const block = editor.selection.getNode()
  const file = FILES[getAttr(block, 'data-qnote-tag')]
  if (!file) return
  const source = file.selector ? block.querySelector(file.selector) : block
  const metaId = fileManager()?.getResourceMap?.()[getAttr(source, 'data-guid')]?.metaId
  editor.execCommand('DownloadFile', true, {
    metaId,
    filename: getAttr(source, 'data-filename') + (file.extension ?? ''),
  })
}

function setPictureMode(editor: Editor, pictureMode: 0 | 1) {
  editor.getBody().dataset.imageMode = String(pictureMode)
  // The mode lies outside the undo history, so the widths that follow from it get no step of their own.
  changeQuietly(editor, () => findInNote(editor, 'video').forEach((video) => refitVideo(editor, video)))
  editor.execCommand('changePictureMode', false, { pictureMode })
}

function deleteSelection(editor: Editor) {
  leaveNextSymbol(editor)
  const rng = editor.selection.getRng()
  if (!matches(editor.selection.getNode(), '[data-mce-selected][contenteditable="false"]')) {
    if (fire(editor, 'QnoteContextChange', { action: 'Delete' }).prevent) return editor.focus()
    if (fire(editor, 'GetIsNeedIntoFont', { rng, node: rng.startContainer }).isNeed) {
      fire(editor, 'DeleteIntoFont', { prev: previousElementSibling(rng.startContainer) })
      return editor.focus()
    }
  }
  editor.execCommand('Delete')
  sortAllSymbols(editor)
}
