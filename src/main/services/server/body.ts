/** Reads a request's body, up to a limit. */
import type { IncomingMessage } from 'node:http'

/** Decodes only when all bytes are there, since a character may be split across two chunks. */
export async function readBody(request: IncomingMessage, maxBytes: number): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  // Keep the connection open when the loop ends early, so that an oversized body still gets an answer.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    size += piece.length
    if (size > maxBytes) throw new Error(`The request is larger than ${maxBytes} bytes`)
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString('utf8')
}
