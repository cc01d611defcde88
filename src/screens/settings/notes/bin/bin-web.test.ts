// The documents and their recycle bin in the web build, against the cloud stand-in.
import { afterAll, expect, test, vi } from 'vitest'
import { SyncType } from '@/notes/common/records'
import { documentFacade } from '@/notes/documents/facade'
import { guidsOf } from '@/notes/list-helpers'
import { useNoteStore } from '@/notes/store/note-store'
import { doRecoveryService } from './bin-actions'
import { binList } from './bin-list'

vi.mock('@/base/common/build', async (original) => ({
  ...(await original<object>()),
  isWeb: true,
  // Reads `cloud` only when called, so the mock can be set up before the server has started.
  getProxyServer: () => `${cloud.url}/note-api`,
}))
/**
 * Hoisted code runs ahead of the static imports, so the server is up before the tested modules
 * load, and has to be imported dynamically.
 */
const cloud = await vi.hoisted(async () => (await import('../../../../../stand-ins/cloud.ts')).startCloud())
afterAll(() => cloud.stop())

const add = (guid: string, name: string, deleted: number) =>
  cloud.documents.put({ guid, name, deleted, mime: 'txt', documentSize: 1, documentKey: guid, createTime: 1 })
const names = () => useNoteStore().docList.map(({ displayName }) => displayName.replace(/\(\d{8}-\d{6}\)/, '@'))

test('recovered documents get free names, and a pull that failed is made up for', async () => {
  add('live', 'a.txt', 1)
  for (let at = 0; at < 20; at++) add(`old${at}`, `${at}.txt`, 0)
  for (const [at, name] of ['a', 'b', 'b', 'c'].entries()) add(`new${at}`, `${name}.txt`, 0)
  const list = binList(SyncType.Doc, async ({ documents }) => documents ?? [])
  await list.fetchRecentList()
  await list.fetchRecentList()
  // The bin holds 20 + 4 documents: the second page has fewer than 20 rows, which marks the end.
  expect([list.rows.value.length, list.isAtEnd.value]).toEqual([24, true])

  const chosen = list.rows.value.slice(0, 4)
  await doRecoveryService(SyncType.Doc, guidsOf(chosen), chosen)
  // The live 'a' forces a stamp on the recovered one, the two 'b' collide with each other and also
  // get counters, and 'c' is free. Polling is needed because the recovery goes on in the
  // background.
  await expect.poll(() => names().sort()).toEqual(['a', 'a@', 'b@1', 'b@2', 'c'])

  add('late', 'd.txt', 1)
  // Empty bodies make the next pull bring nothing; the one after it must still fetch 'd'.
  cloud.tell('/note-api/sync/getSyncChunk/v2', { body: '' }, { body: '' })
  await documentFacade.asyncStateAndPull(false)
  expect(names()).not.toContain('d')
  await documentFacade.asyncStateAndPull(false)
  expect(names()).toContain('d')
})
