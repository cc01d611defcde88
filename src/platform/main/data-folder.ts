/** Makes a folder for the program's data at the very start, and fails with a clear text when nothing can be kept there. */
import { mkdirSync, mkdtempSync, rmdirSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import { UserError } from './user-error'

/** With less, neither the browser nor the program's own store can write anything. */
const LEAST_SPACE = 1024 * 1024

export function prepareDataFolder(folder: string) {
  try {
    // The data is nobody else's business, and other users of the computer could read it.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    // On Windows only a try tells whether this user may write there.
    rmdirSync(mkdtempSync(join(folder, 'try-')))
  } catch (cause) {
    const { code } = cause as NodeJS.ErrnoException
    if (code === 'ENOSPC') throw diskFull(folder)
    const message = `Tolvane can't write to its data folder ${folder} (${code}).`
    throw new UserError(message, 'data-folder-locked', folder, { cause })
  }
  const { bavail, bsize } = statfsSync(folder)
  if (bavail * bsize < LEAST_SPACE) throw diskFull(folder)
}

const diskFull = (folder: string) =>
  new UserError(`The disk with Tolvane's data folder ${folder} is full.`, 'data-disk-full', folder)
