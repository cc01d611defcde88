/** Where a page would load the editor engine's main script or the plug-ins' style sheet from, as separate files. */
import { isWeb } from '@/base/common/build'
import { settings } from '@/base/common/settings'
import { editorAssetVersion } from './common/editor-version'

const FILES = { default: 'tinymce.min.js', style: 'plugins.css' }
const DEVELOPMENT_SERVER = 'http://127.0.0.1:8080'

export function getTinymcePath(
  kind: keyof typeof FILES = 'default',
  { version = editorAssetVersion.version, isDebug = false }: { version?: number | string; isDebug?: boolean } = {},
): string {
  const file = FILES[kind]
  if (isDebug) return `${DEVELOPMENT_SERVER}/${file}`
  if (!isWeb) return `${location.origin}/static/tinymce/${editorAssetVersion.version}/${file}`
  const { suiteHosts } = settings
  const host = suiteHosts.includes(location.host) ? location.host : suiteHosts[0]
  return `https://${host}/suite/static/tinymce/${version}/${file}`
}
