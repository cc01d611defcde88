/** Calendar colours. The phone stores them as signed 32-bit ARGB numbers. */

export interface PaletteEntry {
  color: number
  colorIndex: number
}

export const DEFAULT_COLOR = -8476161

export const PALETTE: readonly PaletteEntry[] = [
  ...[DEFAULT_COLOR, -7566871, -8660519, -5773462],
  ...[-604328, -5212074, -415335, -1159088],
].map((color, at) => ({ color, colorIndex: at + 1 }))

/** -1159088 gives "#ee5050". */
export function colorFormat(color: number | string | null | undefined): string {
  const argb = Number(color)
  return argb ? `#${(argb & 0xffffff).toString(16).padStart(6, '0')}` : ''
}

/** The same colour at 20 % opacity. @public */
export function colorFormatFun(color: number | string | null | undefined): string {
  const opaque = colorFormat(color)
  return opaque && `${opaque}33`
}
