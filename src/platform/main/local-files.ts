/** Reads the addresses under which pages show local files: `localapp://` and the file's path. */
import { readFile, stat } from 'node:fs/promises'

/**
 * The path in an address. Some callers leave out the path's first "/", which only Windows paths can do without. The
 * browser may have written the first folder as a host, in small letters; callers that need its case write three slashes.
 */
export function localFile(url: string, isWindows = process.platform === 'win32'): string {
  const raw = url.slice('localapp://'.length).replace(/[?#].*$/s, '')
  let path = raw
  try {
    path = decodeURIComponent(raw)
  } catch {
    globalThis.__log?.info(`localapp decodeURI failed: ${raw}`)
  }
  // The browser takes the drive of "localapp://C:/x" for a host and drops its colon.
  if (isWindows) return path.replace(/^\/*([a-z]):?\//i, '$1:/')
  return path.startsWith('/') ? path : `/${path}`
}

/** The browser ends the connection at a message of 100 MB, and a file's bytes grow by a third on the way. */
const LARGEST_SHOWN = 70 * 1024 * 1024

/** The bytes of a file that a page wants to show; nothing when it can't be had. */
export async function readToShow(file: string): Promise<Buffer | undefined> {
  try {
    const { size } = await stat(file)
    if (size > LARGEST_SHOWN) throw new Error(`${size} bytes are too many to be shown`)
    return await readFile(file)
  } catch (error) {
    globalThis.__log?.info(`${file} can't be shown: ${error}`)
    return undefined
  }
}
