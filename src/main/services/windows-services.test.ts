import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { WinServicesManager } from './windows-services'

const RUNNING = 'SERVICE_NAME: x\r\n        STATE              : 4  RUNNING \r\n        WIN32_EXIT_CODE    : 0\r\n'
const STOPPED = RUNNING.replace('4  RUNNING', '1  STOPPED')
const failed = (code: number) => Object.assign(new Error('failed'), { code })

const forget: (() => void)[] = []
const elevation = vi.hoisted(() => ({ lines: [] as string[], error: undefined as Error | undefined }))
vi.mock(import('@/platform/main/commands'), async (load) => {
  const commands = await load()
  const runCommand: typeof commands.runCommand = async (program, args, options) => {
    if (program !== 'cmd') return commands.runCommand(program, args, options)
    elevation.lines.push(options?.env?.ELEVATED_COMMANDS ?? '')
    if (elevation.error) throw elevation.error
    return ''
  }
  return { ...commands, runCommand }
})
beforeEach(() => void Object.assign(elevation, { lines: [], error: undefined }))
afterEach(() => forget.splice(0).forEach((each) => each()))

const answerQuery = (answer: string | Error) => forget.push(answerCommand('sc', answer))
const options = { name: 'quorSyncService', description: 'quorSyncService', script: 'C:\\R&D files\\sync.exe' }
const SETUP = [
  'sc create quorSyncService binpath= "\\"C:\\R&D files\\sync.exe\\"" type= own start= auto displayname= quorSyncService',
  '-sc failure quorSyncService reset=86400 actions=restart/1000/restart/1000/restart/1000',
  'NET START quorSyncService',
].join(' / ')

test.each<[status: string, query: string | Error, lines: string[]]>([
  ['STARTED', RUNNING, []],
  ['NOT_STARTED', STOPPED, [`sc delete quorSyncService / ${SETUP}`]],
  ['NOT_INSTALLED', failed(1060), [SETUP]],
  ['UNKNOW', failed(5), []],
])('a service that is %s is brought up with one question to the user', async (status, query, lines) => {
  answerQuery(query)
  const manager = new WinServicesManager()
  expect(await manager.getServiceStatus('quorSyncService')).toBe(status)
  expect(manager.openService(options)).toBeTruthy()
  await expect.poll(() => elevation.lines).toEqual(lines)
})

test('a service that is installed but does not start says both', async () => {
  answerQuery(failed(1060))
  elevation.error = failed(2 * 65536 + 2)
  const service = new WinServicesManager().openService(options) || expect.unreachable()
  const raised: unknown[] = []
  service.on('install', () => raised.push('install'))
  service.on('start', () => raised.push('start'))
  service.on('error', ({ code }) => raised.push(code))
  await expect.poll(() => raised).toEqual(['install', 2])
})

test('a service can be set to start by itself, which fails without the rights', async () => {
  answerQuery(RUNNING)
  const manager = new WinServicesManager()
  const service = manager.openService(options) || expect.unreachable()
  await manager.enableService(service)
  expect(elevation.lines).toEqual(['sc config quorSyncService start=auto'])
  elevation.error = failed(1)
  await expect(manager.enableService(service)).rejects.toThrow('failed')
})

test('a running program is found by its name in any case, and only by the whole name', async () => {
  const table =
    '"Image Name","PID","Session Name","Session#","Mem Usage"\r\n"rorevidovuv.exe","7","Console","1","1,204 K"\r\n'
  forget.push(answerCommand('tasklist', table))
  const manager = new WinServicesManager()
  expect(await manager.checkProcessStatus(['x.exe', 'RoreVidovuv.EXE'])).toBe(true)
  expect(await manager.checkProcessStatus('rorevidovuvxexe')).toBe(false)
  expect(await manager.queryProcList()).toEqual([
    { serviceName: 'rorevidovuv.exe', PID: '7', sessionName: 'Console', session: '1', memory: '1,204 K' },
  ])
})

test('older systems are left alone', async () => {
  const restore = pretend({ release: '6.1.7601' })
  const manager = new WinServicesManager()
  expect(manager.openService(options)).toBe(false)
  expect(await manager.checkProcessStatus('x.exe')).toBe(false)
  await expect(manager.getServiceStatus('x')).rejects.toThrow('not support')
  expect(elevation.lines).toEqual([])
  restore()
})
