/** The edited form of each layout type. Its parts come empty: whoever reads a stored layout fills them by their keys. */
import type { Editor } from 'hugerte'
import { isKnownLayout } from '@/notes/text/unknown-content'
import type { Attributes } from '../shared/block-rules'
import { attributesHtml, escapeHtml, translate } from '../shared/markup'
import { BLANK_PICTURE } from '../shared/pictures'

/**
 * The values are at once the stored `type` attribute, the suffix of the block's class and the keys
 * of the builders below, so changing one breaks notes that are already stored.
 */
export enum LayoutType {
  IMAGE = 'image',
  BORDER = 'border',
  QUOTE = 'quote',
  WATERFALL = 'waterfall',
  SYMBOL = 'symbol',
  /** Any other stored type. */
  NOTYPE = 'notype',
}

/**
 * One picture slot, read from a stored picture and written into data attributes of its `img`, from
 * which it is stored again. An empty record gives an empty slot.
 */
export interface SlotRecord {
  guid?: string
  filename?: string
  /** Where the picture lies in its slot: a rectangle as URI-encoded JSON. */
  cropper?: string
  /** The stored file. It goes along on the clipboard, for a paste into another note. */
  metaId?: string
  /** The stored file is another note's, and this slot waits for its own copy. */
  isCopy?: boolean
}

/**
 * What a template is built from. Which of the optional fields count depends on the type; a builder
 * takes those it needs and ignores the rest.
 */
export interface LayoutRecord {
  type: string
  color: string
  /** Only while it is being inserted. */
  uuid?: string
  /**
   * One slot is drawn for each entry, and the length becomes the image count.
   */
  croppers?: SlotRecord[]
  /**
   * The text to show as date; in a quote it goes before `initDate`.
   */
  date?: string
  /**
   * For a quote, the date that is stored as an attribute beside the visible text, so it survives
   * when the user rewrites that text.
   */
  initDate?: string
  /** Of cards or items; for an unknown type, of its texts. */
  count?: number
  /** The stored element of an unknown type, URI-encoded. */
  originContent?: string
}

/**
 * Matches the outer element of known and unknown layouts alike. Inner classes such as
 * `plugin-layout-edit` are whole names of their own and don't match.
 */
export const LAYOUT = '.plugin-layout'

const TITLE_HINT = '在此输入标题'
const SAMPLE = '此为示例文本，选择以替换为您自己的文本，您可以替换模版颜色和样式。'
export const ITEM_HINT = `这是一个文字模版。${SAMPLE}`
/**
 * Joined before it is translated, so `translate` gets the whole text as one string.
 */
export const PARAGRAPH_HINT = ITEM_HINT + SAMPLE + SAMPLE
export const BOX_HINT = '这是一个文字模板。在此处输入内容，您可以自定字体内容和样式。此为示例文本。'

const AUTOFOCUS = { 'data-qnote-autofocus': 'true' }
/**
 * Spread over the defaults of `part`, this undefined replaces the "All" there and so lifts the ban
 * on tools for that part. It counts on undefined attributes being left out of the markup.
 */
const WITH_TOOLS = { 'data-forbidden-tool': undefined }
const limited = (words: number, lines?: number) => ({
  'data-qnote-wordlimit': words,
  'data-qnote-wordlimitline': lines,
})

/**
 * The html goes in as it is, so callers must escape any plain text first.
 */
const box = (className: string, html = '', attributes: Attributes = {}) =>
  `<div${attributesHtml({ class: className, ...attributes })}>${html}</div>`

/**
 * An editable island in a block that is itself not editable. The key ties it to its stored
 * element: loading fills the part by it, and saving collects the part by it. `more` comes last and
 * so can override the defaults.
 */
function part(
  key: string,
  className: string | undefined,
  hint?: string,
  more: Attributes = {},
  tag = 'div',
  text = '',
) {
  const attributes = attributesHtml({
    class: className,
    contenteditable: 'true',
    'data-qnote-key': key,
    'data-qnote-placeholder': hint && translate(hint),
    'data-qnote-preventdelete': 'true',
    'data-forbidden-tool': 'All',
    ...more,
  })
  // Unlike the html of `box`, the text is plain and gets escaped here.
  return `<${tag}${attributes}>${escapeHtml(text)}</${tag}>`
}

const drawing = (className: string, width: number, height: number, path: string) =>
  `<svg class="${className}" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><path d="${path}"></path></svg>`

/**
 * Both sides get the same path and differ only in their class.
 */
const bracket = (side: string) =>
  drawing(`plugin-layout-quote-title-${side}`, 29, 106, 'M29 0H0v106h29C7 80 7 26 29 0z')
const smallBracket = (side: string) =>
  drawing(`plugin-layout-quote-subtitle-${side}`, 8, 23, 'M8 0H0v23h8C2 17 2 6 8 0z')
const COMMA = drawing('plugin-layout-symbol-comma', 29, 54, 'M0 0h29v27c0 15-8 24-24 27V43c7-2 10-7 10-14H0z')

/**
 * The picture starts blank, with its file known only by the data attributes. Saving reads guid,
 * filename and cropper back from them, so their names must match those in the conversion.
 */
export function imageSlotMarkup({ guid, filename, cropper = '', metaId, isCopy }: SlotRecord): string {
  const picture = attributesHtml({
    class: 'image-editor-image',
    alt: '',
    'data-guid': guid,
    'data-filename': filename,
    'data-cropper': cropper,
    'data-metaid': metaId,
    'data-copy': isCopy ? '1' : undefined,
    src: BLANK_PICTURE,
  })
  const content =
    `<img${picture}>` +
    box('image-editor-add', '', { role: 'button', 'aria-label': translate('图片') }) +
    box('image-editor-progress') +
    box('image-editor-mask')
  // The key sits on the inner box, whose `img` is looked up when the layout is stored. Loading
  // puts no stored children into parts with this key, as the slots are complete already.
  const slot = box(cropper ? 'image-editor hasCropper' : 'image-editor', content, { 'data-qnote-key': 'images' })
  // This outer container is what the popover counts, removes and brings back.
  return box('image-editor-container overflow', slot, { 'data-cropper-id': guid })
}

/** `position` counts from 1. */
export const cardMarkup = (position: number) =>
  box(
    'plugin-layout-waterfall-item plugin-layout-waterfall-card',
    box('plugin-layout-waterfall-card-num', `<span style="font-size: 34px;">0${position}</span>`, {
      'data-qnote-key': 'num',
    }) + part('paragraphs', 'plugin-layout-waterfall-card-text', ITEM_HINT),
  )

export const itemMarkup = () =>
  box(
    'plugin-layout-symbol-item',
    box('plugin-layout-symbol-divider') + part('paragraphs', 'plugin-layout-symbol-desc', ITEM_HINT, WITH_TOOLS),
  )

/**
 * Without a count nothing is drawn; a count of 3 calls the markup with 1, 2 and 3.
 */
const repeated = (count = 0, markup: (position: number) => string) =>
  Array.from({ length: count }, (_, index) => markup(index + 1)).join('')

/**
 * Each builder gives only the inside of a block. Where a key repeats, as `paragraphs` does, the
 * order matters: stored texts are handed out one by one in document order.
 */
const BUILDERS: Record<string, (record: LayoutRecord) => string> = {
  image: ({ croppers = [] }) =>
    box(
      'plugin-layout-image-content',
      box('plugin-layout-image-content-num', '&#xFEFF;') +
        box(
          'plugin-layout-image-content-text',
          part('title', 'title', TITLE_HINT) + part('desc', 'desc', '#这是一个图文模板'),
        ),
    ) +
    box('plugin-layout-image-editor', croppers.map(imageSlotMarkup).join(''), { 'data-image-count': croppers.length }),

  // The frame has no size or path yet, since both follow the laid-out title; `drawBorderFrame`
  // sets them later and finds the svg inside this title box.
  border: () =>
    box('plugin-layout-border-title', `<svg><path></path></svg>${part('title', undefined, TITLE_HINT, AUTOFOCUS)}`) +
    box('plugin-layout-border-desc-wrapper', part('desc', 'plugin-layout-border-desc', BOX_HINT)),

  quote: ({ date, initDate = '' }) => {
    const title = part('title', 'plugin-layout-quote-title-text', TITLE_HINT, { ...limited(16, 2), ...AUTOFOCUS })
    const dateFlags = { ...limited(12, 1), 'data-init-date': initDate }
    // A loaded quote brings only `initDate`. It stands as the text until the stored content
    // replaces it, and remains if the stored date element is empty or absent.
    const dateLine = part('date', 'plugin-layout-quote-title-date', undefined, dateFlags, 'p', date || initDate)
    const subtitle = part('subtitle', undefined, '在此输入副标题', limited(14, 1), 'p')
    return box(
      'plugin-layout-quote-wrapper',
      box('plugin-layout-quote-title', bracket('left') + title + dateLine + bracket('right')) +
        part('paragraph1', 'plugin-layout-quote-paragraph', PARAGRAPH_HINT) +
        box('plugin-layout-quote-subtitle', smallBracket('left') + subtitle + smallBracket('right')) +
        part('paragraph2', 'plugin-layout-quote-paragraph', PARAGRAPH_HINT),
    )
  },

  // The title is also a waterfall item, so it flows with the cards and, being first, lands at the
  // top of the first column. It lacks the card class, which keeps it out of the count. `data-show`
  // is a start value that `flowWaterfall` overwrites.
  waterfall: ({ count }) =>
    box(
      'plugin-layout-waterfall-con',
      box(
        'plugin-layout-waterfall-item plugin-layout-waterfall-title',
        box('plugin-layout-waterfall-label') + part('title', 'plugin-layout-waterfall-title-text', 'Hello.', AUTOFOCUS),
        { 'data-qnote-preventdelete': 'true' },
      ) +
        repeated(count, cardMarkup) +
        box('plugin-layout-waterfall-label left') +
        box('plugin-layout-waterfall-label right'),
      { 'data-show': 'showLeft' },
    ),

  // The date has a word limit but no line limit. When it is undefined, as on loading, `part` falls
  // back to an empty text.
  symbol: ({ count, date }) => {
    const dateFlags = { ...limited(4), ...WITH_TOOLS, 'data-qnote-date': '' }
    return box(
      'plugin-layout-symbol-con',
      box(
        'plugin-layout-symbol-quote',
        COMMA + part('date', 'plugin-layout-symbol-date date', undefined, dateFlags, 'p', date),
      ) +
        part('title', 'plugin-layout-symbol-title', TITLE_HINT, { ...AUTOFOCUS, ...WITH_TOOLS }) +
        box('plugin-layout-symbol-wrapper', repeated(count, itemMarkup)) +
        box('plugin-layout-symbol-circle'),
    )
  },
}

/**
 * Keeps the stored source in `data-origin`, from which saving restores it. The paragraphs only
 * display its texts and are not written back.
 */
const unknownLayout = ({ count, originContent }: LayoutRecord) =>
  box('plugin-layout-origincontent', '', {
    'data-qnote-key': 'originContent',
    'data-value-attr': 'data-origin',
    'data-origin': originContent,
  }) +
  box(
    'plugin-layout-contents',
    repeated(count, () => '<p data-qnote-key="contents"></p>'),
  )

/**
 * Wraps the type's markup in the block that the rest of the editor works with. An unknown type
 * becomes `notype` and gets neither the edit pill nor `prehidden`, the class that hands a block to
 * the entry animation. The type and colour set here as data attributes are read again on saving.
 */
export function layoutTemplate(editor: Editor, record: LayoutRecord): string {
  const isKnown = isKnownLayout(record.type)
  const type = isKnown ? record.type : LayoutType.NOTYPE
  // Marked as not part of the word count, because its label is no text of the note.
  const pill = box('plugin-layout-edit', escapeHtml(translate('编辑')), { role: 'button', 'data-no-wordcount': 'true' })
  return box(
    `plugin-layout plugin-layout-${type}${isKnown ? ' prehidden' : ''}`,
    isKnown ? pill + BUILDERS[type]!(record) : unknownLayout(record),
    {
      contenteditable: 'false',
      'data-qnote-tag': 'qnote-layout',
      'data-plugin-id': editor.dom.uniqueId('qnote-'),
      'data-delete-twice': 'true',
      'data-layout-uid': record.uuid ?? '',
      'data-popover-color': record.color,
      'data-layout-type': type,
      'data-forbidden-tool': 'All',
      'data-reserverdate': record.initDate,
    },
  )
}
