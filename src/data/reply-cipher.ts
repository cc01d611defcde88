/** Encrypts requests to the notes cloud, and decrypts the replies of any server that come encrypted. */
import { settings } from '@/base/common/settings'
import { ApiConfig } from './api-config'
import { noteEncryptor, type NoteEncryptor } from './common/note-cipher'

let encryptor: NoteEncryptor | undefined

/** Each environment has a key of its own. */
const chosen = () => (encryptor ??= noteEncryptor(settings.noteCipherKeys[ApiConfig.getInstance().getCurrentHost()]))

export const QNoteServerKesfel: NoteEncryptor = {
  encrypt: (text) => chosen().encrypt(text),
  decrypt: (text) => chosen().decrypt(text),
}

/** The reply itself when it isn't encrypted, or can't be decrypted. */
export function decipherReply(body: unknown): unknown {
  const sealed = (body as { wbq_response?: string } | null)?.wbq_response
  if (!sealed) return body
  try {
    return JSON.parse(QNoteServerKesfel.decrypt(sealed).data)
  } catch {
    return body
  }
}
