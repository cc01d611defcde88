/**
 * What stands in a document, as a Word file can hold it: paragraphs of formatted text and pictures, and tables. It is
 * read from a laid-out page, so that the formatting is what one sees, wherever it comes from.
 */
export interface TextFormat {
  isBold: boolean
  isItalic: boolean
  isUnderlined: boolean
  isStruck: boolean
  /** Colours are six hexadecimal digits. */
  color: string
  background?: string
  /** In CSS pixels. */
  size: number
  font: string
  position?: 'superscript' | 'subscript'
  link?: string
}

export interface Picture {
  address: string
  x: number
  y: number
  width: number
  height: number
}

export type Inline = { text: string; format: TextFormat } | { picture: Picture } | { isBreak: true }

export interface Paragraph {
  /** 1 to 6. */
  heading?: number
  align: string
  isRightToLeft: boolean
  /** The nesting depth of the lists around the paragraph. */
  depth: number
  /** Set when the paragraph begins an item of the list with this id. The marker is a CSS `list-style-type`. */
  list?: { id: number; marker: string }
  isRule?: boolean
  content: Inline[]
}

export interface Cell {
  columns: number
  rows: number
  background?: string
  content: Block[]
}

export type Block = Paragraph | { rows: Cell[][] }

// The few DOM members used here. This folder belongs to the main process, which has no DOM types.
interface PageNode {
  nodeName: string
  textContent: string
  childNodes: Iterable<PageNode>
}
interface PageElement extends PageNode {
  href?: string
  type?: string
  checked?: boolean
  currentSrc?: string
  naturalWidth?: number
  colSpan?: number
  rowSpan?: number
  rows?: Iterable<{ cells: Iterable<PageElement> }>
  getBoundingClientRect(): { x: number; y: number; width: number; height: number }
}
declare const document: { body: PageElement }
declare const getComputedStyle: (element: PageElement) => Record<string, string>

/** Sent to the document as source code, so it can't use anything outside itself. */
export function readContent(): Block[] {
  let lists = 0

  function hexColor(value = ''): string | undefined {
    const [red = 0, green = 0, blue = 0, alpha = 1] = (value.match(/[\d.]+/g) ?? []).map(Number)
    if (alpha === 0) return undefined
    return [red, green, blue].map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')
  }

  function formatOf(element: PageElement, outer?: TextFormat): TextFormat {
    const { color, backgroundColor, fontWeight, fontStyle, fontSize, ...style } = getComputedStyle(element)
    const line = style.textDecorationLine ?? ''
    const background = hexColor(backgroundColor) ?? outer?.background
    const positions: Record<string, TextFormat['position']> = { super: 'superscript', sub: 'subscript' }
    return {
      isBold: Number(fontWeight) >= 600,
      isItalic: fontStyle !== 'normal',
      // An underline continues under child elements, although their own style doesn't show it.
      isUnderlined: line.includes('underline') || outer?.isUnderlined === true,
      isStruck: line.includes('line-through') || outer?.isStruck === true,
      color: hexColor(color) ?? '000000',
      background: background === 'ffffff' ? undefined : background,
      size: Number.parseFloat(fontSize ?? '16'),
      font: (style.fontFamily ?? '').split(',')[0]!.replace(/["']/g, ''),
      position: positions[style.verticalAlign ?? ''] ?? outer?.position,
      link: element.href || outer?.link,
    }
  }

  function pictureOf(image: PageElement): Inline[] {
    const { x, y, width, height } = image.getBoundingClientRect()
    if (!image.naturalWidth || !width || !height) return []
    return [{ picture: { address: image.currentSrc ?? '', x, y, width, height } }]
  }

  function rowsOf(table: PageElement, format: TextFormat): Cell[][] {
    return [...(table.rows ?? [])].map(({ cells }) =>
      [...cells].map((cell) => ({
        columns: cell.colSpan ?? 1,
        rows: cell.rowSpan ?? 1,
        background: hexColor(getComputedStyle(cell).backgroundColor),
        content: blocksOf(cell, 0, format),
      })),
    )
  }

  function listBlocks(list: PageElement, depth: number, format: TextFormat): Block[] {
    /** In Word a list has one marker, so items with another become a list of their own. */
    const ids = new Map<string, number>()
    return [...list.childNodes].flatMap((item) => {
      if (item.nodeName.startsWith('#')) return []
      const content = blocksOf(item as PageElement, depth + 1, format)
      const first = content[0]
      const marker = getComputedStyle(item as PageElement).listStyleType ?? 'none'
      if (item.nodeName === 'LI' && marker !== 'none' && first && 'content' in first) {
        if (!ids.has(marker)) ids.set(marker, ++lists)
        first.list ??= { id: ids.get(marker)!, marker }
      }
      return content
    })
  }

  function blocksOf(container: PageElement, depth: number, outer?: TextFormat): Block[] {
    const blocks: Block[] = []
    /** The paragraph that the next text belongs to. */
    let open: Paragraph | undefined

    function add(parent: PageElement, heading: number | undefined, ...content: Inline[]) {
      if (!open) {
        const { textAlign = '', direction } = getComputedStyle(parent)
        open = { heading, align: textAlign, isRightToLeft: direction === 'rtl', depth, content: [] }
        blocks.push(open)
      }
      open.content.push(...content)
    }

    function addText(text: string, parent: PageElement, format: TextFormat, heading?: number) {
      if (getComputedStyle(parent).whiteSpace?.startsWith('pre')) {
        for (const [at, line] of text.split('\n').entries()) {
          if (at) add(parent, heading, { isBreak: true })
          if (line) add(parent, heading, { text: line, format })
        }
        return
      }
      const last = open?.content.at(-1)
      const isAtStart = !last || 'isBreak' in last || ('text' in last && last.text.endsWith(' '))
      const oneLine = text.replace(/[\t\n\r ]+/g, ' ')
      const shown = isAtStart ? oneLine.replace(/^ /, '') : oneLine
      if (shown) add(parent, heading, { text: shown, format })
    }

    function walk(parent: PageElement, format: TextFormat, heading?: number) {
      for (const node of parent.childNodes) {
        if (node.nodeName === '#text') addText(node.textContent, parent, format, heading)
        else if (!node.nodeName.startsWith('#')) enter(node as PageElement, parent, format, heading)
      }
    }

    function enter(element: PageElement, parent: PageElement, outer: TextFormat, heading?: number) {
      const name = element.nodeName.toUpperCase()
      const { display = '' } = getComputedStyle(element)
      const format = formatOf(element, outer)
      if (display === 'none') return
      if (name === 'BR') return add(parent, heading, { isBreak: true })
      if (name === 'IMG') return add(parent, heading, ...pictureOf(element))
      if (name === 'INPUT' && element.type === 'checkbox') {
        return addText(element.checked ? '☑ ' : '☐ ', parent, format, heading)
      }
      if (display.startsWith('inline') || display === 'contents') return walk(element, format, heading)

      open = undefined
      if (name === 'TABLE') blocks.push({ rows: rowsOf(element, format) })
      else if (name === 'UL' || name === 'OL') blocks.push(...listBlocks(element, depth, format))
      else if (name === 'HR') blocks.push({ isRule: true, align: '', isRightToLeft: false, depth, content: [] })
      else walk(element, format, Number(/^H([1-6])$/.exec(name)?.[1]) || heading)
      open = undefined
    }

    walk(container, formatOf(container, outer))
    return blocks
  }

  return blocksOf(document.body, 0)
}
