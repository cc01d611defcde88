/**
 * The sign-in to an outside calendar ends on this program's page, in a window that another page of it has opened: that
 * page gets the code which stands in the address, and the window closes.
 */
const NAMES = ['code', 'authCode']

/** Returns whether the window is closing. Only a window that a page has opened can. */
export function getAuthCode(): boolean {
  const pairs = location.search.slice(1).split('&')
  const codes = pairs.map((pair) => pair.split('=')).filter(([name]) => NAMES.includes(name!))
  for (const [, value] of codes) window.opener?.postMessage({ key: 'authCode', value }, location.origin)
  if (codes.length) window.close()
  return window.closed
}
