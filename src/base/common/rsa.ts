/** Public-key encryption as the maker's servers expect it: RSA with PKCS#1 v1.5 padding, which browsers don't offer. */
import { toHex } from './hex'

declare const btoa: (binary: string) => string
declare const atob: (base64: string) => string

/** Tags of the key's DER form. */
const BIT_STRING = 0x03
const INTEGER = 0x02

/** Padding: its two first bytes, at least eight random ones, and a zero. */
const PADDING = 11

/** Encrypts with a Base64 DER public key, and returns Base64. The padding is random, so each call differs. */
export function rsaEncrypt(text: string, publicKey: string): string {
  const [modulus, exponent] = readKey(Uint8Array.from(atob(publicKey), (char) => char.charCodeAt(0)))
  const size = modulus.length
  const message = new TextEncoder().encode(text)
  if (message.length > size - PADDING) throw new RangeError(`${message.length} bytes are too many for this key`)
  const block = new Uint8Array(size)
  block.set(randomNonZero(size - message.length - 3), 2)
  block[1] = 2
  block.set(message, size - message.length)
  const cipher = power(toNumber(block), toNumber(exponent), toNumber(modulus))
  const bytes = cipher
    .toString(16)
    .padStart(size * 2, '0')
    .match(/../g)!
  return btoa(bytes.map((pair) => String.fromCharCode(Number.parseInt(pair, 16))).join(''))
}

/** Modulus and exponent: the two numbers in the key's bit string, or in the whole of a bare RSA key. */
function readKey(der: Uint8Array): [Uint8Array, Uint8Array] {
  const outer = read(der, 0).content
  const first = read(outer, 0)
  const second = read(outer, first.end)
  if (second.tag === INTEGER) return [unsigned(first.content), unsigned(second.content)]
  if (second.tag !== BIT_STRING) throw new Error('no public key')
  // The bit string begins with the number of its unused bits.
  return readKey(second.content.subarray(1))
}

function read(bytes: Uint8Array, at: number) {
  let length = bytes[at + 1] ?? 0
  let start = at + 2
  if (length & 0x80) {
    const end = start + (length & 0x7f)
    for (length = 0; start < end; start++) length = length * 256 + (bytes[start] ?? 0)
  }
  return { tag: bytes[at], content: bytes.subarray(start, start + length), end: start + length }
}

/** A leading zero only says that the number isn't negative. */
const unsigned = (bytes: Uint8Array) => (bytes[0] === 0 ? bytes.subarray(1) : bytes)

const toNumber = (bytes: Uint8Array) => BigInt(`0x${toHex(bytes)}`)

function power(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n
  for (let square = base % modulus, rest = exponent; rest > 0n; rest >>= 1n, square = (square * square) % modulus) {
    if (rest & 1n) result = (result * square) % modulus
  }
  return result
}

function randomNonZero(length: number): Uint8Array {
  const bytes = crypto.getRandomValues(new Uint8Array(length))
  return bytes.map((byte) => byte || 1 + Math.floor(Math.random() * 255))
}
