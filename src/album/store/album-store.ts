/** The store `album`: the menu, the loaded lists with their counts, and the progress of the album's sync. */
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { deepCopy } from '@/base/deep-copy'
import '@/state/pinia'
import type { FolderChange } from '../cloud-replies'
import type { BucketId } from '../common/rows'
import { storedStsToken } from '../stored-token'
import { initialAlbumState, noSync, type AlbumState, type PageCache, type SyncStatus } from './album-state'
import { fetchingActions } from './fetching-actions'
import { appendPage, folderOf, type LoadedList } from './loaded-lists'
import { handleFolderList, isShown, MENU_LIST } from './menu'

/**
 * The state fields that are records by list key, which `SET_MAP_DATA` may write one key at a time.
 */
type MapName = 'allAlbumMap' | 'countMap' | 'pageCaches'
type For<Data> = { folderId: BucketId; data: Data }

const SYNC_RUNNING = [1, 2]
const SYNC_ENDED = 3
/** How long the end of a sync run stays to be seen. */
const SYNC_END_SHOWN_MS = 3000

export const useAlbumStore = defineStore('album', () => {
  const state = reactive(initialAlbumState()) as AlbumState
  // The order matters: the getters are spread after the refs, so the computed `folderList` and
  // `stsToken` win. Writers and fetching actions work on `state` itself and see the raw menu
  // without `isShow`.
  return { ...toRefs(state), ...getters(state), ...writers(state), ...fetchingActions(state) }
})

/** `folderList` and `stsToken` take the place of the fields of their names. */
function getters(state: AlbumState) {
  return {
    pageCache: computed(() => state.pageCaches[String(folderOf(state.selectAlbumMenu))]),

    folderList: computed(() => {
      // Until the folders have been set, the fixed entries stand in for the menu. Visibility is
      // computed from `countMap`, so a count that arrives later shows or hides camera and videos
      // by itself.
      const menu = state.folderList.length ? state.folderList : MENU_LIST
      return deepCopy(menu).map((entry) => ({ ...entry, isShow: isShown(entry, state.countMap) }))
    }),

    stsToken: computed(() => state.stsToken || storedStsToken()),

    isSyncing: computed(() => {
      const { process, downTotalCount, downCurCount, upTotalCount, upCurCount } = state.syncStatus
      // Adds what is left in both directions: 3 of 10 down and 0 of 0 up leave 7. A run with
      // nothing left isn't syncing, even at process 1 or 2.
      return SYNC_RUNNING.includes(process) && downTotalCount - downCurCount + upTotalCount - upCurCount !== 0
    }),
  }
}

function writers(state: AlbumState) {
  function SET_DATA<K extends keyof AlbumState>({ key, value }: { key: K; value: AlbumState[K] }) {
    state[key] = deepCopy(value)
  }

  // Replaces the whole value under one key and leaves the other keys alone. Unlike `SET_DATA` it
  // stores the given object itself, so a caller should not go on changing it.
  function SET_MAP_DATA<N extends MapName>({
    name,
    key,
    value,
  }: {
    name: N
    key: BucketId
    value: AlbumState[N][string]
  }) {
    Object.assign(state[name], { [key]: value })
  }

  // Makes a one-argument writer for a field; the key's type ties the argument to that field's
  // type.
  const sets =
    <K extends keyof AlbumState>(key: K) =>
    (value: AlbumState[K]) =>
      SET_DATA({ key, value })

  return {
    SET_DATA,
    SET_MAP_DATA,
    SET_SELECT_ALBUM_MENU_DATA: sets('selectAlbumMenu'),
    SET_ALL_PAGE_MEDIA_TYPE: sets('allPageMediaType'),
    SET_ALL_ALBUM_MAP_DATA: sets('allAlbumMap'),
    SET_FOLDER_LIST: sets('folderList'),
    SET_STSTOKEN: sets('stsToken'),
    SET_LIST_ANIMATE: sets('listAnimate'),
    SET_STOP_UPLOAD_FLAG: sets('stopUploadFlag'),
    SET_UPLOADING_ALBUM_ID: sets('uploadindAlbumId'),
    SET_ALBUM_SPACE_STATUS: sets('albumSpaceStatus'),
    SET_ALBUM_ANIMATION: sets('albumAnimation'),
    SET_WINDOW_INNERWITH: sets('windowInnerWidth'),
    CLEAN_PAGE_CACHES: () => SET_DATA({ key: 'pageCaches', value: {} }),
    // With no list loaded, later changes to items have nothing to enter until a list is fetched or
    // set again. The counts stay.
    CLEAN_ALBUM_MAP: () => SET_DATA({ key: 'allAlbumMap', value: {} }),

    SET_ALL_ALBUM_MAP_FOLDERID_DATA({ folderId, data }: For<LoadedList>) {
      // Replaces the list as given, without sorting; the action below adds a page to what is
      // loaded.
      state.allAlbumMap[folderId] = data
    },

    SET_ALL_ALBUM_MAP_FOLDERID_PUSH_DATA({ folderId, data }: For<LoadedList>) {
      appendPage(state.allAlbumMap, folderId, data)
    },

    SET_PAGE_CACHE({ folderId, data }: For<PageCache>) {
      // Merges field by field: `{ a: 1 }` followed by `{ b: 2 }` leaves both, and a repeated field
      // takes the new value. A folder without a cache starts from nothing.
      state.pageCaches[folderId] = { ...state.pageCaches[folderId], ...data }
    },

    ADD_FOLDER_LIST(folders?: FolderChange[]) {
      state.folderList = handleFolderList(state.folderList, folders)
    },

    UPDATE_SYNC_MESSAGE(status: SyncStatus) {
      state.syncStatus = { ...status }
      // `isSyncing` turns false at once, while the final counts and `errStatus` stay readable for
      // three seconds.
      if (status.process >= SYNC_ENDED) setTimeout(() => (state.syncStatus = noSync()), SYNC_END_SHOWN_MS)
    },
  }
}
