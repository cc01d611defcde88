/** The right-click menu of text and blocks. Tables and font decorations have their own. */
import type { Editor } from 'hugerte'
import { closest, CONFIG_BLOCK, POPUP } from '../shared/dom'
import { sendTask } from '../shared/events'
import { fileManager } from '../shared/resources'
import { addMenuItems } from './items'

/** The menus as analytics number them. */
enum MenuKind {
  Picture = 1,
  Video = 2,
  Table = 3,
  Text = 4,
}

const CLIPBOARD = ['qnotecopy', 'qnotecut', 'qnotepaste']

export default function qnotecontextmenu(editor: Editor) {
  let kind = MenuKind.Picture
  addMenuItems(editor, (btn_name) => sendTask(editor, 'CONTEXTMENU_CLICK', { type: kind, btn_name }))

  editor.ui.registry.addContextMenu('textmenu', {
    update(element) {
      const isInCells = element.closest('.tc-toolbar__plus-wrap, .tc-table__cell--selected')
      if (isInCells) kind = MenuKind.Table
      if (isInCells || element.closest(`${CONFIG_BLOCK}, #word_count`)) return ''
      editor.execCommand('HidePopover')
      const menu = menuForSelection(editor)
      if (menu?.kind) sendTask(editor, 'CONTEXTMENU_EXPOSUR', { type: (kind = menu.kind) })
      return menu ? [...menu.items, 'qnotedelete'].join(' ') : ''
    },
  })
}

function menuForSelection(editor: Editor): { kind?: MenuKind; items: string[] } | undefined {
  const node = editor.selection.getNode()
  const tag = editor.selection.isCollapsed() ? '' : node.dataset.qnoteTag
  const pictureMode = editor.getBody().dataset.imageMode === '1' ? 'qnoteimagebig' : 'qnoteimagesmall'
  const fileItems = fileManager()?.IS_WEB ? ['qnotedownload', ...CLIPBOARD] : ['qnoteopen', ...CLIPBOARD, 'qnotesaveas']

  if (tag === 'qnote-image' || (tag === 'qnote-shorthand' && node.querySelector('img'))) {
    const isDoodle = node.matches('[data-image-type="tuya"], :has([data-image-type="tuya"])')
    return { kind: MenuKind.Picture, items: [...CLIPBOARD, 'qnotesaveas', ...(isDoodle ? [] : [pictureMode])] }
  }
  if (tag === 'qnote-video') return { kind: MenuKind.Video, items: [...fileItems, pictureMode] }
  if (tag === 'qnote-doc' || tag === 'qnote-audio2') return { items: fileItems }
  if (tag === 'qnote-audio')
    return node.querySelector('.status-recording') ? undefined : { items: [...CLIPBOARD, 'qnotesaveas'] }
  return closest(node, POPUP) ? undefined : { kind: MenuKind.Text, items: CLIPBOARD }
}
