import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { APPIPCMsgType, AppProcessName, type PacketToHub, type PacketToPage } from '@/protocol/common/helper-programs'
import { frame, readFrame } from '@/protocol/common/local-framing'
import { ApplicationMananger } from '../helper-hub'
import { HttpServer } from '@/main/services/server/http-server'
import { openTestWindow } from '@/main/testing/window'
import { ApplicationProcess, LAUNCHER_TIMES } from './application-process'
import { exampleProcessMain } from './helper-programs'
import { KeyboardMouseCoordinationMain } from './relay'

const server = new HttpServer(0)
const hub = ApplicationMananger.getInstance()
let packets: PacketToPage[] = []
const mainWindow = openTestWindow()
mainWindow.onSent = ([, packet]) => void packets.push(packet as PacketToPage)
const heard = (appHashId: string) => packets.filter((each) => each.appHashId === appHashId)
const open = (appName: AppProcessName, appHashId: string, params: Record<string, unknown> = {}) =>
  hub.onIpcMessage({ appHashId, type: APPIPCMsgType.OPEN, payload: { appName, params } })
const destroy = (appName: AppProcessName, appHashId: string): PacketToHub => ({
  appHashId,
  type: APPIPCMsgType.DESTROY,
  payload: { appName, isKillProcess: true },
})

beforeAll(async () => {
  hub.setWebContent(mainWindow.page)
  server.CreateHttpServer()
  await once(server.m_Server!, 'listening')
})
beforeEach(() => {
  const standIn = new URL('../../../../stand-ins/helper-program.ts', import.meta.url)
  vi.stubEnv('TOLVANE_HELPER_STAND_IN', fileURLToPath(standIn))
  vi.stubEnv('TOLVANE_HELPER_PORT', String((server.m_Server!.address() as AddressInfo).port))
  packets = []
})
afterAll(async () => {
  await hub.killProcess()
  await server.DestoryHttpServer()
})

const PROGRAMS: [AppProcessName, params?: Record<string, unknown>][] = [
  [AppProcessName.EXAMPLE],
  [AppProcessName.XDFS_SERVER],
  [AppProcessName.XDFS_CLIENT, { desPath: '/tmp' }],
  [AppProcessName.REMOTE_CONTROL, { startTime: 1 }],
  [AppProcessName.TINDREL, { fromName: 'PC', fileCount: 1, fileSize: 2 }],
  [AppProcessName.BACKUP],
  [AppProcessName.QUOR_SCREEN_CAPTURE],
  [AppProcessName.KEYBOARD_MOUSE_COORDINATION],
]

test('every helper registers under the id it was started for, whatever a phone calls itself', async () => {
  const ids = PROGRAMS.map(([appName, params], at) => {
    const id = `${at} "&# 拓`
    open(appName, id, params)
    return id
  })
  const types = () => ids.map((id) => heard(id).map(({ type }) => type))
  await expect.poll(types).toEqual(ids.map(() => ['PROCESSALIVE', 'OPEN']))

  for (const [at, [appName]] of PROGRAMS.entries()) hub.onIpcMessage(destroy(appName, ids[at]!))
  const ends = () => ids.map((id) => heard(id).some(({ payload }) => payload === false))
  await expect.poll(ends).toEqual(ids.map(() => true))
})

test('a program that is not installed never counts as running', async () => {
  vi.stubEnv('TOLVANE_HELPER_STAND_IN', '')
  // As a packet from the page comes: from an event, after which Node reports the failed start before any promise goes on.
  setImmediate(() => open(AppProcessName.XDFS_SERVER, 'missing'))
  await expect.poll(() => heard('missing').map(({ payload }) => payload)).toEqual([false, 'Process launch failed'])
})

test('a program that was started again is not forgotten with the first, and both end together', async () => {
  const launcher = exampleProcessMain.getInstance()
  const alive: boolean[] = []
  const start = () => launcher.launchProcess('twice', {}, (isAlive) => alive.push(isAlive))
  await start()
  const [first] = launcher.getPrpcessById('twice')
  await start()
  const [second] = launcher.getPrpcessById('twice')
  const ended = Promise.all(
    [first, second].map((each) => new Promise<void>((resolve) => each!.on('exit', () => resolve()))),
  )
  first!.kill()
  await new Promise<void>((resolve) => first!.on('close', () => resolve()))
  expect(launcher.isAlive('twice')).toBe(true)
  expect(alive).toEqual([true, true])
  await start()
  await launcher.killProcess('twice')
  await ended
  expect(launcher.isAlive('twice')).toBe(false)
  await expect.poll(() => alive.at(-1)).toBe(false)
})

test('a program that ignores the request to end is forced to', async () => {
  LAUNCHER_TIMES.ending = 100
  const script = 'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000); console.log("ready")'
  class Stubborn extends ApplicationProcess {
    program = spawn(process.execPath, ['-e', script])
    protected override launchWorkerProcess = async () => this.program
  }
  const launcher = new Stubborn()
  await once(launcher.program.stdout, 'data')
  const alive: boolean[] = []
  await launcher.launchProcess('stubborn', {}, (isAlive) => alive.push(isAlive))
  await launcher.killProcess('stubborn')
  await expect.poll(() => alive).toEqual([true, false])
})

test('on macOS, programs that were not made for it fail to open', async () => {
  const restore = pretend({ platform: 'darwin' })
  open(AppProcessName.XDFS_SERVER, 'mac')
  await expect.poll(() => heard('mac').map(({ payload }) => payload)).toEqual([false, 'Process launch failed'])
  restore()
})

test('the relay runs at the connect service, or else is started directly', async () => {
  let error = 0
  const asked: { event: string; args: string[] }[] = []
  const service = createServer(async (request, response) => {
    asked.push(JSON.parse(readFrame(String(Buffer.concat(await request.toArray())))))
    response.end(frame(JSON.stringify({ error })))
  }).listen(0)
  await once(service, 'listening')
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}/`
  const launcher = new KeyboardMouseCoordinationMain({ url, timeout: 20_000 })
  const alive: boolean[] = []
  const start = () => launcher.launchProcess('r', {}, (isAlive) => alive.push(isAlive))

  await start()
  expect(asked).toEqual([
    { event: 'startVuzuVedod', app: 'brolane', args: [expect.stringMatching(/^".*vuzuvedod.exe" --url "\/keyboardMouseCoordination\?hashId=r" --port 19199 --log ".*relay_log"$/)] }, // prettier-ignore
  ])
  launcher.onRelayClose()
  expect(alive).toEqual([true, false])
  await start()
  await launcher.killProcess('r')
  await expect.poll(() => alive).toEqual([true, false, true, false])

  error = -1
  await start()
  const events = asked.map(({ event }) => event)
  expect(events).toEqual(['startVuzuVedod', 'startVuzuVedod', 'stopVuzuVedod', 'startVuzuVedod', 'stopVuzuVedod'])
  launcher.onRelayClose()
  expect(alive).toEqual([true, false, true, false, true])
  await launcher.killProcess()
  await expect.poll(() => alive.at(-1)).toBe(false)
  service.close()
})
