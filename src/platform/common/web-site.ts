/**
 * Whether an address leads to a site on the web, and not to this computer or its network. There, services are reached by
 * numbers, by names without a point, or at ports of their own, and never encrypted.
 */
export function isWebSite(url: string): boolean {
  if (!URL.canParse(url)) return false
  const { protocol, hostname, port } = new URL(url)
  const isPublic = /\.[a-z][^.]*\.?$/.test(hostname) && !/\.local(host)?\.?$/.test(hostname)
  return isPublic && (protocol === 'https:' || (protocol === 'http:' && !port))
}
