/** Opens the replies that a server enciphers. The notes own the cipher and hand it in. */
export interface ReplyCipher {
  /** Gives the reply's JSON text as `data`. */
  decrypt(text: string): { data: string }
}

let cipher: ReplyCipher | undefined

export function decipherRepliesWith(other: ReplyCipher) {
  cipher = other
}

/** The reply itself when it isn't enciphered, or can't be opened. */
export function decipherReply(body: unknown): unknown {
  const sealed = (body as { wbq_response?: string } | null)?.wbq_response
  if (!sealed || !cipher) return body
  try {
    return JSON.parse(cipher.decrypt(sealed).data)
  } catch {
    return body
  }
}
