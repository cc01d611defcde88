/** The cipher of the notes cloud's requests and replies: AES-256-GCM, in hexadecimal digits, with the nonce in front. */
import { gcm } from '@noble/ciphers/aes.js'
import { bytesToHex, hexToBytes, managedNonce } from '@noble/ciphers/utils.js'

export interface NoteEncryptor {
  encrypt(text: string): { data: string }
  /** Throws when the text was changed or made with another key. */
  decrypt(text: string): { data: string }
}

export function noteEncryptor(hexKey: string): NoteEncryptor {
  const cipher = () => managedNonce(gcm)(hexToBytes(hexKey))
  return {
    encrypt: (text) => ({ data: bytesToHex(cipher().encrypt(new TextEncoder().encode(text))) }),
    decrypt: (text) => ({ data: new TextDecoder().decode(cipher().decrypt(hexToBytes(text))) }),
  }
}
