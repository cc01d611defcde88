/** Converts between CSS colours and the ARGB strings of phones and helper programs. */

/** "#579CF8" gives "#FF579CF8". */
export const formatColorHexToARGB = (color: string) => color?.replace('#', '#FF')

/** A colour that isn't opaque stays as it is. */
export const formatARGBToHex = (color: string) => color?.replace('#FF', '#')

const RGB = /^rgba?\((\d+),(\d+),(\d+)(?:,([^,)]+))?/i

/** "rgba(255, 0, 0, 0.5)" gives "7FFF0000". Any other string is taken as the RGB digits of an opaque colour. */
export function formatColorRGBAToARGB(color: string): string {
  const [isRgb, red, green, blue, alpha = '1'] = RGB.exec(color.replace(/\s/g, '')) ?? []
  const rest = isRgb ? [red, green, blue].map((part) => twoDigits(Number(part))).join('') : color
  return (twoDigits(Math.trunc(Number(alpha) * 255)) + rest).toUpperCase()
}

const twoDigits = (value: number) => (value | 256).toString(16).slice(1)
