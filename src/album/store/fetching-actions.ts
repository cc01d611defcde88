/** The actions of the store `album` that ask the cloud or the database. When one fails, the state stays as it was. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { sleep } from '@/base/common/sleep'
import { deepCopy } from '@/base/deep-copy'
import { $message } from '@/ui-kit/feedback/message'
import { albumApi } from '../album-api'
import type { MediaChanges, TaskProgress } from '../cloud-replies'
import type { CountRequest, FileCounts } from '../common/requests'
import { NavType, type BucketId } from '../common/rows'
import type { AlbumState } from './album-state'
import { PAGE_SIZE } from './constants'
import { folderOf } from './loaded-lists'
import { handleChangeFile } from './media-changes'
import { handleFolderList, menuOf } from './menu'

const CHANGES_AT_ONCE = 999
const TASK_POLL_MS = 300

/** How the server names the fixed lists. */
const PATHS: Partial<Record<NavType, string[]>> = {
  [NavType.CAMERA]: ['相机'],
  [NavType.VIDEO]: ['视频'],
  [NavType.IMPORT]: ['导入'],
  [NavType.DELETED]: ['最近删除'],
}

const logFailure = (what: string) => (error: unknown) =>
  commonLog(`[Album][store] ${what}: ${errorText(error)}`, 'error')

/** A failed database call and an expired login both answer nothing; that must not pass for an empty album. */
async function answered<T>(reply: Promise<T | undefined>): Promise<T> {
  const answer = await reply
  if (answer === undefined) throw new Error('The album gave no answer')
  return answer
}

export function fetchingActions(state: AlbumState) {
  function SET_COUNT_MAP({ folderId, value }: { folderId: BucketId; value?: Partial<FileCounts> }) {
    state.countMap[folderId] = { IMG: value?.IMG || 0, VIDEO: value?.VIDEO || 0 }
  }

  async function SET_FOLDER_FILE_COUNT({ navType, folderId: given }: CountRequest) {
    const folderId = given || navType
    SET_COUNT_MAP({ folderId, value: await answered(albumApi.getFolderFileCount({ navType, folderId })) })
  }

  const countInBackground = (list: CountRequest) => void SET_FOLDER_FILE_COUNT(list).catch(logFailure('count'))

  function CHECK_CAMERA_VIDEO_FOLDER() {
    countInBackground({ navType: NavType.CAMERA })
    countInBackground({ navType: NavType.VIDEO })
  }

  /** The web build fetches the changes; the desktop build is given them. */
  async function CHANGE_FILES_DATA(given?: MediaChanges): Promise<MediaChanges | undefined> {
    const since = { length: CHANGES_AT_ONCE, version: state.maxVersion.metaVersion }
    const changes = isWeb ? await albumApi.apiGetFilesChanges(since) : given
    if (changes?.preVersion) state.maxVersion.metaVersion = changes.preVersion
    if (changes?.metaList?.length) {
      const selected = state.selectAlbumMenu
      handleChangeFile(state.allAlbumMap, changes.metaList, folderOf(selected))
      countInBackground({ navType: selected.navType, folderId: folderOf(selected) })
      if (isWeb) CHECK_CAMERA_VIDEO_FOLDER()
    }
    return isWeb ? changes : undefined
  }

  return {
    SET_COUNT_MAP,
    SET_FOLDER_FILE_COUNT,
    CHECK_CAMERA_VIDEO_FOLDER,
    CHANGE_FILES_DATA,

    /** Without an answer the menu has its fixed entries alone. */
    async SET_FOLDER_DATA() {
      const reply = await albumApi.getFolderList({ navigation: true }).catch(logFailure('folders'))
      const menu = menuOf(reply?.folderList ?? [])
      state.folderList = deepCopy(menu)
      return menu
    },

    async CHANGE_FOLDERS_DATA() {
      const since = { length: CHANGES_AT_ONCE, version: state.maxVersion.folderVersion }
      const reply = await answered(albumApi.apiGetAlbumFolderChanges(since))
      if (reply.preVersion) state.maxVersion.folderVersion = reply.preVersion
      state.folderList = handleFolderList(state.folderList, reply.folderList)
      return reply
    },

    async SET_ALBUM_MAX_VERSION(request?: object) {
      const reply = await answered(albumApi.apiGetAlbumMaxVersion(request))
      state.maxVersion = deepCopy(reply)
      return reply
    },

    async SET_SYSTEM_CONFIG_DATA() {
      const reply = await answered(albumApi.apiGetCfg())
      state.systemConfig = deepCopy(reply)
      return reply
    },

    /** Fetches as much of the selected list as is loaded, in one page. */
    async REFRESH_NOW_FOLDER() {
      const { navType, clientPathMode } = state.selectAlbumMenu
      const key = folderOf(state.selectAlbumMenu) || navType
      const pageSize = Math.max(PAGE_SIZE, state.allAlbumMap[key]?.list.length ?? 0)
      const which = navType === NavType.FOLDER ? { folderId: key } : { paths: PATHS[navType] }
      const query = {
        navType,
        ...which,
        pageNum: 1,
        pageSize,
        isSync: false,
        mediaType: state.allPageMediaType,
        clientPathMode,
      }
      const { fileList, preMetaId, hasMore } = await answered(albumApi.getAlbumList(query))
      state.allAlbumMap[key] = { list: fileList, preMetaId, hasMore }
    },

    /** Follows a copy or move that the cloud runs to its end. Returns undefined when the space has run out. */
    async TASK_PROGRESS(taskId: string | number): Promise<TaskProgress | undefined> {
      for (;;) {
        const progress = await albumApi.progress({ taskId })
        if (!progress?.enoughSpace) $message.error('云空间已满，复制失败！')
        if (!progress?.enoughSpace || progress.error || progress.finish) {
          await CHANGE_FILES_DATA().catch(logFailure('changes'))
          return progress?.enoughSpace ? progress : undefined
        }
        await sleep(progress.suggestWaitMill || TASK_POLL_MS)
      }
    },
  }
}
