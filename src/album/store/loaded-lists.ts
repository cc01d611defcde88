/** The media lists that have been loaded so far, and how rows enter and leave them. A list that isn't loaded stays so. */
import type { MediaChange } from '../cloud-replies'
import { NavType, type BucketId } from '../common/rows'

export interface LoadedList {
  /** Newest first. */
  list: MediaChange[]
  isLoaded?: boolean
  hasMore?: boolean
  preMetaId?: string
  countMap?: Record<string, number>
}

/** A fixed list's navigation type, or an album's folder id, or its bucket id while it has no folder id. */
export type ListKey = BucketId | undefined
export type AlbumMap = Record<string, LoadedList>

type SortKey = 'clientCreateTime' | 'createTime' | 'modifiedTime' | '_id'

const CAPTURE_ORDER: SortKey[] = ['clientCreateTime', 'createTime', '_id']
const OTHER_ORDERS: Record<string, SortKey[]> = {
  [NavType.DELETED]: ['modifiedTime'],
  [NavType.IMPORT]: ['createTime', '_id'],
}

const FIXED_KEYS = [NavType.ALL, NavType.CAMERA, NavType.VIDEO, NavType.IMPORT, NavType.DELETED].map(String)

export const folderOf = ({ folderId, clientBucketId }: { folderId?: string; clientBucketId?: BucketId }): ListKey =>
  folderId || clientBucketId

const newestFirst = (keys: SortKey[]) => (a: MediaChange, b: MediaChange) =>
  keys.reduce((order, key) => order || Number(b[key] ?? 0) - Number(a[key] ?? 0), 0)

export function appendPage(lists: AlbumMap, key: ListKey, { list, isLoaded, hasMore }: LoadedList) {
  const loaded = lists[String(key)] ?? { list: [], countMap: {} }
  const rows = [...loaded.list, ...list]
  if (String(key) !== String(NavType.DELETED)) rows.sort(newestFirst(['clientCreateTime']))
  lists[String(key)] = { ...loaded, isLoaded, hasMore, list: rows }
}

/** Takes out the first row of a `metaId`, or every row that is among the given ones. */
export function deleteFileByMetaId(
  lists: AlbumMap,
  { folderId, data }: { folderId: ListKey; data: string | MediaChange[] },
) {
  const loaded = lists[String(folderId)]
  if (!loaded) return
  if (Array.isArray(data)) {
    const gone = new Set(data.map(({ metaId }) => metaId))
    loaded.list = loaded.list.filter(({ metaId }) => !gone.has(metaId))
  } else {
    const at = loaded.list.findIndex(({ metaId }) => metaId === data)
    if (at >= 0) loaded.list.splice(at, 1)
  }
}

/** A row older than the list's last one belongs to a page that isn't loaded yet. A row that is listed already is replaced. */
export function moveFileInFolder(lists: AlbumMap, { folderId, data }: { folderId: ListKey; data: MediaChange[] }) {
  const loaded = lists[String(folderId)]
  if (!loaded) return
  const order = OTHER_ORDERS[String(folderId)] ?? CAPTURE_ORDER
  const oldest = loaded.list.at(-1)
  const isComplete = loaded.isLoaded && !loaded.hasMore
  const rows = [...loaded.list]
  for (const row of data) {
    const at = rows.findIndex(({ metaId }) => metaId === row.metaId)
    if (at >= 0) rows[at] = row
    else if (!oldest || isComplete || newestFirst(order.slice(0, 1))(row, oldest) < 0) rows.push(row)
  }
  loaded.list = rows.sort(newestFirst(order))
}

/** Whether another row of the list shows the row's burst group. */
export function hasSameGroup(list: MediaChange[] | undefined, { groupId, metaId }: MediaChange): boolean {
  return !!list?.some((row) => String(row.groupId) === String(groupId) && row.metaId !== metaId)
}

/** For each change, its row in the loaded lists of the user's albums, or false. */
export function hasFileByMetaIdOfAllFiles(lists: AlbumMap, changes: MediaChange[]): (MediaChange | false)[] {
  const rows = Object.entries(lists).flatMap(([key, { list }]) => (FIXED_KEYS.includes(key) ? [] : list))
  const byMetaId = new Map(rows.map((row) => [row.metaId, row]))
  return changes.map(({ metaId }) => byMetaId.get(metaId) ?? false)
}
