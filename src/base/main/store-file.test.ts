import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerQuestion, deliver, type PageHandle } from '@/platform/main/channels'
import { setWindowMaker, type AppWindow } from '@/platform/main/windows'
import { openStoreFile, shareStore } from './store-file'

const reversed = (text: string) => [...text].toReversed().join('')
const seal = { keys: ['userInfo'], close: reversed, open: reversed }

let path = ''
beforeEach(() => {
  path = join(mkdtempSync(join(os.tmpdir(), 'tolvane-')), 'store.json')
})

test('a later start finds every value, and the sealed one only through its seal', async () => {
  const store = openStoreFile(path, seal)
  store.setItem('userInfo', { token: 'secret', level: 2 })
  store.setItem('list', [1])
  store.setItem('gone', 1)
  store.removeItem('gone')
  const read = store.getItem('list') as number[]
  read.push(2)
  await store.flush()
  expect(readFileSync(path, 'utf8')).not.toContain('secret')
  const next = openStoreFile(path, seal)
  expect(next.getItem('userInfo')).toEqual({ token: 'secret', level: 2 })
  expect(next.getItem('list')).toEqual([1])
  expect(next.has('gone')).toBe(false)
})

test('a plain account record of an earlier version is read', () => {
  writeFileSync(path, '{"userInfo":{"token":"old"}}')
  expect(openStoreFile(path, seal).getItem('userInfo')).toEqual({ token: 'old' })
})

test.each(['{"half":', '[]', ''])('a damaged file (%j) is put aside and the store begins empty', async (text) => {
  writeFileSync(path, text)
  const store = openStoreFile(path, seal)
  expect(store.has('half')).toBe(false)
  store.setItem('new', 1)
  await store.flush()
  const files = readdirSync(join(path, '..'))
  expect(files.find((name) => name.includes('damaged'))).toBeDefined()
  expect(openStoreFile(path, seal).getItem('new')).toBe(1)
})

test('a failed write is logged, and tried again without a further change', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const error = vi.fn()
  vi.stubGlobal('__log', { error })
  const store = openStoreFile(path, seal, 10)
  mkdirSync(`${path}.next`)
  store.setItem('late', 1)
  await store.flush()
  expect(error).toHaveBeenCalledOnce()
  rmdirSync(`${path}.next`)
  await expect.poll(() => openStoreFile(path, seal).getItem('late')).toBe(1)
})

test('a page hears of what others changed, and which of its own changes came before that', () => {
  const page = (id: number) => ({ id, documentId: 1, isDestroyed: () => false, send: vi.fn() }) satisfies PageHandle
  const [one, other, unread] = [page(1), page(2), page(3)]
  const windows = [one, other, unread].map((each) => ({ id: each.id, page: each }) as unknown as AppWindow)
  setWindowMaker({ open: () => windows[0]!, all: () => windows })
  const store = openStoreFile(path, seal)
  shareStore(store)
  for (const reader of [one, other]) answerQuestion(reader, 'storage/all', [])
  deliver(one, 'storageChange', [{ key: 'a', text: '1' }, 7])
  store.setItem('a', 2)
  expect(one.send.mock.calls).toEqual([['storageChanged', { key: 'a', text: '2' }, 7]])
  expect(other.send.mock.calls.map(([, { text }, applied]) => [text, applied])).toEqual([
    ['1', 0],
    ['2', 0],
  ])
  expect(unread.send).not.toHaveBeenCalled()
})
