/** Cuts the short texts that the search shows, with the keyword marked. Unlike the database, it minds letter case. */

const SNIPPET_LENGTH = 20
const DEFAULT_LENGTH = 40

const RECORDING = /^<(qnote-audio2?)\s(?:"[^"]*"|[^">])*><\/\1>/
const MARKUP = /<[^>]*(>|$)|&#?[a-z\d]+;|\s+/gi

export const marked = (keyword: string) => `<em>${keyword}</em>`

export const getRealLenOfHl = (text: string) => text.replace(/<\/?em>/g, '').length

/**
 * A snippet around the keyword, or else the text's beginning. With `isNoteXml` the markup is taken out first, and the
 * answer is null when the keyword isn't in what remains.
 */
export function highlightKeyword(
  text: string | null | undefined,
  keyword = '',
  truncating = true,
  isNoteXml = false,
  length = DEFAULT_LENGTH,
): string | null {
  if (!text) return text ?? null
  const plain = isNoteXml ? withoutMarkup(searchedPart(text, keyword)) : text
  if (keyword && plain.includes(keyword)) return keywordSnippet(plain, keyword)
  if (keyword && isNoteXml) return null
  return truncating && plain.length > length ? `${plain.slice(0, length)}...` : plain
}

/** After the last tag "<" is text. */
const withoutMarkup = (xml: string) => xml.replace(MARKUP, (found, end?: string) => (end === '' ? found : ''))

/** The name of a recording, when the keyword stands there first; otherwise the note without its recordings. */
function searchedPart(xml: string, keyword: string): string {
  let rest = ''
  let found: { name: string; index: number } | undefined
  for (const part of xml.split(/(?=<qnote-audio)/)) {
    const [recording = ''] = RECORDING.exec(part) ?? []
    const name = /\sname="([^"]*)"/.exec(recording)?.[1]
    if (!found && name?.includes(keyword)) found = { name, index: rest.length }
    rest += part.slice(recording.length)
  }
  const inRest = rest.indexOf(keyword)
  return found && (inRest < 0 || inRest >= found.index) ? found.name : rest
}

/** @public */
export function keywordSnippet(text: string, keyword: string, window = SNIPPET_LENGTH): string {
  if (typeof text !== 'string' || typeof keyword !== 'string') {
    throw new Error('Invalid arguments: text and keyword must be strings')
  }
  if (keyword.length >= window) return marked(keyword)
  const room = window - keyword.length
  const position = text.indexOf(keyword)
  const start = position - Math.min(Math.floor(room / 2), position)
  const end = start + window
  const snippet = text.slice(start, end).replaceAll(keyword, () => marked(keyword))
  return `${start > 0 ? '...' : ''}${snippet}${end < text.length ? '...' : ''}`
}
