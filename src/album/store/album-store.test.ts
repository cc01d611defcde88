/*
 * Drives the album store through its actions and reads the result from its fields and getters,
 * with the cloud's answers spied on `albumApi`; the last test covers the plain text formatters.
 * Each test gets a fresh Pinia, so it starts from the initial state, in which the list of all
 * items is selected. Time is faked, so a wait ends only when a test advances the clock. The table
 * test folds one change at a time into prepared lists and compares the keys under which the item
 * is then found.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $message } from '@/ui-kit/feedback/message'
import { albumApi } from '../album-api'
import type { MediaChange } from '../cloud-replies'
import { noSync } from './album-state'
import { useAlbumStore } from './album-store'
import { checkNameWithSpecial, dateFormat, timeFormat } from './formatters'

let store: ReturnType<typeof useAlbumStore>

// The count needs an answer here because `CHANGE_FILES_DATA` starts a count in the background
// whenever it is handed items.
beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  store = useAlbumStore()
  vi.spyOn(albumApi, 'getFolderFileCount').mockResolvedValue({ IMG: 1 })
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const menu = () => store.folderList.filter(({ isShow }) => isShow).map(({ folderName }) => folderName)

test("the menu has the user's albums after its first entry, and camera and videos once they have items", async () => {
  const folder = (folderName: string, id: number) => ({ folderName, clientBucketId: id, createTime: id })
  vi.spyOn(albumApi, 'getFolderList').mockResolvedValue({ folderList: [folder('A', 1), folder('B', 2)] as never })
  await store.SET_FOLDER_DATA()
  expect(menu()).toEqual(['全部项目', 'A', 'B', '导入项目', '最近删除'])
  await store.SET_FOLDER_FILE_COUNT({ navType: 2 })
  // Album 1 is dropped by its status 1. The id '2' matches the number 2, so B is renamed and keeps
  // its `createTime` of 2, which puts it after C with 3.
  store.ADD_FOLDER_LIST([{ clientBucketId: 1, status: 1 }, { clientBucketId: '2', folderName: 'b' }, folder('C', 3)])
  expect(menu()).toEqual(['全部项目', 'C', 'b', '导入项目', '相机', '最近删除'])
})

const times = (time: number) => ({ clientCreateTime: time, createTime: time, modifiedTime: time })
const IN_TRIP = { metaId: 'x', folderId: 'trip', groupId: '7', ...times(20) }
const NEW = { metaId: 'new', status: 2, groupId: '0', groupType: 0, ...times(30) }

test.each<[string, MediaChange, string[]]>([
  ['a purged item leaves all lists', { ...IN_TRIP, user_status: 5 }, []],
  ['a deleted item goes to the recycle bin', { ...IN_TRIP, user_status: 3 }, ['6']],
  ['a moved item changes its album', { ...IN_TRIP, status: 2, folderId: 'home' }, ['1', 'home']],
  ['a new photo of the camera', { ...NEW, clientPathMode: 1, clientPathAlias: '相机' }, ['1', '2']],
  ['an imported video', { ...NEW, folderId: 'home', mediaType: 3, clientSource: 2 }, ['1', '3', '5', 'home']],
  ['a restored item, listed once', { ...NEW, status: 3, sourceNavType: 6, navType: 1 }, ['1']],
  ['another shot of a listed burst', { ...NEW, groupId: 7 }, []],
  ['an old item waits for its page, unless the list is complete', { ...NEW, folderId: 'home', ...times(1) }, ['home']],
])('%s', async (_, change, expected) => {
  for (const folderId of ['1', '2', '3', '5', '6', 'trip', 'home']) {
    const list = [{ metaId: 'oldest', ...times(10) }, ...(['1', 'trip'].includes(folderId) ? [IN_TRIP] : [])]
    // With `oldest` at 10, changes at 20 or 30 fall into the loaded part. The one at 1 is older
    // and enters only `home`, the one list marked complete.
    store.SET_ALL_ALBUM_MAP_FOLDERID_PUSH_DATA({
      folderId,
      data: { list, isLoaded: folderId === 'home', hasMore: false },
    })
  }
  await store.CHANGE_FILES_DATA({ preVersion: 9, metaList: [change] })
  const lists = Object.entries(store.allAlbumMap)
  // Number-like keys come first in ascending order, then `trip` and `home` as added. A list
  // holding the item twice would give its key twice, which the restored item checks: it is
  // inserted under 1 two times.
  expect(
    lists.flatMap(([key, { list }]) => list.filter(({ metaId }) => metaId === change.metaId).map(() => key)),
  ).toEqual(expected)
  expect(store.maxVersion.metaVersion).toBe(9)
})

test('a refresh asks for as much as is loaded, and a failed one keeps the list', async () => {
  const getAlbumList = vi.spyOn(albumApi, 'getAlbumList').mockResolvedValue(undefined)
  const list = Array.from({ length: 250 }, (_, at) => ({ metaId: String(at) }))
  store.SET_ALL_ALBUM_MAP_FOLDERID_DATA({ folderId: 1, data: { list } })
  await expect(store.REFRESH_NOW_FOLDER()).rejects.toThrow('no answer')
  // The 250 loaded rows exceed `PAGE_SIZE`, so one page of 250 is asked for.
  expect(getAlbumList.mock.calls).toMatchObject([[{ navType: 1, pageNum: 1, pageSize: 250 }]])
  expect(store.allAlbumMap[1]!.list).toHaveLength(250)
})

test('a task is followed to its end, or until the space is full', async () => {
  const running = { sucCnt: 0, failCnt: 0, sum: 2, enoughSpace: true }
  const progress = vi.spyOn(albumApi, 'progress').mockResolvedValue({ ...running, enoughSpace: undefined })
  progress.mockResolvedValueOnce(running).mockResolvedValueOnce({ ...running, finish: true })
  const toast = vi.spyOn($message, 'error').mockReturnValue(undefined)
  // Not awaited yet: after the first answer the loop sleeps 300 ms on the fake clock, so awaiting
  // here would never return.
  const task = store.TASK_PROGRESS(1)
  await vi.advanceTimersByTimeAsync(300)
  expect(await task).toMatchObject({ finish: true })
  expect(await store.TASK_PROGRESS(2)).toBeUndefined()
  expect(toast.mock.calls).toEqual([['云空间已满，复制失败！']])
})

test("a sync run's progress is cleared a while after its end", () => {
  const status = { ...noSync(), downCurCount: 3, downTotalCount: 10 }
  // 3 of 10 downloads are done, so 7 are open and the run counts as syncing. Process 3 ends that
  // below although the counts are the same.
  store.UPDATE_SYNC_MESSAGE({ ...status, process: 2 })
  expect(store.isSyncing).toBe(true)
  store.UPDATE_SYNC_MESSAGE({ ...status, process: 3 })
  expect(store.isSyncing).toBe(false)
  vi.advanceTimersByTime(3000)
  expect(store.syncStatus).toEqual(noSync())
})

test('dates, durations and names', () => {
  vi.setSystemTime(new Date(2024, 4, 1, 12))
  expect(dateFormat(Date.now())).toEqual(['5月1日', '', '05', '01', '今天'])
  expect(dateFormat(new Date(2023, 4, 1).getTime())).toEqual(['2023年5月1日', '2023', '05', '01', ''])
  // 64.5 seconds round up to 65, so 01:05; 3725 seconds are 1 hour, 2 minutes and 5 seconds.
  expect([0, 64_500, 3_725_000, 'x'].map(timeFormat)).toEqual(['00:00', '01:05', '1:02:05', ''])
  expect(['a.b', 'a：b', 'a/b 1'].map(checkNameWithSpecial)).toEqual([true, true, false])
})
