/** The addresses under which pages show local files. */

const SCHEME = 'localapp://'
/** Local files on the pages' own origin. */
export const FILE_ROUTE = '/.file/'

export const isLocalAddress = (url: string) => url.startsWith(SCHEME)

/** For the `src` of a picture, sound or video. The path is encoded, so that names with "#", "?" or "%" load. */
export const localAddress = (path: string) => SCHEME + encodePath(path)

/** The reverse of `localAddress`, for an address that no browser has touched. A plain path comes back as it is. */
export const withoutScheme = (url: string) =>
  isLocalAddress(url) ? url.slice(SCHEME.length).replace(/%(25|23|3F)/g, (escape) => decodeURIComponent(escape)) : url

/**
 * The same file on the page's own origin. Use it for `fetch`, and for a picture or video that is drawn on a canvas and
 * read back: the browser allows neither with `localapp://`. Any other address comes back as it is.
 */
export const readableAddress = (url: string) => (isLocalAddress(url) ? FILE_ROUTE + url.slice(SCHEME.length) : url)

/** The path behind a `localapp://` address. Some callers leave out the path's first "/". */
export function pathOfAddress(url: string, isWindows: boolean): string {
  const path = decodeIfEncoded(url.slice(SCHEME.length).replace(/[?#].*$/s, ''))
  // The browser takes the drive of "localapp://C:/x" for a host and drops its colon.
  if (isWindows) return path.replace(/^\/*([a-z]):?\//i, '$1:/')
  return path.startsWith('/') ? path : `/${path}`
}

function decodeIfEncoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    // A bare "%" in a name, beside the escapes that the browser has added.
    return path.replace(/(%[\da-f]{2})+/gi, (escapes) => new TextDecoder().decode(bytesOf(escapes)))
  }
}

const bytesOf = (escapes: string) => Uint8Array.from(escapes.slice(1).split('%'), (hex) => Number.parseInt(hex, 16))

const WINDOWS_PATH = /^(?:[a-z]:|\\)\\/i

/**
 * Only what would change the address's meaning: callers take the rest for the path as it stands. The browser refuses an
 * address with a backslash behind the drive.
 */
function encodePath(path: string): string {
  const slashed = WINDOWS_PATH.test(path) ? path.replaceAll('\\', '/') : path
  return slashed.replace(/[%#?]/g, encodeURIComponent)
}
