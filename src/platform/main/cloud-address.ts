/**
 * Where a request to the maker's servers really goes. Until their addresses are set (they end in ".example", which
 * nobody can own), the stand-in named by TOLVANE_CLOUD_STAND_IN answers for all of them.
 */
export function reachableAddress(url: string, standIn = process.env.TOLVANE_CLOUD_STAND_IN): string {
  if (!standIn || !URL.canParse(url)) return url
  const { hostname, pathname, search } = new URL(url)
  return hostname.endsWith('.example') ? standIn + pathname + search : url
}
