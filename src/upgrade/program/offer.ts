/** What the update dialog says about an update. */
import { getJsonParse } from '@/base/common/json'
import { DEFAULT_LANGUAGE } from '@/base/common/languages'
import type { UpdateInfo } from '@/base/common/update-offer'

const MIB = 1024 * 1024

/** In MB, with the decimal mark that Indonesians write. */
export function sizeText({ files }: UpdateInfo, language: string): string {
  const text = (files.size / MIB).toFixed(1)
  return language === 'in_ID' ? text.replace('.', ',') : text
}

/** English notes stand in for those in another language. */
export function releaseNoteLines({ releaseNotes }: UpdateInfo, language: string, isInternational: boolean): string[] {
  const byLanguage = getJsonParse(releaseNotes) as Record<string, unknown>
  const notes = isInternational ? byLanguage[language] || byLanguage[DEFAULT_LANGUAGE] : releaseNotes
  return typeof notes === 'string' && notes ? notes.split('\n') : []
}
