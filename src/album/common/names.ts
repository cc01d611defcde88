/** The album's rules for file names. */
import { commonLog } from '@/base/common/log'
import { splitName } from '@/data/files/common/file-names'

/** The name of a row's thumbnail. */
export const nameFormat = (id: number | string) => `${String(id).padStart(5, '0')}.jpg`

/**
 * The name itself when it is free, else the first free one of "IMG(1).jpg", "IMG(2).jpg" ... On most drives, "IMG.JPG" is
 * the same file as "IMG.jpg".
 */
export function getNoRepeatName(name: string, names: readonly string[]): string {
  commonLog(`[Album][utils] getNoRepeatName currentFileName: ${name}`)
  const taken = new Set(names.map((each) => each.toLowerCase()))
  const isTaken = (candidate: string) => taken.has(candidate.toLowerCase())
  if (!isTaken(name)) return name
  const { base, extension } = splitName(name)
  let free = name
  for (let counter = 1; isTaken(free); counter++) free = `${base}(${counter})${extension}`
  commonLog(`[Album][utils] getNoRepeatName newName: ${free}`)
  return free
}
