/** The rules for the names of note attachments and documents. */
import { isAudioFile, isDocFile, isImageFile, isPdfFile, isPptFile, isVideoFile, isXlsFile } from './file-types'

const FORBIDDEN = /^\.|[\\/:*?<>|]/g
const LONGEST_BASE = 20
const LARGEST_SERIAL = 10_000

/** The extension, without its dot. */
export const getSuffix = ({ name }: { name: string }) => splitName(name).extension.slice(1)

export const stripFilename = (name = '') => name.replace(FORBIDDEN, '')

/** @public */
export const testFilename = (name = '') => stripFilename(name) === name

/** The extension keeps its dot. */
export function splitName(name: string): { base: string; extension: string } {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? { base: name, extension: '' } : { base: name.slice(0, dot), extension: name.slice(dot) }
}

/** The name under which an attachment is stored. */
export function generateFileName(prefix: string, name?: string): string {
  const start = `${prefix}_${Date.now()}_${serial(LARGEST_SERIAL)}`
  if (!name) return start
  const { base, extension } = splitName(name)
  return `${start}_${[...base].slice(0, LONGEST_BASE).join('')}${extension}`
}

export function kindPrefix(extension: string): string {
  if (isImageFile(extension)) return 'IMG'
  if (isAudioFile(extension)) return 'AUDIO'
  if (isVideoFile(extension)) return 'VIDEO'
  return [isDocFile, isXlsFile, isPptFile, isPdfFile].some((is) => is(extension)) ? 'DOC' : 'FILE'
}

let lastSerial = Math.floor(Math.random() * 2 ** 30)

/** From 1 to `largest`. It counts on from a random start, so that files named in the same millisecond never collide. */
export const serial = (largest: number) => (lastSerial++ % largest) + 1
