/** The tools that do their own work, where the others run one command of the editor. */
import type { Editor } from 'hugerte'
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { WS_ACTION } from '@/connection/phone-actions/vocabulary'
import { ACTION_MENU_MAP, type Tool } from '@/notes/editor-toolbar-config'
import { errorText, fire, showMessage } from '../shared/events'
import { exportNote } from './export-note'
import { changeOpenNote, openNote } from './note-settings'
import { takeFromPhone } from './phone-content'
import { SKIN_LABELS, skinBackground } from './skins'
import type { ToolButton } from './toolbar-tools'

const HANDWRITING_TIP = '手写笔记仅支持查看'
const INSERTIONS = { InsertQnoteVideo: '视频', InsertQnoteDoc: '附件', InsertQnoteAudio: '插入录音' }
const CARD_ACTIONS = { QnoteDocOpen: '打开附件', QnoteDocDownload: '下载附件' }

const insertions = Object.entries(INSERTIONS).map(([command, label]) => ({ name: command, label, command }))

const fromPhone = Object.entries(ACTION_MENU_MAP).map(([name, { action, label }]): ToolButton => {
  return { name, label: `手机${label}`, run: (editor) => takeFromPhone(editor, WS_ACTION[action], label) }
})

/** For the tools of the whole note, which no block at the caret switches off. */
const wholeNote = <T extends Partial<ToolButton>>(tool: T) => ({ ...tool, isDisabled: () => false })

const skins = SKIN_LABELS.map(([bgColor, label]) => ({
  name: 'PageConfig',
  label,
  swatch: skinBackground(bgColor),
  run: () => changeOpenNote({ bgColor }),
  isOn: () => openNote().bgColor === bgColor,
}))

const exports: ToolButton[] = [
  { name: 'word', label: '导出为 Word', run: (editor) => exportNote(editor, 'word') },
  { name: 'pdf', label: '导出为 PDF', run: (editor) => exportNote(editor, 'pdf') },
]

const cardActions = Object.entries(CARD_ACTIONS).map(([command, label]): ToolButton => {
  return { name: command, label, command, isDisabled: (editor) => !editor.selection.getNode().closest('.plugin-doc') }
})

const more: ToolButton[] = [{ name: 'count', label: '字数统计', run: showWordCount }, ...(isWeb ? [] : exports)]

export const SPECIAL_TOOLS: Partial<Record<Tool['component'], Partial<ToolButton>>> = {
  BtnScreenshot: { label: '截图', icon: 'crop', run: insertScreenshot },
  BtnRichtext: { label: '图片', icon: 'image', command: 'InsertQnoteImage' },
  BtnMorecon: { label: '插入', icon: 'plus', choices: [...insertions, ...fromPhone] },
  BtnFullscreen: wholeNote({
    label: '全屏',
    icon: 'fullscreen',
    run: toggleFullscreen,
    isOn: () => Boolean(document.fullscreenElement),
  }),
  BtnRemind: wholeNote({ label: '提醒', icon: 'insert-time', isOn: () => (openNote().alarmTime ?? 0) > 0 }),
  BtnPageConfig: wholeNote({ label: '背景', icon: 'color-picker', choices: skins.map(wholeNote) }),
  BtnMore: wholeNote({
    label: '更多',
    icon: 'more-drawer',
    choices: [...more.map(wholeNote), ...cardActions],
  }),
  BtnHdwtips: wholeNote({
    label: HANDWRITING_TIP,
    icon: 'info',
    run: (editor) => showMessage(editor, 'info', HANDWRITING_TIP),
  }),
}

async function insertScreenshot(editor: Editor) {
  try {
    const { code } = await hybridBridgeAsync('note/openScreenCapture', { hide: false })
    if (code === 0) fire(editor, 'ScreenCaptureInsert')
  } catch (error) {
    commonLog(`The screenshot failed: ${errorText(error)}`, 'error')
  }
}

/** The whole page, since menus and toasts stand outside the editor's element. */
function toggleFullscreen() {
  const change = document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
  change.catch((error) => commonLog(`Full screen was refused: ${errorText(error)}`, 'error'))
}

function showWordCount(editor: Editor) {
  showMessage(editor, 'info', `字数：${fire(editor, 'getQnoteWordCount').count}`)
}
