/** The local path that a source names: a path, a `file:` address or a `localapp:` address. */
import { getPlatformSlash } from '@/base/program'
import { isLocalAddress, pathOfAddress } from '@/platform/common/local-address'

export function sourcePath(source: string): string {
  const isWindows = getPlatformSlash() === '\\'
  const given = source.trim()
  if (isLocalAddress(given)) return pathOfAddress(given, isWindows)
  const path = given.replace(/^(?:file|localapp):[\\/]+/, '')
  return isWindows || path.startsWith('/') ? path : `/${path}`
}
