/** The toolbar's buttons: the tools of the notes' toolbar tables, each with its look, its choices and its action. */
import type { Editor } from 'hugerte'
import { computed } from 'vue'
import { isMac } from '@/base/browser'
import { isWeb } from '@/base/common/build'
import { t, type TextKey } from '@/base/texts'
import {
  BASIC_TOOLS,
  COLOR_MAP,
  CONFIG_TOOLS,
  DISABLE_MAP,
  HDW_CONFIG_TOOLS,
  HDW_UNDOS_TOOLS,
  ICON_KEY_MAP,
  OTHER_TOOLS,
  POP_BTN_TEXT,
  POPOVER_TOOLS,
  Tags,
  TOOLTIP_TEXT,
  UNDOS_TOOLS,
  type Tool,
} from '@/notes/editor-toolbar-config'
import { DIVIDER_LABELS } from '../divider/plugin'
import { LAYOUT_LABELS } from '../layout/plugin'
import { COLOUR_LABELS } from '../qnotecolor/plugin'
import { DECORATION_LABELS } from '../qnotefont/plugin'
import { setCaretAfter } from '../shared/caret'
import { closest, getAttr } from '../shared/dom'
import { fire } from '../shared/events'
import { parseInert } from '../shared/markup'
import { firstSelectedCharacter } from '../shared/points'
import { isInRightToLeftLine } from '../shared/text-direction'
import { SYMBOL_LABELS } from '../symbol/plugin'
import { translateLabel } from './labels'
import { specialTools } from './special-tools'
import { styleIcon, type StyleIcon } from './style-icons'

export interface ToolButton {
  name: string
  label: string
  /** One of the engine's icons. Without one the label shows. */
  icon?: string
  /** A value for `background`. */
  swatch?: string
  command?: string
  value?: unknown
  /** For what is no command of the editor. */
  run?: (editor: Editor) => unknown
  choices?: ToolButton[]
  /** These two override the state derived from the command and the block at the caret. */
  isOn?: (editor: Editor) => boolean
  isDisabled?: (editor: Editor) => boolean
}

/** The engine's, by the name that the tables have for them. */
const ICONS: Partial<Record<string, string>> = {
  'editor-undo': 'undo',
  'editor-redo': 'redo',
  'editor-font-bold': 'bold',
  'editor-italic': 'italic',
  'editor-underline': 'underline',
  'editor-strikethrough': 'strike-through',
  'editor-hilitecolor': 'highlight-bg-color',
  'editor-font-color': 'text-color',
  'editor-todos': 'checklist',
  'editor-list-ul': 'unordered-list',
  'editor-align-left': 'align-left',
  'toolbar-fullscreen': 'crop',
  'toolbar-photo': 'image',
  'toolbar-table': 'table',
  'toolbar-add': 'plus',
  // The tables have none for it.
  FontSize: 'change-case',
}

const LABELS: Record<string, string> = { ...TOOLTIP_TEXT, ...POP_BTN_TEXT }
const OWN_LABELS: Partial<Record<string, TextKey>> = {
  Undo: 'home.note-undo',
  Redo: 'home.note-redo',
  FontColor: 'home.note-text-colour',
}

/** The values that a tool's command is offered with, and their labels. */
const VALUES: Partial<Record<string, Record<string, string>>> = {
  Font: DECORATION_LABELS,
  Symbol: SYMBOL_LABELS,
  Divider: DIVIDER_LABELS,
  Layout: LAYOUT_LABELS,
  FontSize: Object.fromEntries([12, 14, 16, 18, 24, 36].map((size) => [`${size}px`, `${size}`])),
  FontColor: COLOUR_LABELS,
}

function labelOf(name: string): string {
  if (OWN_LABELS[name]) return t(OWN_LABELS[name])
  const [label = '', shortcut = ''] = (LABELS[name] ?? '').replace(/\{\{\w+\}\}/, '').split('<span>')
  const keys = parseInert(shortcut.replace('meta', isMac ? '⌘' : 'Ctrl')).textContent
  return `${translateLabel(label)} ${keys}`.trim()
}

function buttonOf({ component, props: { name, icon, cmd, val, children } }: Tool): ToolButton {
  const swatches: Partial<Record<string, string>> = name === 'FontColor' ? COLOR_MAP : {}
  const values = Object.entries(VALUES[name] ?? {})
  const choices =
    children?.map((child) => ({ ...buttonOf(child), icon: undefined })) ??
    values.map(([value, label]) => ({
      name,
      label: translateLabel(label),
      command: cmd,
      value,
      swatch: swatches[value] && `linear-gradient(${swatches[value]} 0 0), #fff`,
    }))
  const action = choices.length ? { choices } : { command: cmd || undefined, value: val }
  return { name, label: labelOf(name), icon: ICONS[icon || name], ...action, ...specialTools.value[component] }
}

/** Only Windows has the capture program. */
const isOffered = ({ component }: Tool) => component !== 'BtnScreenshot' || (!isWeb && !isMac)

const groupsOf = (...lists: Tool[][]) => lists.map((tools) => tools.filter(isOffered).map(buttonOf))

const TEXT_TOOLS = BASIC_TOOLS.flatMap(({ children = [] }) => children)
export const toolGroups = computed(() => groupsOf(UNDOS_TOOLS, POPOVER_TOOLS, TEXT_TOOLS, OTHER_TOOLS, CONFIG_TOOLS))
export const handwritingToolGroups = computed(() => groupsOf(HDW_UNDOS_TOOLS, HDW_CONFIG_TOOLS))

function alignmentOf(element: Element): string {
  const { textAlign } = getComputedStyle(closest(element, 'p, li') ?? element)
  if (textAlign !== 'start') return textAlign
  return isInRightToLeftLine(element) ? 'right' : 'left'
}

/** A choice is on when the caret has its style, colour or size. */
export function isToolOn(editor: Editor, { name, command, value, isOn }: ToolButton): boolean {
  if (isOn) return isOn(editor)
  const el = firstSelectedCharacter(editor.selection.getRng())?.node.parentElement ?? editor.selection.getNode()
  if (command === 'InsertOrderedList') {
    const isLettered = Boolean(el.closest('ol')?.style.listStyleType)
    return editor.queryCommandState(command) && isLettered === Boolean(value)
  }
  if (command?.startsWith('justify')) return command === `justify${alignmentOf(el)}`
  if (!value) return Boolean(command && editor.queryCommandState(command))
  if (name === 'FontSize') return value === `${fire(editor, 'GetCurrentFontSize', { el }).font}px`
  if (name === 'FontColor') return value === (getAttr(el.closest('span[vcolor]'), 'vcolor') || 'black')
  // Unlike the highlighter, it also makes the text bold.
  if (value === 'background') return Boolean(el.closest('qnote-mark strong'))
  if (name === 'Font' && value === getAttr(el.closest('qnote-underline'), 'outer')) return true
  const styleKey = ICON_KEY_MAP[Tags[name as keyof typeof Tags]]
  return Boolean(styleKey) && value === getAttr(el.closest(`[${styleKey}]`), styleKey)
}

/** A choice has the icon of its style, a menu's button that of the style at the caret. */
export function styleIconOfTool(editor: Editor, { name, value, choices }: ToolButton): StyleIcon | undefined {
  const tag = Tags[name as keyof typeof Tags]
  return tag && styleIcon(tag, String(value ?? choices?.find((choice) => isToolOn(editor, choice))?.value))
}

export function isToolDisabled(editor: Editor, { name, isDisabled }: ToolButton): boolean {
  if (isDisabled) return isDisabled(editor)
  if (name === 'Undo') return !editor.undoManager.hasUndo()
  if (name === 'Redo') return !editor.undoManager.hasRedo()
  const around = editor.selection.getNode().closest('[data-forbidden-tool], li')
  // Lists are saved as they stand in the document, so they carry no mark.
  const region = around?.matches('li') ? 'ListsType' : getAttr(around, 'data-forbidden-tool')
  const names = (DISABLE_MAP as Partial<Record<string, string>>)[region]?.split(' ') ?? []
  return names.includes('All') || names.includes(name)
}

const FORMATS_WITH_VALUE: Partial<Record<string, string>> = { fontsize: 'fontsize', AddQnoteColor: 'qnoteforecolor' }

export function runTool(editor: Editor, { command, value, run }: ToolButton) {
  if (run) return void run(editor)
  // At a line's number or a divider the tools go on behind it. Other blocks switch them off.
  const block = editor.selection.getNode()
  if (block.matches('[data-mce-selected][data-qnote-tag]:not([data-forbidden-tool])')) setCaretAfter(editor, block)
  editor.execCommand('beforeExecQnoteCommand')
  // A format is remembered with the caret's place, to survive a click there. A new size changes the caret's own.
  const name = FORMATS_WITH_VALUE[command!]
  if (name) fire(editor, 'applyFormat', { name, vars: { value: String(value) } })
  editor.execCommand(command!, false, value)
  if (!name) fire(editor, editor.queryCommandState(command!) ? 'applyFormat' : 'QnoteRemoveFormat', { name: command! })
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
