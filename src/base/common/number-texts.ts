/** Numbers as the screens write them. */

const KILO = 1024
const UNITS = ['B', 'KB', 'MB', 'G']

export const twoDigits = (value: number) => String(value).padStart(2, '0')

/** A size in whole bytes, or with two decimals in the largest unit that fits: "512B", "1.50MB". */
export function byteFormatter(bytes: number): string {
  if (!(bytes > 0)) return '0K'
  let unit = 0
  while (unit < UNITS.length - 1 && bytes >= KILO ** (unit + 1)) unit++
  return (bytes / KILO ** unit).toFixed(unit ? 2 : 0) + UNITS[unit]
}
