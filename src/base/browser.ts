/** Which browser and system show the page, by its user agent: it decides what the web build offers. */
import { BrowserEnum } from './browser-names'
import { isWeb } from './common/build'

const agent = navigator.userAgent.toLowerCase()

export const isMac = /macintosh|mac os x/.test(agent)
export const isSafari = /^((?!chrome|android).)*safari/.test(agent)

/** The last match wins: most user agents also name the browsers that they descend from. */
const BROWSERS: [kind: BrowserEnum, mark: (agent: string) => boolean, version: RegExp][] = [
  [BrowserEnum.IE, () => 'ActiveXObject' in globalThis, /(?:msie |trident.*rv:)([\w.]+)/],
  [BrowserEnum.CHROME, (agent) => agent.includes('chrome') && agent.includes('safari'), /chrome\/([\d.]+)/],
  [BrowserEnum.FIREFOX, (agent) => agent.includes('firefox'), /firefox\/([\d.]+)/],
  [BrowserEnum.OPERA, (agent) => agent.includes('opera'), /opera\/([\d.]+)/],
  [BrowserEnum.SAFARI, (agent) => agent.includes('safari') && !agent.includes('chrome'), /version\/([\d.]+)/],
  [BrowserEnum.EDG, (agent) => agent.includes('edg'), /edg\/([\d.]+)/],
  [BrowserEnum.QQBROWSER, (agent) => agent.includes('qqbrowser'), /qqbrowser\/([\d.]+)/],
  [BrowserEnum.WEIXINBROWSER, (agent) => agent.includes('micromessenger'), /$^/],
]

const IS_360 = 'application/360softmgrplugin'

/** Kind and version, such as "edg/129.0.1". Empty on the desktop, where the program brings its browser. */
export const getBrowser = () => (isWeb ? browserOf(agent) : '')

export function browserOf(agent: string): string {
  const found = BROWSERS.findLast(([, isShown]) => isShown(agent))
  if (!found) return '/'
  const [kind, , version] = found
  const is360 = kind === BrowserEnum.CHROME && Array.from(navigator.mimeTypes).some(({ type }) => type === IS_360)
  return `${is360 ? '360' : kind}/${version.exec(agent)?.[1] ?? ''}`
}
