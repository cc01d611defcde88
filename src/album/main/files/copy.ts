/** Copies a photo. The target gets its name only once it is complete, so no failure or cancel leaves half a file. */
import { stat, utimes } from 'node:fs/promises'
import * as disk from '@/platform/main/files/disk'
import { failed } from './log'

export async function hasSameContent(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([disk.stat(one), disk.stat(other)])
  return a?.size === b?.size && (await disk.md5(one)) === (await disk.md5(other))
}

/** The copy gets the times of its source, where the drive takes them. */
export async function copyPhoto(source: string, target: string, job?: disk.Job): Promise<void> {
  if (await disk.isSameFile(source, target)) return
  const { atime, mtime } = await stat(source)
  await disk.copy(source, target, {}, job)
  await utimes(target, atime, mtime).catch((error) => failed('copyData change mtime error', error))
}

/** Whether a copy failed on its source's side. */
export function isReadError(error: unknown, source: string): boolean {
  const { path, syscall } = error as NodeJS.ErrnoException
  return path === source || syscall === 'read'
}

/** The failed half of a copy, as the log names it. */
export const failedStream = (error: unknown, source: string) =>
  isReadError(error, source) ? 'readStream' : 'writeStream'
