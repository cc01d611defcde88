/** The rule by which the files of notes live: as long as their note's text names them. */
import { escapeMarkup } from '@/base/common/escape-markup'

interface NamedFile {
  guid?: string
  name?: string | null
}

/** Below zero when the note's markup doesn't name the file. A doodle's drawing data goes with its picture. */
export function placeIn(markup: string, { guid, name }: NamedFile): number {
  const stem = name?.replace(/_sd\.gft$|\.\w+$/, '')
  const places = [guid, stem].map((text) => (text ? markup.indexOf(escapeMarkup(text).replaceAll('"', '&quot;')) : -1))
  return places.find((place) => place >= 0) ?? -1
}

export const isNamedIn = (markup: string | null | undefined, file: NamedFile) => placeIn(markup ?? '', file) >= 0
