import { expect, test } from 'vitest'
import { connectShell } from '@/platform/channels'
import { Storage } from './common/storage'
import { browserStorageBackend, startLiveStorage } from './page-storage'

test("a value that others wrote before the page's own doesn't replace it, and a later one does", () => {
  let receive = (_text: string) => {}
  connectShell({
    post() {},
    receive: (listener) => (receive = listener),
    ask: () => '{"answer":{"channelCode":"\\"first\\""}}',
  })
  startLiveStorage()
  const hear = (change: object, applied: number) =>
    receive(JSON.stringify({ channel: 'storageChanged', args: [change, applied] }))
  const value = () => Storage.getItem('channelCode')
  Storage.setItem('channelCode', 'own')
  hear({ key: 'channelCode', text: '"earlier"' }, 0)
  hear({}, 0)
  expect(value()).toBe('own')
  hear({ key: 'channelCode', text: '"later"' }, 1)
  expect(value()).toBe('later')
  hear({}, 1)
  expect(value()).toBeUndefined()
})

test('in the web build the account record is enciphered leaf by leaf, and every leaf comes back as text', () => {
  const storage = browserStorageBackend(localStorage)
  storage.setItem('userInfo', { token: 'secret', level: 2, names: ['a', null] })
  expect(localStorage.getItem('userInfo')).not.toContain('secret')
  expect(storage.getItem('userInfo')).toEqual({ token: 'secret', level: '2', names: { 0: 'a', 1: {} } })
})

test('in the web build absent and unreadable values are told apart', () => {
  const storage = browserStorageBackend(localStorage)
  localStorage.clear()
  localStorage.setItem('broken', '{')
  expect(storage.getItem('userInfo')).toEqual({})
  expect(storage.getItem('absent')).toBeNull()
  expect(storage.getItem('broken')).toMatchObject({ message: expect.stringMatching(/^参数异常:/) })
})
