import { AxiosError, type InternalAxiosRequestConfig } from 'axios'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getAppVersion } from '@/base/common/build'
import { CommonMsg } from '@/base/common/sync-messages'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import { eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'
import { ApiHttpClient } from './api-http-client'
import { LoginExpired } from './login-expired'
import { QNoteServerKesfel } from './reply-cipher'
import { requestWeb } from './request-web'

interface Cloud {
  url: string
  requests: { path: string; headers: Record<string, string>; body: unknown }[]
  tell(path: string, ...answers: object[]): void
  stop(): Promise<void>
}
interface CloudModule {
  startCloud(): Promise<Cloud>
  cloudAnswers: Record<string, object>
}

// Imported this way because the stand-in uses Node, whose types pages don't have.
const { startCloud, cloudAnswers } = await vi.importActual<CloudModule>('../../stand-ins/cloud.ts')

const PATH = '/account/getUserInfo'
const reactions = { logOut: vi.fn(), setFbNetStatus: vi.fn() }
const log = { info: vi.fn(), error: vi.fn() }
vi.stubGlobal('_log', log)

let cloud: Cloud
let client: ApiHttpClient
let tips: string[]

beforeAll(async () => {
  cloud = await startCloud()
  client = new ApiHttpClient(cloud.url)
  eventBus.on('server-ended-login', reactions.logOut)
  eventBus.on('server-request-ended', reactions.setFbNetStatus)
  PubSub.subscribe(QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE, ({ cmd }) => tips.push(cmd))
})
afterAll(() => cloud.stop())

beforeEach(() => {
  tips = []
  vi.clearAllMocks()
  setStorageBackend(memoryBackend({ userInfo: { token: 'secret-token', openId: 'ann' } }))
  setEnableGloblaTips('netWork', true)
  setEnableGloblaTips('spaceFull', true)
})

const ask = (answer: object) => {
  cloud.tell(PATH, answer)
  // The simulated DOM's own requests print every error status.
  return client.post(PATH, undefined, true, { adapter: 'http' })
}

test('every request carries the account, unless it names its own', async () => {
  expect(await client.post(PATH, { a: 1 })).toMatchObject({ nickName: 'Ann' })
  const { headers, body } = cloud.requests.at(-1)!
  expect(body).toEqual({ a: 1 })
  expect(headers).toMatchObject({ token: 'secret-token', userid: 'ann', source: '2', version: getAppVersion() })

  await client.request({ url: PATH, headers: { openId: 'bob' } })
  for (const name of ['token', 'userid', 'source', 'version']) {
    expect(cloud.requests.at(-1)!.headers).not.toHaveProperty(name)
  }
})

test('the refusal of an earlier login says nothing about the present one', async () => {
  const answerLate = (status: number) => async (config: InternalAxiosRequestConfig) => {
    Storage.setItem('userInfo', { token: `newer than ${status}`, openId: 'ann' })
    const response = { status, data: { code: 401 }, config, headers: {}, statusText: '' }
    if (status === 401) throw new AxiosError('', '', config, undefined, response)
    return response
  }
  for (const status of [200, 401]) await client.request({ url: PATH, adapter: answerLate(status) }).catch(() => {})
  expect([tips, reactions.logOut.mock.calls]).toEqual([[], []])
})

/** The simulated DOM has no time-outs or lost connections, so these fail with a browser's messages. */
const failing = (text: string) =>
  client.request({ url: PATH, adapter: () => Promise.reject(new AxiosError(text)) } as object)

const { expired, unauthorized, full, refused, broken, html, rubbish, empty } = cloudAnswers
const envelope = (answer?: object) => (answer as { body: unknown }).body

test.each([
  ['a code that stands for a failure', refused, envelope(refused), []],
  ['a full cloud space', full, envelope(full), [CommonMsg.CLOUD_SPACE_FULL]],
  ['an HTML page', html, envelope(html), []],
  ['half a reply', rubbish, envelope(rubbish), []],
  ['an empty body', empty, '', []],
  ['status 401', unauthorized, new LoginExpired('Request failed with status code 401'), [CommonMsg.TOKEN_EXPIRE]],
  ['status 500', broken, 'Request failed with status code 500', []],
])('%s rejects, with the one tip that is due', async (_, answer, failure, shown) => {
  await expect(ask(answer!)).rejects.toEqual(failure)
  expect(tips).toEqual(shown)
  expect(JSON.stringify(log.info.mock.calls)).not.toContain('secret-token')
})

test("a reply that says the login is over starts a logout, unless it is the logout's own", async () => {
  expect(await ask(expired!)).toBeUndefined()
  cloud.tell('/account/logout', expired!)
  await client.post('/account/logout')
  expect(reactions.logOut).toHaveBeenCalledOnce()
})

test('the network tip shows once for each outage', async () => {
  await expect(failing('timeout of 10000ms exceeded')).rejects.toContain('timeout')
  expect(tips).toEqual([])
  await expect(failing('Network Error')).rejects.toBe('Network Error')
  await expect(failing('Network Error')).rejects.toBe('Network Error')
  expect(tips).toEqual([CommonMsg.SYNC_FAIL_FROM_NETWORK])
  await client.post(PATH)
  expect(reactions.setFbNetStatus.mock.lastCall).toEqual(['200'])
  await expect(failing('Network Error')).rejects.toBe('Network Error')
  expect(tips).toHaveLength(2)
})

test('an enciphered reply is opened first', async () => {
  expect(await ask({ body: { wbq_response: QNoteServerKesfel.encrypt('{"code":0,"data":"opened"}').data } })).toBe(
    'opened',
  )
})

test('a received file goes to the download under its name', async () => {
  const download = vi.spyOn(client, 'downloadFile').mockReturnValue()
  cloud.tell('/x/download.do', {
    body: 'bytes',
    headers: {
      'content-disposition': 'attachment; filename="my%20notes.zip"',
      'access-control-expose-headers': 'content-disposition',
    },
  })
  await expect(client.request({ url: '/x/download.do' })).rejects.toBe('bytes')
  expect(download).toHaveBeenCalledWith('bytes', 'my notes.zip')
})

test('the plain client gives the whole body, and names the account as far as it is told to', async () => {
  const url = cloud.url + PATH
  expect(await requestWeb({ url, token: true })).toMatchObject({ code: 0 })
  expect(cloud.requests.at(-1)!.headers).toMatchObject({ openid: 'ann', token: 'secret-token' })
  await requestWeb({ url, openid: false })
  expect(cloud.requests.at(-1)!.headers).not.toHaveProperty('openid')
  cloud.tell(PATH, { status: 204, body: '' })
  await expect(requestWeb({ url })).rejects.toBe('error')
})

test('without an account the request says where it comes from', async () => {
  Storage.removeItem('userInfo')
  await client.get(PATH, { a: 1 })
  const { headers } = cloud.requests.at(-1)!
  expect(headers).toMatchObject({ source: '2', version: getAppVersion() })
  expect(headers).not.toHaveProperty('token')
})
