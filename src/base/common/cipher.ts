/** The program's symmetric cipher, used for the stored account and for encrypted log lines. */
import { toHex } from './hex'
import { cbc } from '@noble/ciphers/aes.js'
import { settings } from './settings'

const BLOCK = 16
const key = new TextEncoder().encode(settings.cipherKey)
const cipher = () => cbc(key, key, { disablePadding: true })

/** AES-128-CBC, the initialisation vector equal to the key, padded with zero bytes, as upper-case hexadecimal digits. */
export const AES = {
  Encrypt(text: string): string {
    const bytes = new TextEncoder().encode(text)
    if (!bytes.length) return ''
    const padded = new Uint8Array(Math.ceil(bytes.length / BLOCK) * BLOCK)
    padded.set(bytes)
    return toHex(cipher().encrypt(padded)).toUpperCase()
  },

  Decrypt(hex: string): string {
    if (!hex) return ''
    const bytes = Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16))
    const plain = cipher().decrypt(bytes)
    let end = plain.length
    while (end > 0 && plain[end - 1] === 0) end--
    return new TextDecoder().decode(plain.subarray(0, end))
  },
}
