/** The editor options of our own: limits, weights and colours. Plug-ins read them with `option`. */
import type { Editor } from 'hugerte'

/** Colour name to CSS colour, to a pair of them, or to a group of such entries. */
export interface ColourMap {
  /**
   * The nesting may go several levels deep: `drak_color_map` leads from `font` to `mark` and only
   * then to a colour, while its `divider` holds pairs. Code that walks such a map has to tell a
   * string, an array and a group apart at each step.
   */
  [name: string]: string | string[] | ColourMap
}

/**
 * In milliseconds, so the 16 hours of `qnote_record_limit_time` come to 57,600,000.
 */
const HOUR_MS = 60 * 60 * 1000

/**
 * Shared by `symbol_map` and both kinds in `divider_map`, so a change here reaches them all.
 * `main_map` spells out the same four colours itself and has to be changed separately. There is no
 * black here because each map that spreads these adds its own.
 */
const BRIGHT_COLOURS = {
  red: 'rgba(240,60,70,1.0)',
  yellow: 'rgba(255,216,0,1.0)',
  green: 'rgba(95,194,133,1.0)',
  blue: 'rgba(90,181,247,1.0)',
}
const INK = 'rgba(31,31,31,1.0)'
/**
 * Stands in for black where the ink itself would be too dark: the light divider maps use it under
 * the name `black`, and so does the dark `main` map.
 */
const SILVER = 'rgba(195,195,195,1.0)'
/** An empty dark value keeps the light one. */
const DARK_SMILE = ['', 'rgba(122,122,122,1.0)']

/**
 * Each key is at once the name under which the option is registered and a name that `option`
 * accepts, so a new entry here needs no other declaration. The type of its value also decides what
 * may be given instead. The casts to `Record` allow lookups with names known only at run time.
 */
export const NOTE_OPTIONS = {
  qnote_image_limit_count: 5,
  qnote_video_limit_count: 5,
  qnote_audio_limit_count: 5,
  qnote_doc_limit_count: 5,
  qnote_table_limit_count: 5,
  /** A word is one visible character. */
  qnote_word_limit_count: 10_000,
  /** The most that the blocks of a note may weigh together. */
  qnote_char_limit_count: 100_000,
  qnote_record_limit_time: 16 * HOUR_MS,
  qnote_single_file_limit: 200 * 1024 * 1024,
  str_max_length: 42,
  lists_indent_on_tab: false,
  qnote_plugin_charlen_map: {
    'qnote-layout': 250,
    'qnote-font': 100,
    'qnote-image': 120,
    'qnote-table': 150,
    'qnote-audio': 20,
    'qnote-divider': 50,
    'qnote-symbol': 50,
  } as Record<string, number>,
  qnote_inline_elements: ['qnote-underline', 'qnote-font', 'qnote-symbol', 'qnote-mark'],
  qnote_block_elements: [
    'qnote-layout',
    'qnote-audio',
    'qnote-table',
    'qnote-image',
    'qnote-divider',
    'qnote-location',
    'qnote-shorthand',
  ],
  defaultcolor_map: {
    divider: { smile: 'yellow' },
    font: { quote: 'blue', background: 'yellow', clear: '' },
    layout: {},
    symbol: { angle: 'blue', frame: 'yellow' },
  } as Record<string, Record<string, string>>,
  colormap_keys: ['main', 'divider', 'forecolor', 'font', 'mark', 'symbol', 'shorthand', 'drak_color'],
  main_map: {
    red: 'rgba(240, 60, 70, 1.0)',
    yellow: 'rgba(255, 216, 0, 1.0)',
    green: 'rgba(95, 194, 133, 1.0)',
    blue: 'rgba(90, 181, 247, 1.0)',
    black: 'rgba(31, 31, 31, 1.0)',
  },
  forecolor_map: {
    black: 'rgba(0,0,0,1.0)',
    gray: 'rgba(0,0,0,0.6)',
    lightgray: 'rgba(0,0,0,0.3)',
    red: 'rgba(228,76,85,1.0)',
    orange: 'rgba(239,135,51,1.0)',
    yellow: 'rgba(243,196,67,1.0)',
    green: 'rgba(88,176,92,1.0)',
    blue: 'rgba(90, 181, 247, 1.0)',
    darkblue: 'rgba(22,34,102,1.0)',
  },
  symbol_map: { ...BRIGHT_COLOURS, black: 'rgba(195,195,195,1)' },
  divider_map: {
    xxoo: { ...BRIGHT_COLOURS, black: SILVER },
    smile: {
      red: [BRIGHT_COLOURS.red, BRIGHT_COLOURS.blue],
      yellow: [BRIGHT_COLOURS.yellow, INK],
      green: [BRIGHT_COLOURS.green, INK],
      blue: [BRIGHT_COLOURS.blue, BRIGHT_COLOURS.red],
      black: [SILVER, INK],
    },
  },
  font_map: {
    underline: { gray: 'rgba(244,244,244,1.0)' },
    mark: {
      red: 'rgba(240, 60, 70, 0.34)',
      yellow: 'rgba(252, 216, 0, 0.56)',
      blue: 'rgba(90, 181, 247, 0.5)',
      green: 'rgba(95, 194, 133, 0.5)',
      black: 'rgba(221, 221, 221, 0.8)',
    },
    background: { yellow: 'rgba(246, 207, 64, 0.3)' },
  },
  shorthand_map: { background: 'rgba(249, 249, 249, 1)' },
  /** Per map, what replaces the light values in dark mode. */
  drak_color_map: {
    main: { black: SILVER },
    forecolor: {
      black: 'rgba(255,255,255,1.0)',
      gray: 'rgba(255,255,255,0.8)',
      lightgray: 'rgba(255,255,255,0.3)',
      darkblue: 'rgba(186,194,240,1.0)',
    },
    divider: { yellow: DARK_SMILE, green: DARK_SMILE, black: DARK_SMILE },
    font: {
      mark: {
        red: 'rgba(240, 60, 70, 0.4)',
        yellow: 'rgba(252, 216, 0, 0.5)',
        blue: 'rgba(90, 181, 247, 0.5)',
        green: 'rgba(95, 194, 133, 0.5)',
        black: 'rgba(221, 221, 221, 0.5)',
      },
    },
    shorthand: { background: 'rgba(249, 249, 249, 0.1)' },
  } as Record<string, ColourMap>,
}

/**
 * Without `as const` the limits have the type `number` rather than the literal 5, so a caller of
 * `option` can't count on the default.
 */
export type NoteOptions = typeof NOTE_OPTIONS

/** What whoever creates the editor leaves out has the value above. */
export function registerNoteOptions(editor: Editor) {
  // Has to run before the first call of `option`, which takes for granted that the name is
  // registered.
  for (const [name, value] of Object.entries(NOTE_OPTIONS)) {
    // Only `typeof` is compared. For a default of 5, a given 3 passes and a given '3' is refused,
    // which leaves 5 in force. Arrays and maps both count as 'object'. A given map replaces the
    // default whole and isn't merged with it, so it must name each colour that is still wanted.
    editor.options.register(name, { processor: (given: unknown) => typeof given === typeof value, default: value })
  }
}

export function option<K extends keyof NoteOptions>(editor: Editor, name: K): NoteOptions[K] {
  // The `!` holds because every registered option has a default.
  return editor.options.get<NoteOptions[K]>(name)!
}
