/** Writes a Word file: a zip archive of XML parts, of which a document with lists, links and pictures needs seven. */
import { strToU8, zipSync, type Zippable } from 'fflate'
import type { Block, Cell, Inline, Paragraph, Picture, TextFormat } from './document-content'

/** The bytes of each picture. */
export type PictureBytes = Map<Picture, { bytes: Uint8Array; kind: string }>

// Word measures a page in twentieths of a point, pictures in English Metric Units, fonts in half points.
const TWIPS_PER_PIXEL = 15
/**
 * An inch has 914400 of these units and 96 CSS pixels: 914400 / 96 = 9525. In the same way 1440
 * twentieths of a point / 96 = 15.
 */
const EMU_PER_PIXEL = 9525
/**
 * A pixel is 0.75 points, so text of 16 pixels becomes 24 half points, which is 12 points.
 */
const HALF_POINTS_PER_PIXEL = 1.5
/**
 * An A4 page with margins of one inch. That leaves 11906 - 2 * 1440 = 9026 for the width of the
 * text and 13958 for its height.
 */
const PAGE = { width: 11906, height: 16838, margin: 1440 }
const TEXT_WIDTH = PAGE.width - 2 * PAGE.margin
const TEXT_HEIGHT = PAGE.height - 2 * PAGE.margin
const INDENT = 420
/**
 * Word's list levels run from 0 to 8, and deeper lists are held at the last one.
 */
const MAX_LIST_DEPTH = 9

const OFFICE = 'http://schemas.openxmlformats.org'
const RELATION = `${OFFICE}/officeDocument/2006/relationships`
const NAMESPACES = [
  `xmlns:w="${OFFICE}/wordprocessingml/2006/main"`,
  `xmlns:r="${RELATION}"`,
  `xmlns:wp="${OFFICE}/drawingml/2006/wordprocessingDrawing"`,
  `xmlns:a="${OFFICE}/drawingml/2006/main"`,
  `xmlns:pic="${OFFICE}/drawingml/2006/picture"`,
].join(' ')
const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'

/**
 * The body has to be built first: writing it fills the relations, the lists and the picture files
 * as a side effect, and the other parts are made from them. All three belong to one call, so
 * documents don't mix.
 */
export function writeWordDocument(blocks: Block[], pictures: PictureBytes): Uint8Array {
  const files: Zippable = {}
  const relations: string[] = []
  /** The marker of each list. */
  const lists = new Map<number, string>()

  // Adds an entry and returns its id, r1, r2 and so on, for the body to refer to. Equal targets
  // aren't merged: a link used by two runs gets two entries.
  function relate(type: string, target: string, isOutside = false): string {
    const id = `r${relations.length + 1}`
    const mode = isOutside ? ' TargetMode="External"' : ''
    relations.push(`<Relationship Id="${id}" Type="${RELATION}/${type}" Target="${escapeXml(target)}"${mode}/>`)
    return id
  }

  function block(one: Block, width: number): string {
    return 'rows' in one ? table(one.rows, width) : paragraph(one, width)
  }

  function paragraph({ heading, align, isRightToLeft, depth, list, isRule, content }: Paragraph, width: number) {
    // Every paragraph of a list records its marker again under the same id. The last one wins,
    // while the list keeps its place in the order.
    if (list) lists.set(list.id, list.marker)
    // "Right" means the side where the text ends, whatever its direction.
    const isAtEnd = align === 'end' || align === (isRightToLeft ? 'left' : 'right')
    // In right-to-left text "left" is the end and gives "right" here, while "right" finds no entry
    // and is left out, as the start is the default.
    const jc = isAtEnd ? 'right' : ALIGNMENTS[align]
    // A depth of 1 is level 0, and a depth of 12 is held at level 8. The value is used for list
    // paragraphs alone, whose depth must be at least 1.
    const level = Math.min(depth, MAX_LIST_DEPTH) - 1
    // The schema fixes the order of these elements, so a new one has to go in at its proper place.
    // List paragraphs get no indent here, because their numbering level brings its own.
    const properties = [
      heading && `<w:pStyle w:val="Heading${heading}"/>`,
      list && `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list.id}"/></w:numPr>`,
      isRule && '<w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="999999"/></w:pBdr>',
      isRightToLeft && '<w:bidi/>',
      !list && depth > 0 && `<w:ind w:left="${depth * INDENT}"/>`,
      jc && `<w:jc w:val="${jc}"/>`,
    ]
    const runs = content.map((one) => inline(one, isRightToLeft, width))
    return `<w:p><w:pPr>${joined(properties)}</w:pPr>${runs.join('')}</w:p>`
  }

  function inline(one: Inline, isRightToLeft: boolean, width: number): string {
    if ('isBreak' in one) return '<w:r><w:br/></w:r>'
    if ('picture' in one) return picture(one.picture, width)
    const { text, format } = one
    const run = `<w:r>${formatting(format, isRightToLeft)}<w:t xml:space="preserve">${escapeXml(text)}</w:t></w:r>`
    // A link that isn't a complete address, such as a bare "#part", keeps its text and loses the
    // link.
    if (!format.link || !URL.canParse(format.link)) return run
    return `<w:hyperlink r:id="${relate('hyperlink', format.link, true)}">${run}</w:hyperlink>`
  }

  function picture(shown: Picture, width: number): string {
    const file = pictures.get(shown)
    if (!file) return ''
    // Counts the pictures written so far, so it must be read before this one is added. It makes
    // both the file name and the drawing id unique, even when a picture occurs twice.
    const number = Object.keys(files).length + 1
    const name = `media/picture${number}.${file.kind}`
    // Pictures are already compressed.
    files[`word/${name}`] = [file.bytes, { level: 0 }]
    // Shrinks a picture to the width at hand and the height of a page, and doesn't enlarge it. On
    // a full line there is room for 9026 / 15, about 602 pixels, so a picture 1204 pixels wide is
    // halved.
    const scale = Math.min(1, width / TWIPS_PER_PIXEL / shown.width, TEXT_HEIGHT / TWIPS_PER_PIXEL / shown.height)
    // The 50 by 40 pixels of a small picture become 476250 by 381000 units.
    const [cx, cy] = [shown.width, shown.height].map((side) => Math.round(side * scale * EMU_PER_PIXEL))
    const relation = relate('image', name)
    return `<w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="${cx}" cy="${cy}"/><wp:docPr id="${number}" name="${number}"/><a:graphic><a:graphicData uri="${OFFICE}/drawingml/2006/picture"><pic:pic><pic:nvPicPr><pic:cNvPr id="${number}" name="${number}"/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="${relation}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
  }

  function table(rows: Cell[][], width: number): string {
    const grid = spread(rows)
    // The widest row decides, with spans counted in full and with the cells that reach down from
    // rows above. The 1 prevents a division by zero for a table without cells.
    const columns = Math.max(1, ...grid.map((row) => row.reduce((sum, { cell }) => sum + cell.columns, 0)))
    const columnWidth = Math.floor(width / columns)
    const written = grid.map((row) => {
      const cells = row.map(({ cell, isContinued }) => {
        const cellWidth = columnWidth * cell.columns
        const properties = [
          `<w:tcW w:w="${cellWidth}" w:type="dxa"/>`,
          cell.columns > 1 && `<w:gridSpan w:val="${cell.columns}"/>`,
          cell.rows > 1 && `<w:vMerge${isContinued ? '' : ' w:val="restart"'}/>`,
          cell.background && `<w:shd w:val="clear" w:fill="${cell.background}"/>`,
        ]
        // The content is written once, in the cell where it starts. The cell's width is passed
        // down, so that pictures and tables inside are sized to the cell instead of the page.
        const content = isContinued ? [] : cell.content.map((one) => block(one, cellWidth))
        // No cell may be without a paragraph.
        return `<w:tc><w:tcPr>${joined(properties)}</w:tcPr>${content.join('') || '<w:p/>'}</w:tc>`
      })
      return cells.length ? `<w:tr>${cells.join('')}</w:tr>` : ''
    })
    if (!written.some(Boolean)) return ''
    const border = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(
      (side) => `<w:${side} w:val="single" w:sz="4" w:color="BFBFBF"/>`,
    )
    const look = `<w:tblPr><w:tblW w:w="${width}" w:type="dxa"/><w:tblBorders>${border.join('')}</w:tblBorders></w:tblPr>`
    const columnList = `<w:gridCol w:w="${columnWidth}"/>`.repeat(columns)
    // Two tables in a row would become one, and a cell must end with a paragraph.
    return `<w:tbl>${look}<w:tblGrid>${columnList}</w:tblGrid>${written.join('')}</w:tbl><w:p/>`
  }

  const body = blocks.map((one) => block(one, TEXT_WIDTH)).join('')
  const { width, height, margin } = PAGE
  const page = `<w:sectPr><w:pgSz w:w="${width}" w:h="${height}"/><w:pgMar w:top="${margin}" w:right="${margin}" w:bottom="${margin}" w:left="${margin}" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr>`
  const text = `${HEAD}<w:document ${NAMESPACES}><w:body>${body}${page}</w:body></w:document>`
  // These two come after the body, so they take the ids that follow its links and pictures.
  // Nothing in the text refers to them by id; Word finds them by their type.
  relate('styles', 'styles.xml')
  relate('numbering', 'numbering.xml')
  return zipSync({
    '[Content_Types].xml': strToU8(CONTENT_TYPES),
    '_rels/.rels': strToU8(
      relationships(`<Relationship Id="r1" Type="${RELATION}/officeDocument" Target="word/document.xml"/>`),
    ),
    'word/document.xml': strToU8(text),
    'word/_rels/document.xml.rels': strToU8(relationships(relations.join(''))),
    'word/styles.xml': strToU8(STYLES),
    'word/numbering.xml': strToU8(numbering(lists)),
    ...files,
  })
}

const ALIGNMENTS: Record<string, string> = { center: 'center', justify: 'both' }

/**
 * The order of the elements is again that of the schema. Bold, italic and size are given twice
 * because Word keeps separate values for complex scripts such as Arabic.
 */
function formatting(format: TextFormat, isRightToLeft: boolean): string {
  const { isBold, isItalic, isUnderlined, isStruck, color, background, size, font, position } = format
  const fontName = escapeXml(font)
  const halfPoints = Math.round(size * HALF_POINTS_PER_PIXEL)
  const properties = [
    font && `<w:rFonts w:ascii="${fontName}" w:hAnsi="${fontName}" w:eastAsia="${fontName}" w:cs="${fontName}"/>`,
    isBold && '<w:b/><w:bCs/>',
    isItalic && '<w:i/><w:iCs/>',
    isStruck && '<w:strike/>',
    `<w:color w:val="${color}"/>`,
    `<w:sz w:val="${halfPoints}"/><w:szCs w:val="${halfPoints}"/>`,
    isUnderlined && '<w:u w:val="single"/>',
    background && `<w:shd w:val="clear" w:fill="${background}"/>`,
    position && `<w:vertAlign w:val="${position}"/>`,
    isRightToLeft && '<w:rtl/>',
  ]
  return `<w:rPr>${joined(properties)}</w:rPr>`
}

/** Word wants a cell in every row that a tall one covers. */
function spread(rows: Cell[][]): { cell: Cell; isContinued: boolean }[][] {
  let above: { cell: Cell; column: number; rowsLeft: number }[] = []
  return rows.map((row) => {
    const cells: { cell: Cell; isContinued: boolean }[] = []
    const covering: typeof above = []
    const waiting = [...row]
    // Goes on after the row's own cells are used up, since a tall cell from above may still stand
    // further right. The column advances by each cell's span.
    for (let column = 0; waiting.length || above.some((tall) => tall.column >= column);) {
      const tall = above.find((one) => one.column === column)
      const cell = tall?.cell ?? waiting.shift()
      if (!cell) break
      // Rows still to be covered below this one: a span of 3 gives 2, then 1, then 0, at which
      // point the cell is no longer carried on.
      const rowsLeft = (tall?.rowsLeft ?? cell.rows) - 1
      cells.push({ cell, isContinued: tall !== undefined })
      if (rowsLeft > 0) covering.push({ cell, column, rowsLeft })
      column += cell.columns
    }
    above = covering
    return cells
  })
}

const NUMBER_FORMATS: Record<string, string> = {
  decimal: 'decimal',
  ...{ 'lower-alpha': 'lowerLetter', 'upper-alpha': 'upperLetter' },
  ...{ 'lower-roman': 'lowerRoman', 'upper-roman': 'upperRoman' },
}

function numbering(lists: Map<number, string>): string {
  const levels = (marker: string) =>
    Array.from({ length: MAX_LIST_DEPTH }, (_, level) => {
      // Markers without an entry, such as "disc" or a quoted sign, make a bullet list.
      const format = NUMBER_FORMATS[marker] ?? 'bullet'
      // A list can name its own sign, in quotation marks.
      const sign = /^"(.+)"$/.exec(marker)?.[1] ?? '•'
      // Word puts the current number of a level in place of the percent sign and its digit, which
      // counts from 1: level 0 gives "%1." and shows as "1." or "a.".
      const text = format === 'bullet' ? escapeXml(sign) : `%${level + 1}.`
      const indent = `<w:ind w:left="${(level + 1) * INDENT}" w:hanging="${INDENT}"/>`
      return `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr>${indent}</w:pPr></w:lvl>`
    }).join('')
  // Each list is numbered separately.
  const kinds = [...lists].map(
    ([id, marker]) => `<w:abstractNum w:abstractNumId="${id}">${levels(marker)}</w:abstractNum>`,
  )
  const uses = [...lists.keys()].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`)
  // The schema wants all the definitions before the first use of one. A definition and its use
  // share the list's id, which is also what the paragraphs refer to.
  return `${HEAD}<w:numbering ${NAMESPACES}>${kinds.join('')}${uses.join('')}</w:numbering>`
}

const relationships = (all: string) =>
  `${HEAD}<Relationships xmlns="${OFFICE}/package/2006/relationships">${all}</Relationships>`

const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml'
/**
 * Every file in the archive needs a content type, by its extension or its name. A new picture kind
 * must be added to this list too, or Word won't accept the document.
 */
const CONTENT_TYPES = `${HEAD}<Types xmlns="${OFFICE}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${['png', 'jpeg', 'gif', 'bmp'].map((kind) => `<Default Extension="${kind}" ContentType="image/${kind}"/>`).join('')}<Override PartName="/word/document.xml" ContentType="${WORD}.document.main+xml"/><Override PartName="/word/styles.xml" ContentType="${WORD}.styles+xml"/><Override PartName="/word/numbering.xml" ContentType="${WORD}.numbering+xml"/></Types>`

/** Headings get their look from their text. Their styles serve only the outline and navigation. */
const STYLES = `${HEAD}<w:styles ${NAMESPACES}>${[1, 2, 3, 4, 5, 6]
  .map(
    (level) =>
      `<w:style w:type="paragraph" w:styleId="Heading${level}"><w:name w:val="heading ${level}"/><w:pPr><w:keepNext/><w:spacing w:before="240" w:after="120"/><w:outlineLvl w:val="${level - 1}"/></w:pPr></w:style>`,
  )
  .join('')}</w:styles>`

/**
 * Drops whatever is falsy, so a condition that isn't met, an empty string or a heading level of 0
 * leaves no trace in the XML.
 */
const joined = (parts: (string | number | false | undefined)[]) => parts.filter(Boolean).join('')

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/**
 * Tabs and line ends are kept. The second replacement is a single pass, so the ampersands it
 * brings in aren't escaped again.
 */
function escapeXml(text: string): string {
  // Control characters can't stand in XML at all.
  // eslint-disable-next-line no-control-regex
  return text.replace(/[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF]/g, '').replace(/[&<>"]/g, (char) => ENTITIES[char]!)
}
