/*
 * Checks the album's helpers through their common entry module. The bridge and the runtime
 * configuration are mocked, so a database call ends at `bridge`, where its method name and JSON
 * text can be inspected. The token test instead replaces a function on `albumApi` and moves a fake
 * clock. Timers and mocks are reset after each test, but the store and session storage are not.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { hybridBridgeAsync } from '@/base/bridge'
import { AlbumMsg } from '@/base/common/sync-messages'
import { albumApi } from './album-api'
import * as albumUtils from './album-utils'
import { useAlbumStore } from './store/album-store'

// Vitest hoists these mocks above the imports, so `album-utils` already loads with them in place.
vi.mock('@/base/bridge')
vi.mock('@/data/api-config', () => ({ ApiConfig: { getInstance: () => ({ currentRuntimeConfig: {} }) } }))

const bridge = vi.mocked(hybridBridgeAsync)

afterEach(() => {
  vi.useRealTimers()
  vi.resetAllMocks()
})

test('hashes, kinds and names', () => {
  // 'abc' gives 97 * 961 + 98 * 31 + 99 = 96354, and 'ABC' the same, so case is ignored. The long
  // path shows that results can be negative.
  expect(['abc', 'ABC', '', '/storage/emulated/0/DCIM/Camera'].map(albumUtils.hashCode)).toEqual([
    96_354, 96_354, 0, -1_739_773_001,
  ])
  expect(['IMG_1.JPG', 'clip.wmv', 'a.', 'README'].map(albumUtils.getFileType)).toEqual(['image', 'video', '', 'other'])
  const taken = ['a.b.jpg', 'a.b(1).jpg', 'README', '21.jpg']
  // 'a.b(1).jpg' is taken too, so the counter moves on to 2. '1.jpg' stays free beside '21.jpg'
  // because whole names are compared.
  const free = ['a.b.jpg', 'README', '1.jpg'].map((name) => albumUtils.getNoRepeatName(name, taken))
  expect(free).toEqual(['a.b(2).jpg', 'README(1)', '1.jpg'])
})

// All four texts mean the same instant: a text without a zone counts as UTC, and 12:11:12 at
// +02:00 is 10:11:12 UTC.
test.each(['2023-05-01 10:11:12 UTC', 'UTC 2023-05-01 10:11:12', '2023-05-01 10:11:12', '2023-05-01T12:11:12+02:00'])(
  'the tagged date %s keeps its instant',
  (text) => expect(albumUtils.mediaTiemFormat(albumUtils.timeZoneFormat(text))).toBe(Date.UTC(2023, 4, 1, 10, 11, 12)),
)

test("a new album's display name is one that no album in the database bears", async () => {
  bridge.mockResolvedValue([{ clientBucketDisplayName: 'Trip' }, { clientBucketDisplayName: 'Trip_0' }])
  expect(await albumUtils.getNoRepeatClientBucketDisplayName('Trip')).toBe('Trip_1')
  expect(bridge).toHaveBeenCalledWith('album/runDataBaseMethod', { methodName: 'getFolderAll', data: '{}' })
})

test.each([
  [[3, 4], '0', [3, 4]],
  [[-1, 5], '1', [-1, 5]],
  [[3, 4, -42], '1', [3, 4]],
])('a change of %j is told with %s', async (ids, exdata, recordIdTable) => {
  await albumUtils.quorSyncChange(AlbumMsg.ADD_PIC, [...ids], '0')
  const message = { cmd: 'ADD_PIC', taskId: 0, moduleId: 0, exdata, recordIdTable }
  expect(bridge).toHaveBeenCalledWith('album/triggerOperateMessage', message)
})

test('one timer renews the upload token, and none a token that ends within the minute', async () => {
  vi.useFakeTimers()
  const getStsToken = vi.spyOn(albumApi, 'getStsToken').mockResolvedValue({ stsToken: 'a', stsRemaining: 70_001 })
  const album = useAlbumStore()
  expect(album.stsToken).toBe('')
  await albumUtils.getValidStsToken()
  expect(album.stsToken).toBe('a')
  await albumUtils.getValidStsToken()
  getStsToken.mockResolvedValue({ stsToken: 'b', stsRemaining: 60_001 })
  await vi.advanceTimersByTimeAsync(10_000)
  // Two direct calls and one renewal make three; a second timer would have added a fourth.
  expect([getStsToken.mock.calls.length, sessionStorage.getItem('stsToken')]).toEqual([3, 'b'])
  await albumUtils.getValidStsToken()
  expect(vi.getTimerCount()).toBe(0)
})
