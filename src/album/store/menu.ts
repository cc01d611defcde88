/** The album's navigation menu: five fixed entries, and the user's albums after the first of them. */
import type { FolderChange } from '../cloud-replies'
import type { FileCounts } from '../common/requests'
import { NavType, type BucketId, type FolderRow } from '../common/rows'
import { hashCode } from '../utils/buckets'

export interface MenuEntry extends Partial<FolderRow> {
  clientBucketId: BucketId
  navType: NavType
  path: string
  icon?: string
  /** The user may edit or remove the entry. */
  changeable: boolean
  hasNew?: boolean
  syncFolderName?: string
}

const IMPORT_PATH = '/storage/emulated/0/Pictures/BrolanImported'
const REMOVED = 1
/** Albums of this `clientPathMode` aren't shown. */
const HIDDEN_MODE = 2

const USER_FOLDER = { path: '/new', icon: 'icon-new-folder', navType: NavType.FOLDER, changeable: true }

/**
 * `more` is spread last, so an entry can replace any default, as the import entry does with its
 * path and bucket id.
 */
const fixedEntry = (navType: NavType, folderName: string, page: string, more?: Partial<MenuEntry>): MenuEntry => ({
  folderId: String(navType),
  folderName,
  clientBucketDisplayName: folderName,
  clientPath: '',
  clientBucketId: 0,
  clientPathMode: 0,
  navType,
  icon: `icon-${page}`,
  path: `/${page}`,
  changeable: false,
  hasNew: false,
  ...more,
})

export const MENU_LIST: readonly MenuEntry[] = [
  fixedEntry(NavType.ALL, '全部项目', 'all', { syncFolderName: 'all' }),
  fixedEntry(NavType.IMPORT, '导入项目', 'import', { clientPath: IMPORT_PATH, clientBucketId: hashCode(IMPORT_PATH) }),
  fixedEntry(NavType.CAMERA, '相机', 'camera'),
  fixedEntry(NavType.VIDEO, '视频', 'video', { clientPath: '/storage/emulated/0/DCIM/导入' }),
  fixedEntry(NavType.DELETED, '最近删除', 'delete', { syncFolderName: 'recentlyDeleted' }),
]

/**
 * `MENU_LIST` is shared, so it is cloned to keep changes to one menu out of the next. Index 1 puts
 * the albums right behind the entry for all items.
 */
const withFixedEntries = (folders: MenuEntry[]) => structuredClone(MENU_LIST).toSpliced(1, 0, ...folders)

/**
 * `USER_FOLDER` comes after the album's own fields, so its path, icon, `navType` and `changeable`
 * win over whatever the cloud sent.
 */
export const menuOf = (folders: FolderChange[]) =>
  withFixedEntries(folders.map((folder) => ({ ...folder, ...USER_FOLDER, hasNew: false })))

/** The menu with the changed albums folded in, newest first. */
export function handleFolderList(menu: MenuEntry[], changes?: FolderChange[]): MenuEntry[] {
  if (!changes) return menu
  const entries = [...menu]
  for (const change of changes) {
    // Ids are compared as text, since the same album may come with 2 or '2'. A change is merged
    // over the entry it finds, so fields it lacks, such as `createTime`, keep their values.
    const at = entries.findLastIndex(({ clientBucketId }) => String(clientBucketId) === String(change.clientBucketId))
    if (at < 0) entries.push({ ...change, ...USER_FOLDER })
    else entries[at] = { ...entries[at]!, ...change }
  }
  // Drops the fixed entries too; they are put back fresh below. An unknown album that arrives
  // already removed was pushed above and goes out here.
  const folders = entries.filter(({ navType, status }) => navType === NavType.FOLDER && status !== REMOVED)
  // Albums without a `createTime` count as 0 and come last. `filter` made a new array, so sorting
  // it leaves the given menu as it was.
  return withFixedEntries(folders.sort((a, b) => (b.createTime ?? 0) - (a.createTime ?? 0)))
}

export function isShown({ navType, clientPathMode }: MenuEntry, countMap: Record<string, FileCounts>): boolean {
  if (navType !== NavType.CAMERA && navType !== NavType.VIDEO) {
    return !(navType === NavType.FOLDER && clientPathMode === HIDDEN_MODE)
  }
  // Camera and videos stay hidden until they have been counted, and again when both counts are 0;
  // one image and no video is enough to show them.
  const counts = countMap[navType]
  return !!counts && counts.IMG + counts.VIDEO !== 0
}
