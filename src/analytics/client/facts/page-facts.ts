/** What the browser tells of the page: its size, its network, where the user came from. */
import { settings } from '@/base/common/settings'

const LONGEST_REFERRER = 200

type NetworkInformation = EventTarget & { type?: string; effectiveType?: string }

const networkInformation = () => (navigator as { connection?: NetworkInformation }).connection

export function getViewportSize(): { width?: number; height?: number } {
  const { clientWidth: width, clientHeight: height } = topDocument().documentElement
  return width && height ? { width, height } : {}
}

function topDocument(): Document {
  try {
    return window.top?.document ?? document
  } catch {
    // The page is framed by another origin.
    return document
  }
}

export function getNetWork(): string {
  const network = networkInformation()
  const type = network?.type || network?.effectiveType || /NetType\/(\S+)/.exec(navigator.userAgent)?.[1]
  return (type ?? '4G').toUpperCase()
}

export function listenNetWorkChange(onChange: (type: string) => void) {
  networkInformation()?.addEventListener('change', () => onChange(getNetWork()))
}

export function getReferrer(address?: unknown): string {
  const referrer = address || document.referrer
  if (typeof referrer !== 'string') return `取值异常_referrer异常_${referrer}`
  // The query holds what the user searched for.
  const isSearch = referrer.startsWith(settings.analytics.searchEngineUrl)
  return (isSearch ? referrer.split('?')[0]! : referrer).slice(0, LONGEST_REFERRER)
}

/** Calls back at each step back or forward. */
export function addHashEvent(onNavigation: () => void) {
  window.addEventListener('pushState' in history ? 'popstate' : 'hashchange', onNavigation)
}
