/** Sends a file to a device through adb's file service. */
import { createReadStream } from 'node:fs'
import type { Socket } from 'node:net'
import { pipeline } from 'node:stream/promises'
import { readBytes } from '@/protocol/main/counted-fields'
import { FailError } from './fail-error'

const MAX_CHUNK = 64 * 1024
/** A plain file that its owner may write and everybody read. */
const MODE = 0o100644

export async function sendFile(socket: Socket, path: string, target: string) {
  async function* frames() {
    yield frame('SEND', Buffer.from(`${target},${MODE}`))
    for await (const chunk of createReadStream(path, { highWaterMark: MAX_CHUNK })) yield frame('DATA', chunk as Buffer)
    yield header('DONE', Math.floor(Date.now() / 1000))
  }
  try {
    await pipeline(frames(), socket, { end: false })
    const answer = await readBytes(socket, 8)
    if (answer?.toString('latin1', 0, 4) === 'OKAY') return
    const reason = answer && (await readBytes(socket, answer.readUInt32LE(4)))
    throw new FailError(reason?.toString() ?? 'closed')
  } finally {
    socket.destroy()
  }
}

const frame = (id: string, data: Buffer) => Buffer.concat([header(id, data.length), data])

function header(id: string, value: number): Buffer {
  const bytes = Buffer.alloc(8)
  bytes.write(id, 'latin1')
  bytes.writeUInt32LE(value, 4)
  return bytes
}
