/** Conversions between bytes, strings and numbers, for the key header and the encrypted bodies. */
import { toHex } from '@/base/common/hex'

export class HexToDecimal {
  private readonly isSigned: boolean

  constructor(isSigned?: unknown) {
    this.isSigned = isSigned === true
  }

  /** Zero gives the empty string. */
  convert(hex: string): string {
    const unsigned = BigInt(`0x0${hex}`)
    const value = this.isSigned ? BigInt.asIntN(hex.length * 4, unsigned) : unsigned
    return value ? String(value) : ''
  }
}

export const ByteUtils = {
  atob: (base64: string) => Array.from(atob(base64), (char) => char.charCodeAt(0)),
  btoa: (bytes: Iterable<number>) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')),
  /** Removes the first bytes and returns them. */
  shifts: (bytes: number[], count: number) => bytes.splice(0, count),
  /** Big-endian, as decimal digits. */
  byte2Int: (bytes: number[]) => new HexToDecimal().convert(toHex(bytes)),
  str2Byte: (text: string) => new TextEncoder().encode(text),
  byte2Str: (bytes: number[]) => new TextDecoder().decode(Uint8Array.from(bytes)),
  hex2Byte: (hex: string) => Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16)),
  short2Byte: (value: number) => [(value >> 8) & 0xff, value & 0xff],
}

/** The UTF-8 bytes of a value's JSON. */
export const byteSize = (value: unknown) => ByteUtils.str2Byte(JSON.stringify(value)).length
