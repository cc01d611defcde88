/** Reads a request's body, up to a limit. */
import type { IncomingMessage } from 'node:http'

/** The bytes are read as text once they are all there: a character may lie across two pieces. */
export async function readBody(request: IncomingMessage, maxBytes: number): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  // A body that is too large gets an answer: the connection must outlive the loop.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    size += piece.length
    if (size > maxBytes) throw new Error(`The request is larger than ${maxBytes} bytes`)
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString('utf8')
}
