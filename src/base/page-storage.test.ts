import { expect, test } from 'vitest'
import { browserStorageBackend } from './page-storage'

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
