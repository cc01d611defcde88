/** The vocabulary of the note editor's toolbar: its tools, icons, texts, colours and background skins. */
import type { WS_ACTION } from '@/connection/phone-actions/vocabulary'

/** The blocks whose style has an icon on the toolbar. */
export enum Tags {
  /**
   * ICON_MAP is typed as a record over this enum, so a new member fails to compile until it has
   * icons there. TAGS_NAME_MAP and ICON_KEY_MAP have no such check and must be extended by hand.
   */
  Divider = 'qnote-divider',
  Layout = 'qnote-layout',
  Symbol = 'qnote-symbol',
  Font = 'qnote-font',
}

/** @public */
export const TAGS_NAME_MAP = {
  [Tags.Divider]: 'Divider',
  [Tags.Layout]: 'Layout',
  [Tags.Symbol]: 'Symbol',
  [Tags.Font]: 'Font',
} as const

/** @public */
export const ICON_PREFIX = 'editor-cubic-'

/** The attribute that holds a block's style type. */
export const ICON_KEY_MAP = {
  [Tags.Divider]: 'data-divider-type',
  [Tags.Layout]: 'data-layout-type',
  [Tags.Symbol]: 'data-symbol-type',
  [Tags.Font]: 'data-font-type',
} as const

/**
 * Builds the icon names of one block from its style types, with the bare tool name under
 * `default`. For example, `icons('layout', ['quote'])` gives `{ default: 'layout', quote:
 * 'layout-quote' }`. A style whose icon doesn't follow this pattern is spread in by hand
 * afterwards: `xxoo` shows `divider-xoxo`, and `clear` shows plain `font`.
 */
const icons = (tool: string, styles: string[]): Record<string, string> => ({
  default: tool,
  ...Object.fromEntries(styles.map((style) => [style, `${tool}-${style}`])),
})

/** By block and style type. */
export const ICON_MAP: Record<Tags, Record<string, string>> = {
  [Tags.Divider]: { ...icons('divider', ['line', 'smile']), xxoo: 'divider-xoxo' },
  [Tags.Layout]: icons('layout', ['quote', 'border', 'waterfall', 'image', 'symbol']),
  [Tags.Symbol]: icons('symbol', ['angle', 'slash', 'period', 'frame', 'arrow', 'comma', 'dot']),
  [Tags.Font]: { ...icons('font', ['border', 'slash', 'quote', 'background', 'angle']), clear: 'font' },
}

/** Markup. The toolbar replaces "meta" with the command key, and fills the placeholders. */
export const TOOLTIP_TEXT = {
  Bold: '粗体<span>meta+<i>B</i></span>',
  Italic: '斜体<span>meta+<i>I</i></span>',
  Underline: '下划线<span>meta+<i>U</i></span>',
  ConNum: '编号列表',
  PaIndent: '段落缩进',
  Justify: '对齐方式',
  QnoteHilitecolor: '荧光笔',
  Todos: '任务列表',
  StrikeThrough: '删除线<span>meta+<i>Shift+E</i></span>',
  FontSize: '字号',
  ListTable: '表格',
  Font: '{{font}}文字样式',
  Symbol: '{{symbol}}符号',
  Layout: '{{layout}}图文模板',
  Divider: '{{divider}}分割线',
} as const

/**
 * The keys are the `name`s of the buttons inside the popover menus, so their case counts:
 * `alignleft` is written as in the Justify menu, not like `Justify` itself.
 */
export const POP_BTN_TEXT = {
  ListUl: '无序编号',
  ListOl: '数字编号',
  ListAOl: '字母编号',
  alignleft: '左对齐',
  aligncenter: '居中对齐',
  alignright: '右对齐',
  Indent: '缩进',
  Shrink: '缩出',
} as const

/**
 * The two grays are black at 60% and 30% opacity, so what they look like depends on the background
 * behind them. The other colours are opaque.
 */
export const COLOR_MAP = {
  black: '#000000',
  gray: 'rgba(0,0,0,0.60)',
  lightgray: 'rgba(0,0,0,0.30)',
  red: '#E44C55',
  orange: '#EF8733',
  yellow: '#F3C443',
  green: '#58B05C',
  blue: '#4258F6',
  purple: '#C742F6',
} as const

/** A note's `bgColor`. */
export enum SKIN_TYPE {
  /**
   * The numbers are what notes carry, so changing one would give existing notes another
   * background. In SKIN_MAP 101 to 105 are plain colours and the numbers below 100 are pictures.
   * They have gaps and don't follow the pictures' numbering: 6 shows `skin-1`, while 1 shows
   * `skin-6`. A number without a member, such as 2, finds nothing in SKIN_MAP.
   */
  White = 101,
  Gray = 102,
  Yellow = 103,
  Red = 104,
  Blue = 105,
  Flower = 6,
  Leaf = 7,
  Watermelon = 10,
  Boat = 9,
  Envelope = 8,
  Sand = 1,
  Cloth = 3,
  Olive = 4,
  Purple = 12,
  Green = 13,
  Pink = 14,
  Sky = 15,
}

/** A colour as #RRGGBBAA, or the name of a background picture. */
export const SKIN_MAP: Record<SKIN_TYPE, { kind: 'color' | 'image'; value: string }> = {
  [SKIN_TYPE.White]: { kind: 'color', value: '#ffffff00' },
  [SKIN_TYPE.Gray]: { kind: 'color', value: '#D4D4D433' },
  [SKIN_TYPE.Yellow]: { kind: 'color', value: '#FFE03742' },
  [SKIN_TYPE.Red]: { kind: 'color', value: '#F2984233' },
  [SKIN_TYPE.Blue]: { kind: 'color', value: '#65BBFD33' },
  [SKIN_TYPE.Flower]: { kind: 'image', value: 'skin-1' },
  [SKIN_TYPE.Leaf]: { kind: 'image', value: 'skin-2' },
  [SKIN_TYPE.Watermelon]: { kind: 'image', value: 'skin-3' },
  [SKIN_TYPE.Boat]: { kind: 'image', value: 'skin-4' },
  [SKIN_TYPE.Envelope]: { kind: 'image', value: 'skin-5' },
  [SKIN_TYPE.Sand]: { kind: 'image', value: 'skin-6' },
  [SKIN_TYPE.Cloth]: { kind: 'image', value: 'skin-7' },
  [SKIN_TYPE.Olive]: { kind: 'image', value: 'skin-8' },
  [SKIN_TYPE.Purple]: { kind: 'image', value: 'skin-9' },
  [SKIN_TYPE.Green]: { kind: 'image', value: 'skin-10' },
  [SKIN_TYPE.Pink]: { kind: 'image', value: 'skin-11' },
  [SKIN_TYPE.Sky]: { kind: 'image', value: 'skin-12' },
}

/**
 * Buttons that have a component of their own. The template type in Tool puts `Btn` before each, so
 * `Undos` becomes `BtnUndos`.
 */
type SpecialButton = 'Screenshot' | 'Richtext' | 'Morecon' | 'Fullscreen' | 'Undos' | 'Remind' | 'PageConfig' | 'More'

/**
 * One entry of the toolbar. Buttons can be nested in two places: a popover menu keeps them in
 * `props.children`, a collapsing group in `children` beside `props`. Code that looks for a tool by
 * name has to search both.
 */
export interface Tool {
  /** `BtnBase` runs its command, `BtnPopover` opens a popover, `BtnCollapse` folds its children. */
  component: `Btn${'Base' | 'Popover' | 'Collapse' | 'Hdwtips' | SpecialButton}`
  props: {
    /**
     * DISABLE_MAP uses the same spellings in its space-separated lists, for example `ListGroup` or
     * `Rich`, so a tool renamed here must be renamed there too.
     */
    name: string
    /**
     * Empty for tools that name no icon here, such as FontSize.
     */
    icon: string
    /**
     * Empty where the tool runs no command of its own, as with menus and groups. It doesn't
     * identify a tool: ListOl and ListAOl share `InsertOrderedList`, and only `val` makes the
     * second one use letters.
     */
    cmd: string
    /** The command's value. */
    val?: object
    /** The buttons of a popover menu. */
    children?: Tool[]
  }
  /** The tools of a collapsing group. */
  children?: Tool[]
}

/**
 * Keeps the lists below to one line per tool. An icon or command left out becomes an empty string,
 * not undefined, which Tool requires.
 */
function tool(
  component: Tool['component'],
  name: string,
  icon = '',
  cmd = '',
  more: Partial<Tool['props']> = {},
): Tool {
  // `more` is spread last, so it adds `val` or `children` and would also win over the name, icon
  // or command given before it.
  return { component, props: { name, icon, cmd, ...more } }
}

/**
 * A popover that only holds other buttons. Its own command stays empty because each child brings
 * one, and its icon is that of its first child in both menus below.
 */
const menu = (name: string, icon: string, children: Tool[]) => tool('BtnPopover', name, icon, '', { children })

/**
 * This tool and the next two each stand in two lists as the same object. A change made to it at
 * run time through one list would therefore show in the other.
 */
const LAYOUT = tool('BtnPopover', 'Layout', 'editor-cubic', 'InsertLayout')
const FULLSCREEN = tool('BtnFullscreen', 'Fullscreen')
const MORE = tool('BtnMore', 'More')

/**
 * Unlike the popovers made by `menu`, these have a command and no `children`. Their names are the
 * values of TAGS_NAME_MAP.
 */
export const POPOVER_TOOLS = [
  tool('BtnPopover', 'Font', 'editor-cubic-big', 'InsertQnoteFont'),
  tool('BtnPopover', 'Symbol', 'editor-cubic', 'InsertSymbol'),
  tool('BtnPopover', 'Divider', 'editor-cubic', 'InsertDivider'),
  LAYOUT,
]

/**
 * A single collapsing group. Its children are added by spreading, because `tool` can only fill
 * `props`. The nesting goes three levels deep: ListUl is found through ListGroup's `children` and
 * then ConNum's `props.children`.
 */
export const BASIC_TOOLS: Tool[] = [
  {
    ...tool('BtnCollapse', 'ListGroup'),
    children: [
      tool('BtnPopover', 'FontSize', '', 'fontsize'),
      tool('BtnBase', 'Bold', 'editor-font-bold', 'bold'),
      tool('BtnBase', 'Italic', 'editor-italic', 'italic'),
      tool('BtnBase', 'Underline', 'editor-underline', 'underline'),
      tool('BtnBase', 'StrikeThrough', 'editor-strikethrough', 'strikethrough'),
      tool('BtnBase', 'QnoteHilitecolor', 'editor-hilitecolor', 'qnotehilitecolor'),
      tool('BtnPopover', 'FontColor', 'editor-font-color', 'AddQnoteColor'),
      tool('BtnBase', 'Todos', 'editor-todos', 'InsertTodoList'),
      menu('ConNum', 'editor-list-ul', [
        tool('BtnBase', 'ListUl', 'editor-list-ul', 'InsertUnorderedList'),
        tool('BtnBase', 'ListOl', 'editor-list-ol', 'InsertOrderedList'),
        tool('BtnBase', 'ListAOl', 'editor-list-aol', 'InsertOrderedList', {
          val: { 'list-attributes': { style: 'list-style-type: lower-alpha;' } },
        }),
      ]),
      menu('Justify', 'editor-align-left', [
        tool('BtnBase', 'alignleft', 'editor-align-left', 'justifyleft'),
        tool('BtnBase', 'aligncenter', 'editor-align-center', 'justifycenter'),
        tool('BtnBase', 'alignright', 'editor-align-right', 'justifyright'),
      ]),
    ],
  },
]

/**
 * The name `More` appears here with `BtnMorecon` and again in MORE with `BtnMore`, so only the
 * component tells these two apart.
 */
export const OTHER_TOOLS = [
  tool('BtnScreenshot', 'Screenshot', 'toolbar-fullscreen'),
  tool('BtnRichtext', 'Rich', 'toolbar-photo'),
  tool('BtnBase', 'ListTable', 'toolbar-table', 'InsertQnoteTable'),
  tool('BtnMorecon', 'More', 'toolbar-add'),
]

/**
 * Undo and Redo share one component and differ by name, icon and command.
 */
export const UNDOS_TOOLS = [
  FULLSCREEN,
  tool('BtnUndos', 'Undo', 'editor-undo', 'undo'),
  tool('BtnUndos', 'Redo', 'editor-redo', 'redo'),
]
/**
 * None of these has an icon or a command, so the component alone has to decide what is shown and
 * done.
 */
export const CONFIG_TOOLS = [tool('BtnRemind', 'Remind'), tool('BtnPageConfig', 'PageConfig'), MORE]
/** @public */
export const INSERT_CONFIG_TOOLS = [LAYOUT]

/** The reduced sets for handwriting notes. */
export const HDW_UNDOS_TOOLS = [FULLSCREEN]
/**
 * Compared with CONFIG_TOOLS, Hdwtips takes the place of Remind and PageConfig.
 */
export const HDW_CONFIG_TOOLS = [tool('BtnHdwtips', 'Hdwtips'), MORE]

/** By a block's `data-forbidden-tool`: the tools that are off while the caret is inside it. */
export const DISABLE_MAP = {
  All: 'All',
  NoteType:
    'Todos ListUl ListOl ListAOl Indent ListGroup Justify Bold Underline Italic ConNum FontSize FontColor StrikeThrough QnoteHilitecolor',
  FnType:
    'Font Symbol Divider Layout Todos ConNum Underline Italic StrikeThrough ListUl ListOl ListAOl FontColor Indent ListGroup Justify QnoteHilitecolor',
  ListsType: 'Divider Layout Rich IndentGroup',
} as const

/** What the connected phone can take for a note. */
export const ACTION_MENU_MAP = {
  camera: { action: 'TAKE_PHOTO', label: '拍照' },
  scan: { action: 'TAKE_DOC', label: '文档扫描' },
  album: { action: 'TAKE_ALBUM', label: '图片或视频' },
  graffiti: { action: 'TAKE_GRAFFITI', label: '涂鸦' },
} as const satisfies Record<string, { action: keyof typeof WS_ACTION; label: string }>

/** The names under which a running call of the phone's app is kept. @public */
export const STORAGE_KEY_MAP = { IS_CALLING_APP: 'isCallingApp', CUR_CALLING_TYPE: 'curCallingType' } as const

/** The dialogs that stop content from the phone from being inserted. @public */
export const ABORT_CONDITION_DIA_MAP = {
  CANNT_INSERT_IMAGE: 1,
  IS_SAVE_AND_INSERT: 2,
  IS_CONTINUE_DRAFFITI: 3,
  DISCONNECT_FROM_DEVICE: 4,
} as const
