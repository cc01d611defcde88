/** The rule by which the files of notes live: as long as their note's text names them. */

interface NamedFile {
  guid?: string
  name?: string | null
  /** In place of the name, for what the editor has attached. */
  filename?: string
}

const REFERENCE = /&(?:#(x[\da-f]{1,5}|\d{1,6})|([a-z]{2,4}));/gi
const NAMED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00A0' }
/** References to these a browser reads as other characters. The editor's saving them so mustn't look like a deletion. */
const MISREAD = /[\x80-\x9F\uD800-\uDFFF]/u
/** After an undo the editor leaves U+FEFF out, and it turns one line break into the other. */
const UNSTEADY = /[\uFEFF\r\n]/g

/** The phone, the editor and a merge each have their own way to write a character. */
function decode(markup: string) {
  const text = markup.replace(REFERENCE, (reference, code?: string, name = '') => {
    const character = code ? String.fromCodePoint(Number(`0${code}`)) : NAMED[name]
    return character === undefined || MISREAD.test(character) ? reference : character
  })
  return text.replace(UNSTEADY, '')
}

/** Gives the place of a file's name in the note's markup: below zero when that doesn't name the file. */
export function placeIn(markup: string | null | undefined) {
  const text = decode(markup ?? '')
  return ({ guid, filename, name = filename }: NamedFile): number => {
    const written = (name ?? '').replace(UNSTEADY, '')
    // A doodle's drawing data goes with its picture. Recordings are named without their extension. A shorter part of a
    // name can be another file's, or a word of the text.
    const names = [guid, written.replace(/_sd\.gft$/, '.'), written.replace(/\.\w+$/, '"')]
    const places = names.map((each) => (each ? text.indexOf(each) : -1))
    return places.find((place) => place >= 0) ?? -1
  }
}

export function isNamedIn(markup: string | null | undefined) {
  const placeOf = placeIn(markup)
  return (file: NamedFile) => placeOf(file) >= 0
}
