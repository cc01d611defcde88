/*
 * Encrypts with fresh key pairs and lets Node's own crypto decrypt, so the padding and arithmetic
 * are checked by an independent implementation.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto'
import { expect, test } from 'vitest'
import { rsaEncrypt } from './rsa'

// An spki key wraps the two numbers in a bit string, a pkcs1 key holds them directly.
test.each(['spki', 'pkcs1'] as const)('what a %s key enciphers, the holder of its private key can read', (type) => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 1024 })
  const key = publicKey.export({ type, format: 'der' }).toString('base64')
  // A 1024-bit key has 128 bytes, and 11 go to padding, which leaves 117.
  for (const text of ['', 'a1b2c3-电脑', 'x'.repeat(117)]) {
    const cipher = Buffer.from(rsaEncrypt(text, key), 'base64')
    expect(cipher).toHaveLength(128)
    expect(privateDecrypt({ key: privateKey, padding: constants.RSA_PKCS1_PADDING }, cipher).toString()).toBe(text)
  }
  expect(rsaEncrypt('a', key)).not.toBe(rsaEncrypt('a', key))
  expect(() => rsaEncrypt('x'.repeat(118), key)).toThrow(RangeError)
})
