/*
 * Round trip with a fresh key pair, then one call with the configured key.
 */
import { expect, test } from 'vitest'
import forge from 'node-forge'
import { rsaEncrypt } from './gateway-cipher'

test('enciphers what the holder of the private key can read', () => {
  const { publicKey, privateKey } = forge.pki.rsa.generateKeyPair(1024)
  const der = forge.util.encode64(forge.asn1.toDer(forge.pki.publicKeyToAsn1(publicKey)).getBytes())
  // Decrypting yields UTF-8 bytes as a binary string, so the expected text is encoded as well.
  expect(privateKey.decrypt(forge.util.decode64(rsaEncrypt('a1b2c3-电脑', der)))).toBe(
    forge.util.encodeUtf8('a1b2c3-电脑'),
  )
  // A 1024-bit key gives 128 bytes, in Base64 4 * ceil(128 / 3) = 172 characters.
  expect(rsaEncrypt('a')).toHaveLength(172)
})
