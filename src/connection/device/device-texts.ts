/** Names and ids of devices in the forms in which they are shown and compared. */

/** Without the maker's name, and with the middle left out when it is long. */
export function maskDeviceName(name: string | undefined): string {
  const own = (name ?? '').trim().replace(/^quor/i, '').trim()
  return own.length > 6 ? `${own.slice(0, 3)}****${own.slice(-3)}` : own
}

/** The first four characters as hexadecimal codes; "" without an id. */
export function transformBleId(id: unknown): string {
  if (typeof id !== 'string') return ''
  return Array.from({ length: Math.min(4, id.length) }, (_, at) => id.charCodeAt(at).toString(16)).join('')
}
