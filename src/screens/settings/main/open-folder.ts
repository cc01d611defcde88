/** Shows a folder of recordings in the system's file manager. */
import { mkdir } from 'node:fs/promises'
import { openFolder } from '@/platform/main/desktop'

export async function showFolder(path: string) {
  try {
    // This also fails for a file, which the system would run rather than show.
    await mkdir(path, { recursive: true })
    openFolder(path)
    __log.info(`[openFilePath] ${path}`)
  } catch (error) {
    __log.info(`[openFilePath] error: ${error}`)
  }
}
