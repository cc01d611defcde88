/** Reads an update feed: an address below which `latest.json` describes the newest release. */
import axios from 'axios'
import { reachableAddress } from '../cloud-address'
import { FailureKind, UpdateFailure } from './failure'

export interface Feed {
  url: string
  /** Sent with the request for the document and with the download. */
  headers: Record<string, string>
}

/** The feed's document. Further fields are passed on as they come. */
export interface Release {
  version: string
  /** 1: optional, 2: forced. */
  upgradeWay: 1 | 2
  /** In bytes. */
  files: { size: number }
  releaseNotes: string
  /** The installer's address, whole or relative to the feed. */
  path: string
  /** In Base64. */
  sha512: string
}

const DOCUMENT = 'latest.json'
/** A start with a postponed installation waits for the feed, with no window open. */
const TIMEOUT_MS = 15_000
const MAX_DOCUMENT_BYTES = 1024 * 1024

const VERSION = /^\d+(\.\d+)*([-+][\w.+-]+)?$/
const SHA512 = /^[A-Za-z\d+/]{86}==$/
/** No separator, drive or leading dot: the name can't lead out of the download folder. */
const INSTALLER_NAME = /^[\p{L}\w][\p{L}\w .%+()-]*\.(exe|zip)$/iu

export async function readFeed({ url, headers }: Feed): Promise<Release> {
  const { status, data } = await axios<unknown>(reachableAddress(`${url}/${DOCUMENT}`), {
    headers,
    signal: AbortSignal.timeout(TIMEOUT_MS),
    maxContentLength: MAX_DOCUMENT_BYTES,
    validateStatus: null,
    // The digest in the document is all that vouches for the installer.
    beforeRedirect({ protocol }) {
      if (protocol !== 'https:') throw new Error('redirected to an address without TLS')
    },
  }).catch((cause: Error) => {
    throw new UpdateFailure(FailureKind.NETWORK, `The update feed can't be reached: ${cause.message}`, { cause })
  })
  const fault = status === 200 ? faultOf(data, url) : `status ${status}`
  if (fault) throw new UpdateFailure(FailureKind.FEED, `The update feed can't be used: ${fault}`)
  return data as Release
}

function faultOf(document: unknown, feedUrl: string): string | undefined {
  const { version, upgradeWay, files, releaseNotes, path, sha512 } = (document ?? {}) as Partial<Release>
  if (typeof version !== 'string' || !VERSION.test(version)) return 'no version'
  if (upgradeWay !== 1 && upgradeWay !== 2) return 'no upgradeWay'
  if (typeof files?.size !== 'number') return 'no size'
  if (typeof releaseNotes !== 'string') return 'no release notes'
  if (typeof sha512 !== 'string' || !SHA512.test(sha512)) return 'no digest'
  if (typeof path !== 'string' || !isSafePath(path, feedUrl)) return `the path ${path} is refused`
  return undefined
}

function isSafePath(path: string, feedUrl: string): boolean {
  const protocol = URL.parse(path, feedUrl)?.protocol
  const isAsSecure = protocol === 'https:' || protocol === new URL(feedUrl).protocol
  return isAsSecure && !path.split('/').includes('..') && INSTALLER_NAME.test(installerName({ path }))
}

export const installerName = ({ path }: Pick<Release, 'path'>) => path.split('/').at(-1)!.split('?')[0]!

export const installerAddress = ({ path }: Release, { url }: Feed) => new URL(path, `${url}/`).href

/** Compares the numbers. A suffix such as "-beta" doesn't count. */
export function isNewer(version: string, than: string): boolean {
  const numbers = (text: string) => text.split(/[-+]/)[0]!.split('.').map(Number)
  const [offered, own] = [numbers(version), numbers(than)]
  const differences = offered.map((number, at) => number - (own[at] ?? 0))
  return (differences.find(Boolean) ?? 0) > 0
}
