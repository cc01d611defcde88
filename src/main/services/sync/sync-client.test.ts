import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startSyncService, type StandInSyncService } from '../../../../stand-ins/sync-service'
import type { Logger } from '@/base/common/log'
import { AES } from '@/base/common/cipher'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { appPaths } from '@/platform/main/app-paths'
import { pretend } from '@/platform/main/facts'
import { openTestWindow } from '../../testing/window'
import { SYNC_CONNECT_STATUS, SyncServiceManager } from './sync-client'

const RECONNECT_MS = 50
const mainWindow = openTestWindow()
const lines: string[] = []
let service: StandInSyncService
let client: SyncServiceManager

const send = (moduleId: number, cmd: string, exdata = '') => client.sendServiceMsg({ moduleId, msg: { cmd, exdata } })
const arrived = () => service.commands.map(({ moduleId, msg }) => [moduleId, msg.cmd, msg.exdata])
const isConnected = () => client.connectStatus === SYNC_CONNECT_STATUS.CONNECT_SUCCESS

beforeAll(async () => {
  const log = (line: unknown) => void lines.push(String(line))
  globalThis.__log = { info: log, error: log } satisfies Logger
  vi.stubGlobal('__mainWindow', mainWindow)
  service = await startSyncService()
  client = new SyncServiceManager(`ws://127.0.0.1:${service.port}`, RECONNECT_MS)
  await vi.waitUntil(isConnected)
})
beforeEach(() => {
  service.commands.length = 0
  lines.length = 0
})
afterAll(() => service.stop())

test('commands given while the service is down arrive once it is up, of each the latest, ten at most', async () => {
  await service.stop()
  await expect.poll(isConnected).toBe(false)
  await send(1, 'OPEN_SYNC_BUTTON', 'old')
  await send(0, 'OPEN_SYNC_BUTTON')
  for (let at = 1; at <= 9; at++) await send(4, `CMD_${at}`, 'token of the login')
  await send(1, 'OPEN_SYNC_BUTTON', 'new')
  expect(lines.join()).not.toContain('token of the login')

  await service.start()
  const others = Array.from({ length: 8 }, (_, at) => [4, `CMD_${at + 1}`, 'token of the login'])
  await expect
    .poll(arrived)
    .toEqual([
      [4, 'USER_APPDATA_CHANGE', appPaths.appData],
      [0, 'OPEN_SYNC_BUTTON', ''],
      ...others,
      [1, 'OPEN_SYNC_BUTTON', 'new'],
    ])
  expect(mainWindow.sent.at(-1)).toEqual(['WINDOW_RESTORE_MESSAGE'])
  await send(2, 'DELETE_NOTE')
  await expect.poll(() => arrived().at(-1)).toEqual([2, 'DELETE_NOTE', ''])
})

test('every message reaches every registered window once, and what is no message harms nobody', async () => {
  const heard: [string, SyncServiceMessage][] = []
  const listen = (name: string, winId: number) =>
    client.addWindowsSyncInstance({ winId, callback: (message) => heard.push([name, message]) })
  listen('replaced', 1)
  listen('second', 2)
  listen('first', 1)
  for (const text of ['', 'no JSON', 'null', '{}']) service.sendText(text)
  service.send(2, 'HAS_NEW_DATA', 'x', 5)
  service.send(4, 'CLOUD_SPACE_FULL', JSON.stringify({ user: { openId: 'ann', token: 'secret' } }))
  await expect
    .poll(() => heard.map(([name, { cmd }]) => `${name} ${cmd}`))
    .toEqual(['first HAS_NEW_DATA', 'second HAS_NEW_DATA', 'first CLOUD_SPACE_FULL', 'second CLOUD_SPACE_FULL'])
  expect(heard[0]![1]).toMatchObject({ moduleId: 2, taskId: 6, exdata: 'x' })
  const logged = lines.filter((line) => line.startsWith('[bridges]:receiveMsg-'))
  expect(logged).toEqual([expect.stringMatching(/^\[bridges\]:receiveMsg-\[CLOUD_SPACE_FULL\]:[\dA-F]+$/)])
  expect(AES.Decrypt(logged[0]!.split(':').at(-1)!)).toMatch(/CLOUD_SPACE_FULL.*ann(?!.*secret)/)
})

test('on macOS the tenth failure offers the repair of the services, once', async () => {
  const restore = pretend({ platform: 'darwin' })
  const unreachable = new SyncServiceManager('ws://127.0.0.1:1', 5)
  const offers = () => mainWindow.sent.filter(([channel]) => channel === 'OPEN_DIALOG').length
  await expect.poll(offers).toBe(1)
  const before = lines.slice(0, lines.indexOf('restart service'))
  expect(before.filter((line) => line.startsWith('connect syncService onerror'))).toHaveLength(10)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(offers()).toBe(1)
  vi.spyOn(unreachable, 'connectServer').mockResolvedValue(undefined)
  restore()
})
