/** Ids, random strings, and the string hash that records are keyed by. */
import { toHex } from './hex'

/** A version 4 UUID. `crypto.randomUUID` is missing where the web build is served over plain http. */
export function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return toHex(bytes).replace(/(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** A random UUID without its dashes. */
export const guid = () => randomUuid().replaceAll('-', '')

const ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** `min` characters, or with the flag any number from `min` to `max`. @public */
export function randomWord(isRandomLength: boolean, min: number, max = 0): string {
  const length = isRandomLength ? Math.round(Math.random() * (max - min)) + min : min
  return Array.from({ length }, () => ALPHABET[Math.round(Math.random() * (ALPHABET.length - 1))]).join('')
}

/** From 0 to 2,147,483,647. */
export function hashCode(text: string): number {
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (31 * hash + text.charCodeAt(i)) % 2 ** 31
  return hash
}

/** @public */
export const gethashcode = () => hashCode(randomWord(false, 6) + Date.now())
