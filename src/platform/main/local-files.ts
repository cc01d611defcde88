/** Reads the addresses under which pages show local files: `localapp://` and the file's path. */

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
