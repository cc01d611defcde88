/*
 * Runs a real `HttpServer` on a free port and checks it with HTTP and websocket calls, while a
 * test window stands in for the main window. `call` sends a request and `reply` parses its JSON
 * answer; what the server passes on to the page is then found in `sent`, and `answers` holds what
 * the page says back. The tests share this server and window, so `beforeEach` resets the recorded
 * state. The tests of starting and stopping create servers of their own, and the rules about
 * network addresses are checked on `isAllowed` directly.
 */
import { once } from 'node:events'
import { request as httpRequest, type IncomingMessage, type OutgoingHttpHeaders } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { hostname } from 'node:os'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { answerCommand } from '@/platform/main/recorded-commands'
import { openTestWindow, type SentMessage } from '../../testing/window'
import { isAllowed } from './callers'
import { HttpServer } from './http-server'

/**
 * Port 0 lets the system choose a free port, so the number is known only once the server listens.
 */
const server = new HttpServer(0)
let port = 0
/** What the page answers at once to a message, as a channel and its value. */
let answers: Record<string, SentMessage> = {}
const mainWindow = openTestWindow()
const { sent, raised } = mainWindow
mainWindow.onSent = ([channel]) => {
  const answer = answers[channel]
  if (answer) mainWindow.tell(...answer)
}

/**
 * Call it only after `listening`: until then `address()` returns null.
 */
const portOf = ({ m_Server }: HttpServer) => (m_Server!.address() as AddressInfo).port

beforeAll(async () => {
  server.CreateHttpServer()
  await once(server.m_Server!, 'listening')
  port = portOf(server)
})
afterAll(() => server.DestoryHttpServer())
// The arrays are emptied, not replaced, because they belong to the test window, which goes on
// writing to them.
beforeEach(() => {
  sent.length = 0
  raised.length = 0
  answers = {}
  // Set before each test, since one of them takes the window away.
  vi.stubGlobal('__mainWindow', mainWindow)
})

interface Call {
  body?: string | Buffer
  headers?: OutgoingHttpHeaders
  host?: string
}

/**
 * A body, even an empty one, makes this a POST. It rejects when the connection fails, while an
 * error status such as 404 resolves like any other answer.
 */
function call(path: string, { body, headers, host = '127.0.0.1' }: Call = {}) {
  return new Promise<{ status?: number; type?: string; text: string }>((resolve, reject) => {
    const request = httpRequest({ host, port, path, headers, method: body === undefined ? 'GET' : 'POST' })
    request.on('error', reject)
    request.on('response', async (response) => {
      let text = ''
      for await (const piece of response.setEncoding('utf8')) text += piece
      resolve({ status: response.statusCode, type: response.headers['content-type'], text })
    })
    request.end(body)
  })
}

const reply = async (path: string, options?: Call) => JSON.parse((await call(path, options)).text)
/**
 * The device is JSON within JSON, and the number in front counts the characters of the payload:
 * `framed('x', { id: 5 })` gives `33#{"event":"x","args":"{\"id\":5}"}`.
 */
const framed = (event: string, device: object) => {
  const payload = JSON.stringify({ event, args: JSON.stringify(device) })
  return `${payload.length}#${payload}`
}

describe('routes', () => {
  const phone = { id: 'S1', model: 'PAD 3', brand: 'quor' }
  const ok = { code: '000000', data: 'ok' }
  const failed = (data: unknown) => ({ code: '000001', data })

  // What follows the answer in a row is the one message the page must get, as channel and value; a
  // row without it expects that nothing is sent. Each device list channel has a single valid list
  // here, because a second one within 50 ms would be held back and be missing from `sent`.
  test.each<[path: string, body: string, answer: object, ...message: unknown[]]>([
    ['/checkServerStatus', '', ok],
    ['/nowhere', '', { code: '404', data: '404 Not Found' }],
    ['/queryAll', '[{"id":"a"},null,5]', ok, 'BLE_DEVICES_UPDATE', { devices: [{ id: 'a' }] }],
    ['/SSDPQueryAll', '{"id":"a"}', ok, 'WLAN_DEVICES_UPDATE', { devices: [] }],
    ['/queryAll', '[{', failed({})],
    ['/RH2RF_PUSH_GATT_CLIENT_LIST', '[]', ok, 'RH2RF_PUSH_GATT_CLIENT_LIST', { devices: [] }],
    ['/buryPoint', '[{"type":1}]', ok, 'APP_BURY_POINT', [{ type: 1 }]],
    ['/buryPoint', '{}', failed('parameter type error')],
    ['/buryPoint', '', failed('parameter parsing error')],
    ['/connectDevice', '{"deviceId":"a"}', failed('parameter parsing error')],
    ['/quorScreenCapture', 'any text', ok, 'QUOR_SCREEN_CAPTURE', 'any text'],
    ['/notifySystemEvent', '5', ok, 'NOTIFY_SYSTEM_EVENT', 5],
    ['/forwardMessage', '{"event":"x","data":1}', ok],
    ['/forwardMessage', '{"event":""}', failed('event is null')],
    ['/switchLang', '{"lang":"en_US"}', ok, 'TEST_SWICTH_LANG', 'en_US'],
    ['/switchLang', '{}', failed({})],
    ['/discoverMtpDevice', framed('x', { id: 5 }), failed('unknown error')],
    ['/discoverMtpDevice', framed('x', phone), ok, 'PUSH_USB_PRE_CONNECT_LIST_EVENT', { ...phone, type: 'pad' }],
    ['/removeMtpDevice', framed('x', phone), ok, 'REMOVE_USB_PRE_CONNECT_LIST_EVENT', phone],
    ['/isFindUsbDevice', framed('x', { deviceModel: 'A #1' }), ok, 'SHOW_CONNECTING_DIALOG', 'A #1'],
    ['/isUsbConnectToPhone', 'no frame', failed('unknown error')],
    ['/relayClose', '', ok],
  ])('%s with %j', async (path, body, answer, ...message) => {
    expect(await reply(path, { body })).toEqual(answer)
    expect(sent).toEqual(message.length ? [message] : [])
  })

  test('characters across two pieces of a body stay whole', async () => {
    const request = httpRequest({ host: '127.0.0.1', port, path: '/quorScreenCapture', method: 'POST' })
    // The first character takes three bytes in UTF-8, so a cut after two bytes splits it.
    const bytes = Buffer.from('手机')
    request.write(bytes.subarray(0, 2))
    // Without the pause both pieces could arrive as one, and the test would prove nothing.
    await new Promise((resolve) => setTimeout(resolve, 30))
    request.end(bytes.subarray(2))
    await once(request, 'response')
    expect(sent).toEqual([['QUOR_SCREEN_CAPTURE', '手机']])
  })

  test('of a flood of device lists the page gets the first, and the last within a moment', async () => {
    const push = (id: number) => call('/SSDPQueryAll', { body: JSON.stringify([{ id }]) })
    // Outlasts the 50 ms pause that a list of an earlier test may have started on this channel;
    // otherwise the list with id 0 could be held back and replaced.
    await new Promise((resolve) => setTimeout(resolve, 60))
    // The limit below grows with the time since here: after 90 ms it is 3 + 90 / 45 = 5, so at
    // most 4 messages may have come. Dividing by 45 instead of 50 leaves room for inexact timers.
    const start = Date.now()
    for (let id = 0; id <= 30; id++) await push(id)
    await expect.poll(() => sent.at(-1)).toEqual(['WLAN_DEVICES_UPDATE', { devices: [{ id: 30 }] }])
    expect(sent[0]).toEqual(['WLAN_DEVICES_UPDATE', { devices: [{ id: 0 }] }])
    // One in each 50 ms, however long the flood takes.
    expect(sent.length).toBeLessThan(3 + (Date.now() - start) / 45)
  })

  test('of a flood of requests to connect the page gets some, and the callers of the others are told', async () => {
    const body = '{"deviceId":"S1","isFastConnect":1}'
    // Hides the shared `answers`: these are the replies to the callers, all asked at once.
    const answers = await Promise.all(Array.from({ length: 60 }, () => reply('/connectDeviceUSB', { body })))
    expect(answers).toContainEqual(failed('unknown error'))
    // Equal counts mean that no caller hears "ok" for a request that the page did not get.
    expect(answers.filter(({ data }) => data === 'ok')).toHaveLength(sent.length)
    expect(sent.length).toBeGreaterThanOrEqual(20)
  })

  test('without the main window nothing is sent, and the caller is told', async () => {
    vi.stubGlobal('__mainWindow', undefined)
    // The list has to be valid, as it is parsed before the window is looked up: a broken one would
    // give `000001`.
    expect(await reply('/queryAll', { body: '[]' })).toEqual({ code: '000002', data: 'webContent not found' })
  })

  test('a phone that taps is connected unless another connection is under way', async () => {
    const body = '{"deviceIp":"192.168.1.7","deviceName":"T1","iSeqNo":3,"addr":"b1","thisPhoneAutoConnect":"true"}'
    const status = { isConnectBusy: true, deviceType: 'phone', connectStatus: 'connecting', phoneInfo: {} }
    // Holds the `status` object itself, so the change of `isConnectBusy` below also changes the
    // next answer.
    answers = { GET_CONNECT_STATUS: ['GET_CONNECT_STATUS', status] }
    expect(await reply('/nfcConection', { body })).toEqual({ code: '000100', data: 'connect busy' })
    expect(sent).toEqual([['GET_CONNECT_STATUS', { deviceType: 'phone' }]])

    status.isConnectBusy = false
    expect(await reply('/nfcConection', { body })).toEqual({ code: '000000', data: status })
    // The phone's fields reach the page under other names, and the text "true" has become a
    // boolean.
    const request = { hostnameFromService: '192.168.1.7', connSeq: 3, deviceId: 'b1', isAutoConnect: true }
    expect(sent.at(-1)).toEqual(['ON_CONNECT_REQEUST', expect.objectContaining(request)])
  })

  test('a request to connect a device waits for the answer with its own id', async () => {
    // This answer comes first but carries another id, so it must not settle the request.
    answers = { CONNECT_DEVICE: ['CONNECT_DEVICE_REPLY', { eventId: 'other', code: 1, reason: 'no' }] }
    // Not awaited yet, since the reply comes only after the page's answer below.
    const waiting = reply('/connectDevice', { body: '{"eventId":"e1","deviceId":"d"}' })
    // Wait until the page has been asked: an answer told earlier might find nobody listening for
    // it.
    await expect.poll(() => sent.length).toBe(1)
    mainWindow.tell('CONNECT_DEVICE_REPLY', { eventId: 'e1', code: 0, reason: 'done' })
    expect(await waiting).toEqual({ code: '000000', data: { code: 0, reason: 'done' } })
  })

  test('the main window is raised for a device that the user has just plugged in', async () => {
    await reply('/connectDeviceUSB', { body: '{"deviceId":"S1","isFastConnect":1}' })
    expect(raised).toEqual([])
    await reply('/connectDeviceUSB', { body: '{"deviceId":"S1","isFastConnect":2}' })
    // Polled because the last two steps follow later: `raiseMainWindow` keeps the window on top
    // for 100 ms before it lets go and focuses it.
    await expect.poll(() => raised).toEqual(['restore', 'show', 'top true', 'top false', 'focus'])
  })

  test('older services get their answers in the local framing', async () => {
    // Unlike in `framed`, `args` goes in as it is, not as a JSON string, and is left out of the
    // payload when undefined.
    const message = (event: string, args?: unknown) => {
      const payload = JSON.stringify({ event, args })
      return `${payload.length}#${payload}`
    }
    // These count by position, so the call below with one fewer gets an empty answer. The fifth
    // becomes `connSeq` and stays a string.
    const args = ['192.168.1.7', 'T1', 'BLE', 'id', '4', 'true', 'me']
    expect(await call('/', { body: message('nfcConection', args) })).toMatchObject({ type: 'text/plain', text: '1#0' })
    expect(sent[0]).toEqual(['ON_CONNECT_REQEUST', expect.objectContaining({ connSeq: '4', isOpenIdSame: false })])
    expect((await call('/', { body: message('nfcConection', args.slice(1)) })).text).toBe('')
    expect((await call('/', { body: message('notifyUserAcceptConnectionRequest') })).text).toBe('1#1')
    expect((await call('/', { body: 'null' })).text).toBe('')
  })
})

describe('a phone that has scanned the QR code', () => {
  // Runs after the outer `beforeEach`. Without it the scans below would be refused, as the first
  // test shows.
  beforeEach(() => mainWindow.tell('qrCode/scannable', 'shown'))

  test('is not believed when no code has been on the screen lately', async () => {
    const scan = () => reply('/notifyConnection?isWifiP2P=1')
    mainWindow.tell('qrCode/scannable', 0)
    expect(await scan()).toMatchObject({ code: '000001' })
    expect(sent).toEqual([])
    mainWindow.tell('qrCode/scannable', 30_000)
    expect(await scan()).toMatchObject({ code: '000000' })
  })

  test('is pinged at its first address and handed to the window with all', async () => {
    const pinged: string[] = []
    const forget = answerCommand('ping', (args) => {
      pinged.push(args.at(-1)!)
      return ''
    })
    // Covers three cases: the last ";" must not add an empty address, the name is split off at its
    // first "=" only, and `%26` is decoded after the split, so that it doesn't end the name.
    const query = 'phoneIp=192.168.1.7;10.0.0.7;&deviceName=A%26B%3D1=2&connectionId=c'
    expect(await reply(`/notifyConnection?${query}`)).toEqual({ code: '000000', data: 'ok' })
    const request = { phoneIp: ['192.168.1.7', '10.0.0.7'], deviceName: 'A&B=1=2', connectionId: 'c' }
    expect(sent).toEqual([['PHONE_QRCODE_REQEUST', request]])
    expect(pinged).toEqual(['192.168.1.7'])

    expect(await reply('/notifyConnection?phoneIp=$(reboot)')).toMatchObject({ code: '000101' })
    // With no `phoneIp` the page gets the address that the caller connected from, and that one
    // isn't pinged.
    await reply('/notifyConnection?isWifiP2P=1')
    expect(sent.at(-1)).toEqual(['PHONE_QRCODE_REQEUST', { isWifiP2P: '1', phoneIp: ['127.0.0.1'] }])
    // Still the one ping from the start: the refused `$(reboot)` never reached the command either.
    expect(pinged).toHaveLength(1)
    forget()
  })

  test('is refused when it does not answer a ping', async () => {
    const forget = answerCommand('ping', new Error('timeout'))
    expect(await reply('/notifyConnection?phoneIp=192.168.1.8')).toEqual({ code: '000102', data: 'ping fail' })
    forget()
  })
})

describe('callers', () => {
  test.each([
    ['::ffff:192.168.1.7', '/notifyConnection', true],
    ['::ffff:192.168.1.7', '/checkServerStatus', true],
    ['::ffff:192.168.1.7', '/pcDeviceInfo', false],
    ['fe80::7', '/', false],
    ['::ffff:192.168.1.5', '/pcDeviceInfo', true],
    ['::ffff:127.0.0.1', '/pcDeviceInfo', true],
    ['::1', '/pcDeviceInfo', true],
    [undefined, '/pcDeviceInfo', false],
  ])('%s may call %s: %s', (remoteAddress, path, isWelcome) => {
    const socket = { remoteAddress, localAddress: '::ffff:192.168.1.5' }
    expect(isAllowed({ socket, headers: {} } as IncomingMessage, path)).toBe(isWelcome)
  })

  const statusOf = async (headers: OutgoingHttpHeaders) => (await call('/pcDeviceInfo', { headers })).status

  test.each<[OutgoingHttpHeaders, number]>([
    [{ host: 'localhost:19199' }, 200],
    [{ host: '[::1]:19199' }, 200],
    [{ host: '192.168.1.5' }, 404],
    [{ host: '0.0.0.0:19199' }, 404],
    [{ host: '[::ffff:7f00:1]:19199' }, 404],
    [{ host: hostname() === 'localhost' ? 'other.localhost' : hostname() }, 404],
    [{ host: 'rebound.example:19199' }, 404],
    [{ origin: 'http://tolvane.localhost' }, 404],
    [{ host: '127.0.0.1:19199', origin: 'http://127.0.0.1:19199' }, 200],
    [{ origin: 'https://site.example' }, 404],
    [{ origin: 'null' }, 404],
    [{ 'sec-fetch-site': 'cross-site' }, 404],
    [{ 'sec-fetch-site': 'none' }, 404],
    [{ 'sec-fetch-mode': 'cors' }, 200],
  ])('%j gets %d', async (headers, status) => {
    expect(await statusOf(headers)).toBe(status)
    // The same headers must lead to the same result for a websocket, which is judged without a
    // path.
    const socket = new WebSocket(`ws://127.0.0.1:${port}/`, { headers: headers as Record<string, string> })
    const [result] = await Promise.race([
      once(socket, 'open').then(() => [200]),
      once(socket, 'unexpected-response').then(([, response]) => [response.statusCode]),
    ])
    expect(result).toBe(status)
    // A refused socket never opened, and terminating it emits `error`, which would throw without a
    // listener.
    socket.on('error', () => {}).terminate()
  })

  test("the program's own pages may ask whether the server runs", async () => {
    // This origin gets 404 for `/pcDeviceInfo` in the table above; the status route is the
    // exception.
    const headers = { origin: 'http://tolvane.localhost', 'sec-fetch-site': 'cross-site' }
    expect(await reply('/checkServerStatus', { headers })).toMatchObject({ code: '000000' })
  })
})

describe('starting and stopping', () => {
  test('the port is free for the next server at once, whatever is still open on the old one', async () => {
    const first = new HttpServer(0)
    first.CreateHttpServer()
    await once(first.m_Server!, 'listening')
    const taken = portOf(first)
    const restarted = new HttpServer(taken)
    // Hands the running server over, so that the first stop in the loop closes that one and frees
    // its port.
    restarted.m_Server = first.m_Server
    const helper = new WebSocket(`ws://127.0.0.1:${taken}/example?hashId=stays`)
    await once(helper, 'open')
    for (let round = 0; round < 20; round++) {
      // Deliberately not awaited: the new server must get the port while the old one is still
      // being stopped.
      void restarted.DestoryHttpServer()
      restarted.CreateHttpServer()
      // An address in use would reject here.
      await once(restarted.m_Server!, 'listening')
      // Leaves a request that never ends, the kind of open connection that a plain `close` would
      // wait for.
      connect(taken, '127.0.0.1')
        .on('error', () => {})
        .write('GET /slow')
    }
    // The websocket was opened on the first server and must outlive all 20 restarts.
    expect(helper.readyState).toBe(WebSocket.OPEN)
    helper.terminate()
    // Two stops at the same time must both finish.
    await Promise.all([restarted.DestoryHttpServer(), restarted.DestoryHttpServer()])
    expect(restarted.m_Server!.listening).toBe(false)
  })

  test('a port that another program has is tried again, and taken when it is free', async () => {
    const other = new HttpServer(0)
    other.CreateHttpServer()
    await once(other.m_Server!, 'listening')
    const waiting = new HttpServer(portOf(other), 20)
    // A high count keeps the tries from running out before the port is free.
    waiting.restartCount = 1000
    waiting.CreateHttpServer()
    // A lower count shows that a try has failed while the port was taken; only then is it given
    // up.
    await expect.poll(() => waiting.restartCount).toBeLessThan(1000)
    void other.DestoryHttpServer()
    await expect.poll(() => waiting.m_Server!.listening).toBe(true)
    void waiting.DestoryHttpServer()
  })
})
