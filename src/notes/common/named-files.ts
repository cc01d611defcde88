/** The rule by which the files of notes live: as long as their note's text names them. */
import { escapeMarkup } from '@/base/common/escape-markup'

interface NamedFile {
  guid?: string
  name?: string | null
}

/** Below zero when the note's markup doesn't name the file. A doodle's drawing data goes with its picture. */
export function placeIn(markup: string, { guid, name }: NamedFile): number {
  const written = escapeMarkup(name ?? '').replaceAll('"', '&quot;')
  // Recordings are named without their extension. A shorter part of a name can be another file's, or a word of the text.
  const texts = [guid, written.replace(/_sd\.gft$/, '.'), written.replace(/\.\w+$/, '"')]
  const places = texts.map((text) => (text ? markup.indexOf(text) : -1))
  return places.find((place) => place >= 0) ?? -1
}

export const isNamedIn = (markup: string | null | undefined, file: NamedFile) => placeIn(markup ?? '', file) >= 0
