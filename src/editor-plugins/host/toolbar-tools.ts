/** The toolbar's buttons: the tools of the notes' toolbar tables, each with its look, its choices and its action. */
import type { Editor } from 'hugerte'
import { hybridBridgeAsync } from '@/base/bridge'
import { isMac } from '@/base/browser'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import {
  BASIC_TOOLS,
  COLOR_MAP,
  DISABLE_MAP,
  OTHER_TOOLS,
  POP_BTN_TEXT,
  POPOVER_TOOLS,
  TOOLTIP_TEXT,
  UNDOS_TOOLS,
  type Tool,
} from '@/notes/editor-toolbar-config'
import { COLOUR_LABELS } from '../qnotecolor/plugin'
import { getAttr } from '../shared/dom'
import { errorText, fire } from '../shared/events'
import { parseInert } from '../shared/markup'

export interface ToolButton {
  name: string
  label: string
  /** One of the engine's icons. Without one the label shows. */
  icon?: string
  swatch?: string
  command?: string
  value?: unknown
  /** For what is no command of the editor. */
  run?: (editor: Editor) => unknown
  choices?: ToolButton[]
}

const ICONS: Partial<Record<string, string>> = {
  Undo: 'undo',
  Redo: 'redo',
  FontSize: 'change-case',
  Bold: 'bold',
  Italic: 'italic',
  Underline: 'underline',
  StrikeThrough: 'strike-through',
  QnoteHilitecolor: 'highlight-bg-color',
  FontColor: 'text-color',
  Todos: 'checklist',
  ConNum: 'unordered-list',
  Justify: 'align-left',
  Screenshot: 'crop',
  Rich: 'image',
  ListTable: 'table',
  More: 'plus',
}

/** Like all of the editor's own texts, these are Chinese in every language. */
const LABELS: Record<string, string> = {
  ...TOOLTIP_TEXT,
  ...POP_BTN_TEXT,
  Undo: '撤销',
  Redo: '重做',
  FontColor: '文字颜色',
  Screenshot: '截图',
  Rich: '图片',
  More: '插入',
}

/** The values that a tool's command is offered with, and their labels. */
const VALUES: Partial<Record<string, Record<string, string>>> = {
  Font: {
    border: '边框样式',
    slash: '斜体样式',
    angle: '括号样式',
    quote: '引用样式',
    background: '背景样式',
    clear: '清除样式',
  },
  Symbol: {
    angle: '尖头字母',
    slash: '斜杠字母',
    period: '句号数字',
    frame: '矩形数字',
    comma: '逗号',
    dot: '句号',
    arrow: '箭头',
  },
  Divider: { line: '样式-直线', xxoo: '样式-xxoo', smile: '样式-鞋带' },
  Layout: { image: '图片布局', border: '边框布局', quote: '括号布局', waterfall: '瀑布流布局', symbol: '符号布局' },
  FontSize: Object.fromEntries([12, 14, 16, 18, 24, 36].map((size) => [`${size}px`, `${size}`])),
  FontColor: COLOUR_LABELS,
}

const INSERTIONS = { InsertQnoteVideo: '视频', InsertQnoteDoc: '附件', InsertQnoteAudio: '插入录音' }

const SPECIAL: Partial<Record<string, Partial<ToolButton>>> = {
  Screenshot: { run: insertScreenshot },
  Rich: { command: 'InsertQnoteImage' },
  More: { choices: Object.entries(INSERTIONS).map(([command, label]) => ({ name: command, label, command })) },
}

function labelOf(name: string): string {
  const markup = LABELS[name]!.replace(/\{\{\w+\}\}/, '').replace('<span>meta', `<span> ${isMac ? '⌘' : 'Ctrl'}`)
  return parseInert(markup).textContent
}

function buttonOf({ props: { name, cmd, val, children } }: Tool): ToolButton {
  const swatches: Partial<Record<string, string>> = name === 'FontColor' ? COLOR_MAP : {}
  const values = Object.entries(VALUES[name] ?? {})
  const choices =
    children?.map(buttonOf) ??
    values.map(([value, label]) => ({ name, label, command: cmd, value, swatch: swatches[value] }))
  const action = choices.length ? { choices } : { command: cmd || undefined, value: val }
  return { name, label: labelOf(name), icon: ICONS[name], ...action, ...SPECIAL[name] }
}

/** The note fills the window already, and only Windows has the capture program. */
const isOffered = ({ props: { name } }: Tool) => name !== 'Fullscreen' && (name !== 'Screenshot' || (!isWeb && !isMac))

export const TOOL_GROUPS = [
  UNDOS_TOOLS,
  POPOVER_TOOLS,
  BASIC_TOOLS.flatMap(({ children = [] }) => children),
  OTHER_TOOLS,
].map((tools) => tools.filter(isOffered).map(buttonOf))

async function insertScreenshot(editor: Editor) {
  try {
    const { code } = await hybridBridgeAsync('note/openScreenCapture', { hide: false })
    if (code === 0) fire(editor, 'ScreenCaptureInsert')
  } catch (error) {
    commonLog(`The screenshot failed: ${errorText(error)}`, 'error')
  }
}

export function isToolDisabled(editor: Editor, { name }: ToolButton): boolean {
  if (name === 'Undo') return !editor.undoManager.hasUndo()
  if (name === 'Redo') return !editor.undoManager.hasRedo()
  const region = getAttr(editor.selection.getNode().closest('[data-forbidden-tool]'), 'data-forbidden-tool')
  const names = (DISABLE_MAP as Partial<Record<string, string>>)[region]?.split(' ') ?? []
  return names.includes('All') || names.includes(name)
}

export function runTool(editor: Editor, { command, value, run }: ToolButton) {
  if (run) return void run(editor)
  editor.execCommand('beforeExecQnoteCommand')
  editor.execCommand(command!, false, value)
  // So that the format survives a click at the same place.
  if (command === 'fontsize') fire(editor, 'applyFormat', { name: command, vars: { value: String(value) } })
  else if (command === 'AddQnoteColor')
    fire(editor, 'applyFormat', { name: 'qnoteforecolor', vars: { value: String(value) } })
  else fire(editor, editor.queryCommandState(command!) ? 'applyFormat' : 'QnoteRemoveFormat', { name: command! })
}

/** These can also be dragged into the text. */
export const DRAGGED_TOOLS = [
  'Font',
  'Symbol',
  'Divider',
  'Layout',
  'FontSize',
  'FontColor',
  'Bold',
  'Italic',
  'Underline',
  'StrikeThrough',
  'QnoteHilitecolor',
]
