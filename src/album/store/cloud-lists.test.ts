// The web build's store against the cloud stand-in.
import { afterAll, expect, test, vi } from 'vitest'
import { useAlbumStore } from './album-store'

// Vitest lifts this above the imports, so the store's modules already see `isWeb` as true when
// they load. That makes `CHANGE_FILES_DATA` fetch its changes instead of taking them as an
// argument.
vi.mock('@/base/common/build', async (original) => ({
  ...(await original<object>()),
  isWeb: true,
  getProxyServer: () => `${cloud.url}/album-api`,
}))
/**
 * Hoisted as well, so the server is up before the store is imported. Static imports aren't
 * available that early, hence the dynamic one.
 */
const cloud = await vi.hoisted(async () => (await import('../../../stand-ins/cloud.ts')).startCloud())
afterAll(() => cloud.stop())

const { library } = cloud.album
/**
 * Both tests share this store, so the second one starts with the menu and versions that the first
 * one left.
 */
const store = useAlbumStore()

test('albums made and removed elsewhere reach the menu, each change once', async () => {
  const old = library.addFolder('Old')
  await Promise.all([store.SET_FOLDER_DATA(), store.SET_ALBUM_MAX_VERSION(), store.SET_SYSTEM_CONFIG_DATA()])
  const albums = () => store.folderList.filter(({ changeable }) => changeable).map(({ folderName }) => folderName)
  expect([albums(), store.systemConfig]).toEqual([['Old'], { cleanCycle: 30 }])
  library.removeFolder(old)
  library.addFolder('New')
  await store.CHANGE_FOLDERS_DATA()
  // The first call moved `folderVersion` forward, so the second call gets no changes.
  expect([albums(), (await store.CHANGE_FOLDERS_DATA()).folderList]).toEqual([['New'], []])
})

test('a loaded list and its count follow what is added and deleted elsewhere', async () => {
  const names = () => store.allAlbumMap[1]!.list.map(({ fileName }) => fileName)
  const first = library.add({ fileName: 'first.jpg', clientCreateTime: 2 })
  library.add({ fileName: 'oldest.jpg', clientCreateTime: 1 })
  await Promise.all([store.REFRESH_NOW_FOLDER(), store.SET_ALBUM_MAX_VERSION()])
  expect(names()).toEqual(['first.jpg', 'oldest.jpg'])
  library.add({ fileName: 'clip.mp4', mediaType: 3 })
  library.recycle(first)
  await store.CHANGE_FILES_DATA()
  expect(names()).toEqual(['clip.mp4', 'oldest.jpg'])
  // `CHANGE_FILES_DATA` doesn't wait for the counts it starts, so they have to be polled for.
  await expect.poll(() => store.countMap).toMatchObject({ 1: { IMG: 1, VIDEO: 1 }, 2: {}, 3: { VIDEO: 1 } })
})
