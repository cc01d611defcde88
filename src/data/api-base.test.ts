import { beforeEach, expect, test, vi } from 'vitest'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { ApiBase } from './api-base'
import { apiModuleEnum } from './common/database-calls'

const build = vi.hoisted(() => ({ isWeb: false, getAppVersion: () => '1' }))
vi.mock('@/base/common/build', () => build)
const bridge = vi.hoisted(() => vi.fn())
vi.mock('@/base/bridge', () => ({ hybridBridgeAsync: bridge }))

let api: ApiBase
let request: ReturnType<typeof vi.fn>

beforeEach(() => {
  build.isWeb = false
  bridge.mockReset().mockResolvedValue('from the database')
  api = new ApiBase('http://server.example')
  request = vi.fn().mockResolvedValue('from the server')
  Object.assign(api.httpReq, { request })
})

const options = { url: '/a', sync: true, syncName: 'getAppConfig', data: { openId: 'x' } }

test.each([
  ['a call that is not marked as local', {}, { ...options, sync: false }],
  ['the web build', { isWeb: true }, options],
])('%s goes to the server', async (_, facts, asked) => {
  Object.assign(build, facts)
  api.module = apiModuleEnum.NOTE_MODULE
  expect(await api.requestBranch(asked)).toBe('from the server')
  expect(request).toHaveBeenCalledWith(asked)
  expect(bridge).not.toHaveBeenCalled()
})

test.each([
  [apiModuleEnum.FRAMEWORK_MODULE, 'runDataBaseMethod'],
  [apiModuleEnum.CALENDAR_MODULE, 'calendar/runDataBaseMethod'],
])('a local call of the module %s goes over the bridge as %s', async (module, bridgeName) => {
  api.module = module
  expect(await api.requestBranch({ ...options, type: 'caldav' })).toBe('from the database')
  expect(bridge).toHaveBeenCalledWith(bridgeName, {
    methodName: 'getAppConfig',
    data: '{"openId":"x"}',
    type: 'caldav',
  })
})

test('a local call that could never be answered fails at once', async () => {
  api.module = apiModuleEnum.INFO_MODULE
  await expect(api.requestBranch(options)).rejects.toThrow()
  api.module = apiModuleEnum.NOTE_MODULE
  await expect(api.requestBranch({ ...options, data: 1n })).rejects.toThrow()
})

test('without a module the injected functions answer', async () => {
  expect(await api.requestBranch(options)).toBeUndefined()
  const failure = new Error('broken')
  api.injectSyncFns({ getAppConfig: (data: unknown) => [data], broken: () => Promise.reject(failure) })
  api.injectSyncFns('nothing')
  expect(await api.requestBranch(options)).toEqual([{ openId: 'x' }])
  await expect(api.requestBranch({ ...options, syncName: 'broken' })).rejects.toBe(failure)
})

test('a server room without an upgrade service uses the one in Singapore', () => {
  setStorageBackend(memoryBackend({ serverRoomLabel: 'eu1' }))
  expect(new ApiBase().baseURL).toBe('https://upgrade-sg.quor-global.example')
})
