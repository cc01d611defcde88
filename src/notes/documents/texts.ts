/** The texts of a document's row, and the rules for its name. */
import dayjs from 'dayjs'
import { isDocFile, isPdfFile, isPptFile, isTxtFile, isXlsFile } from '@/data/files/common/file-types'
import type { DocumentType } from '../common/documents'
import { BIN_KEEPS_MS } from '../common/records'

const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
const SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']
const TYPE_TESTS = { word: isDocFile, excel: isXlsFile, ppt: isPptFile, pdf: isPdfFile, txt: isTxtFile }

export function formatDate(value: number): string {
  const age = Math.max(Date.now() - value, 0)
  if (age < MINUTE_MS) return `${Math.floor(age / 1000)} 秒前`
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)} 分钟前`
  const time = dayjs(value)
  if (age < DAY_MS && time.isSame(dayjs(), 'day')) return time.format('今天 HH:mm')
  if (age < DAY_MS && time.isSame(dayjs().subtract(1, 'day'), 'day')) return time.format('昨天 HH:mm')
  return time.format('YYYY年MM月DD日 HH:mm')
}

/** The days until something that went to the recycle bin at that time is deleted for good. */
export const remainDate = (time: number) => Math.ceil((time + BIN_KEEPS_MS - Date.now()) / DAY_MS)

export function formatFileSize(bytes: number): string {
  if (!Number(bytes)) return '0 B'
  const unit = Math.floor(Math.log2(bytes) / 10)
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${SIZE_UNITS[unit]}`
}

export function fileType(extension?: string | null): DocumentType {
  const found = Object.entries(TYPE_TESTS).find(([, isOfType]) => isOfType(extension?.toLowerCase() ?? ''))
  return (found?.[0] as DocumentType | undefined) ?? 'unknow'
}

/** The name without its final "." and extension. */
export const replaceExt = (extension: string, name: string) =>
  name.endsWith(`.${extension}`) ? name.slice(0, -extension.length - 1) : name

/** A string's width: a code unit beyond Latin-1, such as a Chinese character, counts twice. */
export const getBLen = (text = '') => text.length + (text.match(/[\u0100-\uFFFF]/g)?.length ?? 0)

/** The longest start of the string that fits the width. It never ends in half of an emoji. */
export function subBLen(text = '', width: number): string {
  let left = width
  let kept = ''
  for (const character of text) {
    left -= getBLen(character)
    if (left < 0) break
    kept += character
  }
  return kept
}
