/*
 * Runs the hub against a real local HTTP server and helpers that connect to it over sockets, with
 * a test window in place of the page. `toHub` speaks as the page, `packets` collects what the hub
 * sends to it, and each helper keeps the frames it received. Since traffic takes time to cross the
 * sockets, most results are polled for. Hub, server and window are shared by the tests, so each
 * test registers helpers under ids of its own.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { APPIPCMsgType, AppProcessName, type PacketToHub, type PacketToPage } from '@/protocol/common/helper-programs'
import { startHelper } from '../../../stand-ins/helper-program'
import type { Logger } from '@/base/common/log'
import { ApplicationMananger } from './helper-hub'
import { HttpServer } from '@/main/services/server/http-server'
import { openTestWindow } from '@/main/testing/window'

/**
 * Port 0 lets the system pick a free one. The real number is read once the server listens.
 */
const server = new HttpServer(0)
const hub = ApplicationMananger.getInstance()
let port = 0
const packets: PacketToPage[] = []
const mainWindow = openTestWindow()
mainWindow.onSent = ([, packet]) => void packets.push(packet as PacketToPage)
const lines: string[] = []
const toHub = (packet: PacketToHub) => mainWindow.tell('APP_PROCESS_COMMUNICATION', packet)
/**
 * What the page was told about one helper, in order of arrival.
 */
const typesOf = (appHashId: string) => packets.filter((each) => each.appHashId === appHashId).map(({ type }) => type)
const register = (hashId: string, path = '/example') => startHelper({ path, hashId, port })

beforeAll(async () => {
  const log = (line: unknown) => void lines.push(String(line))
  // Catches info and error lines alike, so that a test can search everything logged through them.
  globalThis.__log = { info: log, error: log } satisfies Logger
  hub.setWebContent(mainWindow.page)
  server.CreateHttpServer()
  // Before this event the server has no address to read the port from.
  await once(server.m_Server!, 'listening')
  port = (server.m_Server!.address() as AddressInfo).port
})
beforeEach(() => {
  // Emptied in place, because the callbacks above hold on to these very arrays.
  packets.length = 0
  lines.length = 0
})
afterAll(() => server.DestoryHttpServer())

test('a helper registers, its frames reach the page, and the frames of the page reach it', async () => {
  const helper = await register('a1')
  await expect.poll(() => packets).toContainEqual({ appHashId: 'a1', type: APPIPCMsgType.OPEN })
  helper.send('hello', { x: 1 })
  await expect.poll(() => packets.at(-1)).toMatchObject({ type: 'MESSAGE', payload: expect.stringMatching(/^msg:/) })

  toHub({ appHashId: 'a1', type: APPIPCMsgType.MESSAGE, payload: 'msg:{"name":"x"}' })
  await expect.poll(() => helper.frames).toContain('msg:{"name":"x"}')

  helper.write('heartbeat:', { msgId: 'beat' })
  helper.write('close:', { msgId: 'bye' })
  await expect.poll(() => helper.frames).toContain('receipt:{"msgId":"bye"}')
  // Needs no polling: the heartbeat was written before the close, whose receipt is already here.
  expect(helper.frames).toContain('receipt:{"msgId":"beat"}')
  const texts = packets.map(({ payload }) => payload)
  expect(texts).toContain('close:{"msgId":"bye"}')
  // The hub answers a heartbeat itself and keeps it from the page, while a close is both answered
  // and passed on.
  expect(texts).not.toContain('heartbeat:{"msgId":"beat"}')

  // A page that is set anew has to learn which helpers are connected, so the hub repeats their
  // OPEN.
  hub.setWebContent(mainWindow.page)
  expect(packets.at(-1)).toEqual({ appHashId: 'a1', type: 'OPEN' })
  helper.close()
  await expect.poll(() => packets.at(-1)).toEqual({ appHashId: 'a1', type: 'CLOSE', payload: 1005 })
})

test('what a replaced or destroyed connection still does never reaches its successor', async () => {
  const first = await register('b1')
  // Registering under an id already in use replaces the first connection. The page hears a second
  // OPEN and no CLOSE.
  const second = await register('b1')
  await expect.poll(() => typesOf('b1')).toEqual(['OPEN', 'OPEN'])
  first.send('late', {})
  first.close()
  await once(first.socket!, 'close')
  // Sent after the first socket has closed. Once this frame is the only MESSAGE, nothing of the
  // first connection has slipped through before it.
  second.send('on time', {})
  await expect.poll(() => typesOf('b1')).toEqual(['OPEN', 'OPEN', 'MESSAGE'])

  // A destroyed helper that is slow to close must not take the next one with it.
  second.socket!.pause()
  toHub({
    appHashId: 'b1',
    type: APPIPCMsgType.DESTROY,
    payload: { appName: AppProcessName.EXAMPLE, isKillProcess: false },
  })
  // Registers while the paused second helper has not yet finished closing.
  const third = await register('b1')
  second.socket!.resume()
  await once(second.socket!, 'close')
  toHub({ appHashId: 'b1', type: APPIPCMsgType.MESSAGE, payload: 'msg:{"x":1}' })
  // Had the late close of the second helper removed the entry for `b1`, this frame would reach
  // nobody.
  await expect.poll(() => third.frames.at(-1)).toBe('msg:{"x":1}')
  expect(typesOf('b1')).toEqual(['OPEN', 'OPEN', 'MESSAGE', 'OPEN'])
  third.close()
})

test('helpers reach each other by address, and are told who is there', async () => {
  const start = Date.now()
  const [one, two, other] = await Promise.all([register('c1'), register('c2'), register('c3', '/xdfsClient')])
  const heard = (helper: typeof one) => helper.frames.filter((frame) => frame.includes('"payload":"hi'))
  // An address is the program's name and its id joined by `$-$`, so this one goes to `c2` alone.
  one.forward('hi 1', ['example$-$c2'])
  // A name alone reaches every helper of that name, in any case of letters, including the sender.
  // The unknown address is passed over.
  one.forward('hi 2', ['EXAMPLE', 'nobody$-$x'])
  // Without addresses the frame goes to everyone. That makes three for `two`, two for `one` and
  // one for `other`.
  one.forward('hi 3')
  await expect.poll(() => heard(other)).toHaveLength(1)
  await expect.poll(() => heard(two)).toHaveLength(3)
  expect(heard(one)).toHaveLength(2)
  expect(packets.some(({ type }) => type === 'MESSAGE')).toBe(false)

  // Cuts off the eight characters of the prefix, then parses twice, because the payload is JSON
  // text inside the JSON body.
  const lists = () => one.frames.filter((frame) => frame.includes('serviceList')).map((frame) => JSON.parse(JSON.parse(frame.slice(8)).payload).data) // prettier-ignore
  await expect.poll(() => lists().at(-1)).toEqual(['example$-$c1', 'example$-$c2', 'xdfsclient$-$c3'])
  // One at once, then one in each second.
  expect(lists().length).toBeLessThanOrEqual(1 + Math.ceil((Date.now() - start) / 1000))

  // This address is an object whose `toString` can not be called, so turning it into text throws.
  // The next frame shows that the connection survives.
  one.socket!.send('forward:{"to":[{"toString":1}]}')
  one.socket!.send('forward:no JSON')
  // A forward that can not be parsed is handed to the page unchanged.
  await expect.poll(() => packets.at(-1)?.payload).toBe('forward:no JSON')
  for (const helper of [one, two, other]) helper.close()
})

test('a frame nested too deeply to be answered leaves the connection at work', async () => {
  const helper = await register('n1')
  const nested = '['.repeat(100_000) + ']'.repeat(100_000)
  helper.socket!.send(`heartbeat:{"msgId":${nested}}`)
  helper.socket!.send(`forward:{"to":[${nested}]}`)
  // An ordinary heartbeat after the two nested frames. Its receipt proves that the connection
  // still works.
  helper.write('heartbeat:', { msgId: 'beat' })
  await expect.poll(() => helper.frames).toContain('receipt:{"msgId":"beat"}')
  helper.close()
})

test('the login record is written to no log line', async () => {
  const payload = 'msg:{"name":"system:login","payload":"{\\"token\\":\\"secret\\"}"}'
  const helper = await register('d1')
  toHub({ appHashId: 'd1', type: APPIPCMsgType.MESSAGE, payload })
  // No helper has this id, so the path for an undeliverable packet is checked for the token as
  // well.
  toHub({ appHashId: 'nobody', type: APPIPCMsgType.MESSAGE, payload })
  await expect.poll(() => helper.frames).toContain(payload)
  expect(lines.filter((line) => line.includes('secret'))).toEqual([])
  helper.close()
})

test('a program that can not be started is reported', async () => {
  const open = (appName: AppProcessName) => toHub({ appHashId: 'e1', type: APPIPCMsgType.OPEN, payload: { appName } })
  open(AppProcessName.DRAG_FILE)
  // The failure travels as an OPEN with a text as payload, which `sendOpen` on the page turns into
  // a rejection.
  await expect.poll(() => packets).toEqual([{ appHashId: 'e1', type: 'OPEN', payload: 'Process launch failed' }])
})
