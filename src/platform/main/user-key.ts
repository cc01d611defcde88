/**
 * Keeps secrets unreadable for everyone but this computer's user: the account's token and cookies are encrypted with
 * a key of the user's own before they are stored anywhere.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { appPaths } from './app-paths'

/** Where the user's key lies. A system's key store can take the file's place. */
export interface KeyStore {
  /** The user's 32 bytes, made on first use. */
  key(): Buffer
}

export interface UserCipher {
  close(text: string): string
  /** Throws when the text wasn't encrypted, or was with another key. */
  open(sealed: string): string
}

const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** AES-256-GCM. An encrypted value is nonce, tag and cipher text in Base64. */
export function userCipher(store: KeyStore): UserCipher {
  return {
    close(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, store.key(), nonce)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64')
    },

    open(sealed) {
      const bytes = Buffer.from(sealed, 'base64')
      const decipher = createDecipheriv(CIPHER, store.key(), bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      return decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
    },
  }
}

/** A key file that only its owner can read. */
export function keyFile(path: () => string): KeyStore {
  let known: Buffer | undefined
  return {
    key: () => (known ??= readKey(path()) ?? makeKey(path())),
  }
}

function readKey(path: string): Buffer | undefined {
  try {
    const key = readFileSync(path)
    return key.length === KEY_BYTES ? key : undefined
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

function makeKey(path: string): Buffer {
  const key = randomBytes(KEY_BYTES)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, key, { mode: 0o600 })
  // The mode above only applies to a new file, not to a damaged one that was overwritten.
  chmodSync(path, 0o600)
  return key
}

export const ownSecrets = userCipher(keyFile(() => join(appPaths.userData, 'user.key')))
