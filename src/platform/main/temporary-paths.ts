/**
 * Places for what is not finished yet. Nothing stays there: neither when the work is done or the program ends, nor after a
 * kill and a new start.
 */
import { randomUUID } from 'node:crypto'
import { rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { openRunJournal } from './run-journal'

export interface TemporaryPath {
  path: string
  /** Removes the file or folder. */
  remove(): Promise<void>
}

const inUse = new Map<string, TemporaryPath>()
let recordUse = (_paths: string[]) => {}

/** `stopUse` stops whatever still writes there, before the path is removed. */
export function temporaryPath(folder: string, stopUse: () => Promise<unknown> = async () => {}): TemporaryPath {
  const path = join(folder, `.${randomUUID()}.part`)
  const temporary = {
    path,
    async remove() {
      await stopUse()
      await removeAll(path)
      inUse.delete(path)
      recordUse([...inUse.keys()])
    },
  }
  inUse.set(path, temporary)
  recordUse([...inUse.keys()])
  return temporary
}

/** Has `write` fill a temporary file beside the path, and renames it when done. A failure leaves no file. */
export async function completeFile(path: string, write: (temporary: string) => Promise<unknown>) {
  const temporary = temporaryPath(dirname(path))
  try {
    await write(temporary.path)
    await rename(temporary.path, path)
  } finally {
    await temporary.remove().catch(() => {})
  }
}

/** Called when the program ends. */
export async function removeTemporaryPaths() {
  await Promise.all([...inUse.values()].map((temporary) => temporary.remove()))
}

/** Called once, when the program starts. */
export async function removeLeftPaths() {
  const { left, write } = openRunJournal<string>('temporary-paths')
  recordUse = write
  await Promise.all(left.map(removeAll))
  recordUse([...inUse.keys()])
}

/** A program that has just been killed may still write for a moment. */
const removeAll = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5 })
