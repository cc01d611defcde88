/*
 * Drives an `AppServer` through opening, calls, events and closing, with the test playing both the
 * hub and the program. `connectShell` catches what the page sends and files the hub packets in
 * `packets`, while `fromHub` and `frame` push answers straight into the shared channel. A receipt
 * has to carry the `msgId` of the frame it answers, which `lastFrame` reads back. Time is faked,
 * so timeouts and waits pass when a test advances them. The server, the packet list and the shell
 * are set up anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectShell } from '@/platform/channels'
import { decode } from '@/platform/common/wire'
import { APPIPCMsgType, AppProcessName, type PacketToHub, type PacketToPage } from '@/protocol/common/helper-programs'
import { AppServer } from './app-server'
import { ExternalAppCommunicationChannel } from './communication-channel'
import { APPPublicEvent, ConnectionStatus } from './external-application-server'
import { systemEventMixin } from './shared-behaviours'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { useCommonStore } from '@/state/common-store'

const packets: PacketToHub[] = []
const channel = ExternalAppCommunicationChannel.getInstance()
const fromHub = (type: APPIPCMsgType, payload?: unknown, appHashId = 'example') =>
  channel.onMessage({ appHashId, type, payload } as PacketToPage)
const frame = (prefix: string, body: object) => fromHub(APPIPCMsgType.MESSAGE, prefix + JSON.stringify(body))
/** The body of the last frame that was sent to the program. */
const lastFrame = () => JSON.parse(String(packets.at(-1)!.payload).replace(/^\w+:/, ''))

/**
 * Replaced by `connectShell` in the setup. Calling it hands text to the page as if the shell had
 * sent it.
 */
let receive: (text: string) => void = () => {}
let server: AppServer

beforeEach(() => {
  vi.useFakeTimers()
  connectShell({
    post(text) {
      const { channel: name, args } = decode(text) as { channel: string; args: [PacketToHub] }
      if (name === 'APP_PROCESS_COMMUNICATION') packets.push(args[0])
    },
    receive: (listener) => void (receive = listener),
    ask: () => '{}',
  })
  packets.length = 0
  server = new AppServer(AppProcessName.EXAMPLE, { device: { device_id: '', mobileDeviceId: 'm1' } }, 'example')
})
afterEach(() => {
  // The channel is a shared instance, so a server that stayed subscribed would also hear the
  // packets that the next test sends under the same id.
  server.clearEvent()
  connectShell(undefined)
  vi.useRealTimers()
})

async function open() {
  // Not awaited yet: `open` has to be pending while the packets below arrive, because they are
  // what settles it.
  const opening = server.open({ x: 1 })
  // The close of an earlier program with this id may arrive only now.
  fromHub(APPIPCMsgType.CLOSE, 1006)
  fromHub(APPIPCMsgType.PROCESS_ALIVE, true)
  fromHub(APPIPCMsgType.OPEN)
  return opening
}

test('a program is opened, called, and closed', async () => {
  const states: string[] = []
  for (const event of Object.values(APPPublicEvent)) server.on(event, () => states.push(event))
  await open()
  expect(packets).toEqual([{ appHashId: 'example', type: 'OPEN', payload: { appName: 'EXAMPLE', params: { x: 1 } } }])

  const answer = server.invoke('add', [1, 2])
  expect(lastFrame()).toMatchObject({ deviceId: 'm1', name: 'add', payload: '[1,2]' })
  frame('receipt:', { msgId: lastFrame().msgId, payload: '{"error":"","errCode":0,"data":3}' })
  expect(await answer).toBe(3)

  const closing = server.close()
  // A receipt without a payload is enough for a close, since its arrival alone ends the wait.
  frame('receipt:', { msgId: lastFrame().msgId })
  // Lets the pending promise steps run, so that `close` gets from the receipt to `destroy`.
  await vi.advanceTimersByTimeAsync(0)
  expect(packets.at(-1)).toEqual({
    appHashId: 'example',
    type: 'DESTROY',
    payload: { appName: 'EXAMPLE', isKillProcess: true },
  })
  // A killing close waits for this packet. The server still hears it after disconnecting, because
  // the process counted as alive until now.
  fromHub(APPIPCMsgType.PROCESS_ALIVE, false)
  await closing
  const { APP_CONNECTING, APP_PROCESS_ALIVE, APP_CONNECTED, APP_DISCONNECTED } = APPPublicEvent
  expect(states).toEqual([APP_CONNECTING, APP_PROCESS_ALIVE, APP_CONNECTED, APP_DISCONNECTED, APP_PROCESS_ALIVE])
})

test.each<[what: string, happens: () => void, failure: string]>([
  ['can not be started', () => fromHub(APPIPCMsgType.OPEN, 'Process launch failed'), 'Process launch failed'],
  ['ends before it connects', () => fromHub(APPIPCMsgType.PROCESS_ALIVE, false), 'Process exit'],
  ['never connects', () => vi.advanceTimersByTime(15_000), 'App open timeout'],
])('a program that %s fails to open', async (_what, happens, failure) => {
  const opening = server.open()
  happens()
  await expect(opening).rejects.toThrow(failure)
  expect(server.connectionStatus).toBe(ConnectionStatus.DISCONNECTED)
  // Giving up on an opening still sends a DESTROY, but with the default that leaves the process
  // unkilled.
  expect(packets.at(-1)).toMatchObject({ type: 'DESTROY', payload: { isKillProcess: false } })
})

test('an open during another one waits for it, and then starts the program again', async () => {
  const both = [server.open(), server.open()]
  fromHub(APPIPCMsgType.OPEN)
  await both[0]
  // Gives the second `open` its turn to continue after the first has settled, so that it is
  // waiting when its own OPEN arrives.
  await vi.advanceTimersByTimeAsync(0)
  fromHub(APPIPCMsgType.OPEN)
  expect(await both[1]).toBe(true)
  expect(packets.filter(({ type }) => type === 'OPEN')).toHaveLength(2)

  const failing = [server.open(), server.open()]
  fromHub(APPIPCMsgType.OPEN, 'Process launch failed')
  await expect(failing[0]).rejects.toThrow('Process launch failed')
  await expect(failing[1]).rejects.toThrow('disconnected')
})

test('calls fail with the record of the program, or when no answer comes in time', async () => {
  await open()
  const refused = server.invoke('x')
  frame('receipt:', { msgId: lastFrame().msgId, payload: '{"error":"x","errCode":3}' })
  await expect(refused).rejects.toEqual({ error: 'x', errCode: 3 })
  // A negative timeout counts as 0, so advancing the clock by 0 ms is enough to fire it.
  const late = server.invoke('x', undefined, -5)
  vi.advanceTimersByTime(0)
  await expect(late).rejects.toThrow(/^msg timeout: type=command: payload=\{"deviceId":"m1","name":"x"/)
})

test.each([
  ['{"a":1}', { a: 1, deviceId: 'm1' }],
  ['5', { deviceId: 'm1', value: 5 }],
  ['[1,2]', [1, 2]],
  ['null', undefined],
  ['no JSON', undefined],
])('an event with %s is heard as %j', (payload, heard) => {
  const listener = vi.fn()
  server.on('news', listener)
  frame('msg:', { msgId: '1', name: 'news', payload })
  // The same event addressed to a device other than m1. It must be dropped, so the listener has at
  // most one call to show.
  frame('msg:', { msgId: '1', name: 'news', payload, deviceId: 'another' })
  expect(listener.mock.calls.map(([text]) => JSON.parse(text))).toEqual(heard === undefined ? [] : [heard])
})

test('the program may call what is offered to it', async () => {
  server.registerRPC('double', (payload) => Number(payload) * 2)
  const call = async (name: string, payload: string) => {
    frame('command:', { msgId: '7', name, payload })
    // `sayHello` sleeps for 1000 ms before it answers or fails, so its receipt exists only after
    // this advance.
    await vi.advanceTimersByTimeAsync(1000)
    return JSON.parse(lastFrame().payload)
  }
  expect(await call('double', '4')).toEqual({ error: '', errCode: 0, data: 8 })
  expect(await call('sayHello', '{"name":"server"}')).toMatchObject({ data: 'Hello server' })
  expect(await call('sayHello', '{}')).toEqual({ error: 'Parameter error', errCode: -1, data: '' })
  expect(await call('nothing', '')).toEqual({ error: 'method does not exist', errCode: -1, data: '' })
  expect(await call('buryPoint', '{"type":3}')).toMatchObject({ data: false })
  expect(await call('fileTransferRecord', '{')).toMatchObject({ data: false })
  expect(await call('fileTransferRecord', '[{"fileName":"a"},{"fileName":"b"}]')).toMatchObject({ data: true })
  expect(useCommonStore().transferRecords.map(({ fileName }) => fileName)).toEqual(['a', 'b'])
})

test('what happens to window and account is told only while the program is connected, and once', async () => {
  systemEventMixin(server)
  const tell = () => {
    packets.length = 0
    receive('{"channel":"window/event","args":["minimize"]}')
    eventBus.emit(EVENT_BUS_ENUM.LOGOUT)
    // Cuts off the four characters of `msg:` to reach the JSON body.
    return packets.map(({ payload }) => JSON.parse(String(payload).slice(4)).name)
  }
  expect(tell()).toEqual([])
  await open()
  fromHub(APPIPCMsgType.CLOSE, 1006)
  expect(tell()).toEqual([])
  // A second opening must not leave doubled listeners behind, or each name below would appear
  // twice.
  await open()
  expect(tell()).toEqual(['system:minimize', 'system:sign-out'])
})

test('a program that has gone is no longer listened to, until it is opened again', async () => {
  await open()
  fromHub(APPIPCMsgType.CLOSE, 1006)
  // The connection is lost but the process still counts as alive, so the subscriptions stay and an
  // OPEN connects again without a call to `open`.
  fromHub(APPIPCMsgType.OPEN)
  expect(server.connectionStatus).toBe(ConnectionStatus.CONNECTED)
  fromHub(APPIPCMsgType.CLOSE, 1006)
  // Now connection and process are both over. The server unsubscribes, and the OPEN that follows
  // goes unheard.
  fromHub(APPIPCMsgType.PROCESS_ALIVE, false)
  fromHub(APPIPCMsgType.OPEN)
  expect(server.connectionStatus).toBe(ConnectionStatus.DISCONNECTED)
  await open()
  expect(server.connectionStatus).toBe(ConnectionStatus.CONNECTED)
})
