/**
 * `accountCrypto`: keeps passwords and tokens out of the stored accounts. The sync service decrypts them by the same
 * rules: AES-256-GCM, written as the hexadecimal of IV, cipher text and tag.
 */
import { toHex } from '@/base/common/hex'
import { gcm } from '@noble/ciphers/aes.js'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { getOpenId } from '../../helpers'
import type { NewAccount } from '../common/records'
import { logFailure, sha256 } from '../helpers'

const SECRETS = ['authorization', 'refresh_token'] as const

const fromHex = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], (pair) => parseInt(pair, 16))

class AccountCrypto {
  readonly ivSize = 16
  cryptoKey: Uint8Array | undefined

  async init() {
    const material = isWeb ? await getOpenId() : Storage.getItem('deviceId')
    if (!material) throw new Error('The computer has no device id')
    this.cryptoKey = /^[\da-f]{64}$/i.test(material) ? fromHex(material) : await sha256(material)
  }

  async encrypt(text: string): Promise<string> {
    const iv = crypto.getRandomValues(new Uint8Array(this.ivSize))
    const bytes = Uint8Array.from(text.split(''), (character) => character.charCodeAt(0))
    return toHex(iv) + toHex(gcm(this.key, iv).encrypt(bytes))
  }

  async decrypt(stored: string): Promise<string> {
    const bytes = fromHex(stored)
    const cipher = gcm(this.key, bytes.slice(0, this.ivSize))
    return String.fromCharCode(...cipher.decrypt(bytes.slice(this.ivSize)))
  }

  /** Returns a copy. */
  async encryptAccount<T extends NewAccount>(account: T): Promise<T> {
    const copy: NewAccount = { ...account }
    for (const name of SECRETS) if (copy[name]) copy[name] = await this.encrypt(copy[name])
    return copy as T
  }

  /** Works in place. A value that doesn't decrypt stays; the provider refuses it, and the user logs in again. */
  async decryptAccount<T extends NewAccount>(account: T): Promise<T> {
    const stored: NewAccount = account
    try {
      for (const name of SECRETS) if (stored[name]) stored[name] = await this.decrypt(stored[name])
    } catch (error) {
      logFailure("An account's credentials can't be read")(error)
    }
    return account
  }

  private get key(): Uint8Array {
    if (!this.cryptoKey) throw new Error('The key of the credentials is not ready')
    return this.cryptoKey
  }
}

export const accountCrypto = new AccountCrypto()
