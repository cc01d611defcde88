/**
 * Elements from newer versions of the notes app hold XML of their own, which an HTML parser would rewrite: it nests
 * empty elements and drops table cells. While a note is parsed, the text of such an element stands in an attribute.
 */

export const UNKNOWN_SOURCE = 'data-qnote-source'
/**
 * Comments and character data match too, so that nothing in them counts as a tag. What has no end reaches to the end of
 * the text, as in a browser.
 */
export const TAG =
  /<!--[^]*?(?:-->|$)|<!\[CDATA\[(?<data>[^]*?)(?:\]\]>|$)|<(?<slash>\/?)(?<name>[a-z][^\s/>]*)(?<attributes>(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^"'>])*?)(?<emptySlash>\/?)(?:>|$)/gi
const SEALED = new RegExp(
  `<(qnote-(?:unknown|inline-unknown|layout)) ${UNKNOWN_SOURCE}="([^"]*)"(?:"[^"]*"|[^">])*>[^<]*</\\1>`,
  'g',
)
const BLOCK = 'qnote-unknown'
const INLINE = 'qnote-inline-unknown'
const LAYOUT = 'qnote-layout'
const LAYOUT_TYPES = ['image', 'border', 'quote', 'waterfall', 'symbol']

export const isKnownLayout = (type: string) => LAYOUT_TYPES.includes(type)

function isUnknown(name: string | undefined, attributes: string): boolean {
  const type = /\stype\s*=\s*["']?([^"'\s]*)/i.exec(attributes)?.[1]
  return name === BLOCK || name === INLINE || (name === LAYOUT && !isKnownLayout(type || 'image'))
}

const escapeText = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** Character data as ordinary text. */
export const textOfData = (tag: string, data: string | undefined) => (data === undefined ? tag : escapeText(data))

function seal(name: string, attributes: string, source: string): string {
  const text = name === BLOCK ? '' : source.replace(TAG, (_tag, data?: string) => escapeText(data ?? ''))
  return `<${name} ${UNKNOWN_SOURCE}="${encodeURIComponent(source.toWellFormed())}"${attributes}>${text}</${name}>`
}

export function sealUnknown(xml: string): string {
  if (!/<qnote-(?:unknown|inline-unknown|layout)/i.test(xml)) return xml
  let sealed = ''
  let end = 0
  let open: { name: string; attributes: string; start: number; depth: number } | undefined
  for (const { index, 0: tag, groups } of xml.matchAll(TAG)) {
    const { slash, attributes = '', emptySlash } = groups!
    const name = groups!.name?.toLowerCase()
    if (!open && !slash && isUnknown(name, attributes)) open = { name: name!, attributes, start: index, depth: 0 }
    if (!open || name !== open.name) continue
    open.depth += slash ? -1 : emptySlash ? 0 : 1
    if (open.depth) continue
    sealed += xml.slice(end, open.start)
    end = index + tag.length
    sealed += seal(name, open.attributes, xml.slice(open.start, end))
    open = undefined
  }
  // Without an end tag, a block reaches to the end of the note.
  if (!open || open.name === INLINE) return sealed + xml.slice(end)
  return sealed + xml.slice(end, open.start) + seal(open.name, open.attributes, xml.slice(open.start))
}

export const unsealUnknown = (xml: string) =>
  xml.replace(SEALED, (_element, _name, source: string) => decodeURIComponent(source))
