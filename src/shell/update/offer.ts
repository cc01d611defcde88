/** An update of the program that the main process has found, and what its dialog says about it. */
import { getJsonParse } from '@/base/common/json'

export enum UpgradeWay {
  OPTIONAL = 1,
  /** The program can't be used without it. */
  FORCED = 2,
}

export interface UpdateInfo {
  version: string
  upgradeWay: UpgradeWay
  /** In bytes. */
  files: { size: number }
  /** The international build's are JSON text: a record from language to text. */
  releaseNotes: string
  /** Its path, once it is there. */
  downloadedFile?: string
}

export interface UpdateOffer {
  /** Whether there is an update at all. */
  test?: boolean
  info: UpdateInfo
}

const MIB = 1024 * 1024

/** In MB, with the decimal mark that Indonesians write. */
export function sizeText({ files }: UpdateInfo, language: string): string {
  const text = (files.size / MIB).toFixed(1)
  return language === 'in_ID' ? text.replace('.', ',') : text
}

export function noteLines({ releaseNotes }: UpdateInfo, language: string, isInternational: boolean): string[] {
  const notes = isInternational ? (getJsonParse(releaseNotes) as Record<string, string>)[language] : releaseNotes
  return (notes ?? '').split('\n')
}
