/**
 * Throws random requests, frames and broken bytes at the local server. `RANDOM_REQUESTS=200000 vitest run <this file>`
 * goes on for some minutes. What it has found stands in the table.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { connect, type AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { decode, encode } from '@/platform/common/wire'
import { answerCommand } from '@/platform/main/recorded-commands'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { openTestWindow } from '../../testing/window'
import { HttpServer } from './http-server'
import { PATHNAME_LIST } from './routes'

/**
 * With the defaults the long test sends 40 batches of 50 and may take 60 + 20 seconds. The seed
 * repeats the choices made through random, but neither the content of randomBytes nor the timing
 * of the network.
 */
const REQUESTS = Number(process.env.RANDOM_REQUESTS ?? 2000)
const AT_ONCE = 50
const SEED = Number(process.env.RANDOM_SEED ?? 1)
/** Time for the server to get through the abandoned connections still in the system's accept queue. */
const WELL_MS = 30_000

/**
 * Port 0 lets the system choose a free port, which beforeAll reads back once the server listens.
 */
const server = new HttpServer(0)
let port = 0
const failures: unknown[] = []
const mainWindow = openTestWindow()
// Each message passes through the wire format at once, so one that cannot be written or read again
// throws inside the route that sent it. Emptying the list keeps long runs from piling up messages.
mainWindow.onSent = (message) => {
  mainWindow.sent.length = 0
  decode(encode(message))
}
const forget = answerCommand('ping', '')

beforeAll(async () => {
  // The monitor only records the error; it doesn't stop Node's usual handling of it.
  process.on('uncaughtExceptionMonitor', (error) => failures.push(error))
  vi.stubGlobal('__mainWindow', mainWindow)
  ApplicationMananger.getInstance().setWebContent(mainWindow.page)
  server.CreateHttpServer()
  // CreateHttpServer returns before the port is bound, and address() has no port to give until
  // this event.
  await once(server.m_Server!, 'listening')
  port = (server.m_Server!.address() as AddressInfo).port
})
afterAll(async () => {
  forget()
  await server.DestoryHttpServer()
})

/** The same numbers in every run. */
function randomNumbers(seed: number) {
  let state = seed
  return (below: number) => {
    // Math.imul keeps the low 32 bits of the product and >>> 0 makes the sum unsigned, so the
    // quotient stays below 1 and the result below the bound. Seed 1 gives the state 1015568748,
    // about 0.236 of 2 ** 32, so random(10) first returns 2.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}
const random = randomNumbers(SEED)
const pick = <T>(choices: readonly T[]): T => choices[random(choices.length)]!

const odd = ['', '%', '%zz', '%00', '__proto__', 'constructor', '\u0000', '💥', '"', '\\', '#', '&&==', '../..', 'null', '-1', '1e999'] // prettier-ignore
/** Parses, but overflows the stack when it is serialised. */
const DEEP = '['.repeat(20_000) + ']'.repeat(20_000)
const json = ['{}', '[]', 'null', '0', '""', '{', '[[[[', '{"event":{}}', '{"eventId":1,"deviceId":[]}', '{"deviceType":{}}', '{"__proto__":{"x":1}}', '{"$bytes":5}', '{"lang":null}', '['.repeat(5000), DEEP] // prettier-ignore
const bodies = [() => pick(json), () => `${pick(['', '5', '99999999999', '-3'])}#${pick(json)}`, () => pick(odd), () => randomBytes(random(300)).toString('latin1')] // prettier-ignore
const prefixes = ['heartbeat:', 'close:', 'forward:', 'msg:', 'receipt:', '']
const frames = ['{"msgId":1}', '{"to":"x"}', '{"to":[null,{},"example","$-$"]}', '{"to":[]}', ...json]

/** Faults often need two requests of one kind: each batch has its favourites. */
let favourites: string[] = []
/**
 * Every batch gets two known paths, perhaps the same one twice, and one that has no route. With 50
 * requests over three paths, repeats are certain.
 */
const chooseFavourites = () => {
  favourites = [pick(Object.values(PATHNAME_LIST)), pick(Object.values(PATHNAME_LIST)), pick(['/x', '*', ''])]
}

function httpBytes(): Buffer {
  const body = Buffer.from(pick(bodies)())
  const path = pick(favourites)
  const query = random(2) ? `?${pick(['phoneIp', 'deviceType', 'source', 'hashId'])}=${pick(odd)}&${pick(odd)}` : ''
  // Three times in four the length is true. Otherwise the server sees a malformed number, waits
  // for bytes that don't come, or takes the rest of the body for the start of another request.
  const length = random(4) ? body.length : pick([0, -1, 5000, 'x'])
  const header = pick(['', '', '', '', 'Host: localhost\r\n', 'Expect: 100-continue\r\n', 'Transfer-Encoding: chunked\r\n', `X: ${'y'.repeat(20000)}\r\n`]) // prettier-ignore
  const method = pick(['GET', 'POST', 'POST', 'POST', 'POST', 'CONNECT', 'OPTIONS', 'M-SEARCH', 'BAD'])
  return Buffer.concat([
    Buffer.from(
      `${method} ${path}${query} HTTP/1.${pick([0, 1, 1, 1, 2])}\r\nContent-Length: ${length}\r\n${header}\r\n`,
      'latin1',
    ),
    body,
  ])
}

function websocketFrame(text: string): Buffer {
  const payload = Buffer.from(text)
  // A length below 126 fits in the byte beside the mask bit, which clients must set. Longer ones
  // put 126 there and the length in two bytes, high byte first: 300 becomes 1 and 44. The caller
  // cuts its texts at 6000 characters, so two bytes are enough. The four bytes after the length
  // are the mask.
  const length = payload.length < 126 ? Buffer.of(0x80 | payload.length) : Buffer.of(0x80 | 126, payload.length >> 8, payload.length & 255) // prettier-ignore
  const first = pick([0x81, 0x81, 0x81, 0x82, 0x01, 0x00, 0x88, 0x89, 0xf1])
  return Buffer.concat([Buffer.of(first), length, Buffer.alloc(4), payload])
}

function websocketBytes(): Buffer {
  const path = pick(['/', '/example', '/__proto__', '/%zz', `/${pick(odd)}`])
  const key = pick(['dGhlIHNhbXBsZSBub25jZQ==', 'dGhlIHNhbXBsZSBub25jZQ==', 'short', ''])
  const upgrade = `GET ${path}?hashId=${pick(['a', 'b', ...odd])} HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: ${pick(['websocket', 'websocket', 'h2c'])}\r\nSec-WebSocket-Version: ${pick([13, 13, 8, 99])}\r\nSec-WebSocket-Key: ${key}\r\n\r\n` // prettier-ignore
  const sent = Array.from({ length: random(6) }, () => websocketFrame(pick(prefixes) + pick(frames).slice(0, 6000)))
  // The frames follow the handshake without waiting for its answer, so the first of them can reach
  // the upgrade handler as its head.
  return Buffer.concat([Buffer.from(upgrade, 'latin1'), ...sent, pick([Buffer.alloc(0), randomBytes(20)])])
}

/** Sends the bytes, perhaps in two pieces, and leaves in one of the ways in which clients leave. */
async function throwAt(bytes: Buffer) {
  const socket = connect(port, '127.0.0.1')
  socket.on('error', () => {})
  // Resolves on the first data or on the close, whichever comes first. A request that gets neither
  // holds its batch up for 50 ms at most.
  const answered = new Promise((resolve) => socket.once('data', resolve).once('close', resolve))
  // Half of the time everything goes out in the first write and the second is empty. Otherwise the
  // cut can fall anywhere, even within a header or a frame.
  const cut = random(2) ? random(bytes.length) : bytes.length
  socket.write(bytes.subarray(0, cut))
  await wait(random(5))
  socket.write(bytes.subarray(cut))
  await Promise.race([wait(pick([0, 10, 50])), answered])
  const leave = pick(['end', 'destroy', 'resetAndDestroy'] as const)
  socket[leave]()
}

async function isWell(): Promise<boolean> {
  const response = await fetch(`http://127.0.0.1:${port}/checkServerStatus`, { signal: AbortSignal.timeout(WELL_MS) })
  return response.ok
}

/**
 * body.length counts characters, which equals the bytes only while the bodies are plain ASCII, as
 * those below are.
 */
const post = (path: string, body: string) => `POST ${path} HTTP/1.1\r\nContent-Length: ${body.length}\r\n\r\n${body}`

test.each([
  ['a list too deep to be written again, held back behind another', [post('/queryAll', '[]'), post('/queryAll', DEEP)]],
  ['a record that looks like a mark of the channels', [post('/notifySystemEvent', '{"$bytes":5}')]],
])('found before: %s', async (_what, requests) => {
  const socket = connect(port, '127.0.0.1')
  // Both requests go out in one write on one connection, so the second is already there while the
  // first is handled.
  socket.write(requests.join(''))
  await once(socket, 'data')
  // An error may come only after the first answer, from work that was put off, so the test gives
  // it time to show up in failures.
  await wait(100)
  socket.destroy()
  expect(failures).toEqual([])
})

test('no bytes end the server, or leave it changed', { timeout: 60_000 + REQUESTS * 10 }, async () => {
  for (let sent = 0; sent < REQUESTS; sent += AT_ONCE) {
    chooseFavourites()
    const requests = Array.from({ length: AT_ONCE }, () => pick([httpBytes, httpBytes, websocketBytes])())
    await Promise.all(requests.map(throwAt))
    // The count is of the requests before this batch. Stopping here narrows the search to the 50
    // just sent.
    if (failures.length) throw new Error(`after ${sent} requests`, { cause: failures[0] })
  }
  expect(await isWell()).toBe(true)
  // Keys such as "__proto__" in bodies and queries must not have added anything to the prototype
  // that all objects share.
  expect(Object.keys(Object.prototype)).toEqual([])
})
