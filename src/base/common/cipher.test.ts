/*
 * Checks that `AES` gives upper-case hex, restores the text, and agrees with Node's own cipher.
 */
import { createCipheriv } from 'node:crypto'
import { expect, test } from 'vitest'
import { AES } from './cipher'
import { settings } from './settings'

// Each started block of 16 UTF-8 bytes gives 32 digits: the last text has 18 bytes, hence 64.
test.each([
  ['', 0],
  ['16 ASCII letters', 32],
  ['17 ASCII letters!', 64],
  ['拓澜 👋 "$(x)"', 64],
])('%j is enciphered to %i digits and back', (text, digits) => {
  const hex = AES.Encrypt(text)
  expect(hex).toMatch(/^[0-9A-F]*$/)
  expect(hex).toHaveLength(digits)
  expect(AES.Decrypt(hex)).toBe(text)
})

test('the cipher is plain AES-128-CBC, so that the readers of encrypted logs understand it', () => {
  const own = createCipheriv('aes-128-cbc', settings.cipherKey, settings.cipherKey).setAutoPadding(false)
  expect(AES.Encrypt('16 ASCII letters')).toBe(own.update('16 ASCII letters', 'utf8', 'hex').toUpperCase())
})
