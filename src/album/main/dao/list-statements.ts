/**
 * The SQL of the album's lists and counts. A list has two halves: the items outside burst groups, and one row for each
 * group. Conditions are constants; the one value that a list may take from its request is bound as `?1`.
 */
import { CAMERA_ALIAS, ClientSource, ItemStatus, MediaType, NavType, PathMode, VIDEO_ALIAS } from '../../common/rows'

export interface AlbumList {
  singles: string
  /** Which members stand for their group. Without it, `singles` is the whole list. */
  members?: string
  groupBy?: string
  /** Columns, each descending; `_id` settles ties. */
  order?: string[]
}

const both = (...conditions: string[]) => conditions.join(' AND ')

export const LIVE = `user_status = ${ItemStatus.LIVE}`
const RECYCLED = `user_status IN (${ItemStatus.RECYCLED}, ${ItemStatus.RECYCLED_WITH_FOLDER})`
const IMAGE = `mediaType = ${MediaType.IMAGE}`
const VIDEO = `mediaType = ${MediaType.VIDEO}`
const IMAGE_OR_VIDEO = `(${IMAGE} OR ${VIDEO})`
const SINGLE = `IFNULL(groupId, 0) IN (0, '0', '')`
const ON_CAMERA = both(LIVE, `IFNULL(folderId, '') = ''`, `clientPathMode = ${PathMode.CAMERA}`)
const IN_CAMERA_ALBUMS = both(ON_CAMERA, `clientPathAlias IN ('${CAMERA_ALIAS}', '${VIDEO_ALIAS}')`)
const IN_PHOTO_ALBUM = both(ON_CAMERA, `clientPathAlias = '${CAMERA_ALIAS}'`)
const IMPORTED = both(LIVE, `clientSource IN (${ClientSource.WEB}, ${ClientSource.DESKTOP})`)
const IN_FOLDER = both(LIVE, `clientPathMode = ${PathMode.FOLDER}`, '(folderId = ?1 OR clientBucketId = ?1)')
const AMONG_IDS = both(LIVE, '_id IN (SELECT value FROM json_each(?1))')

const GROUP = 'groupId, clientPathMode, clientPathAlias'
const CAPTURE_ORDER = ['clientCreateTime', 'createTime']

/** Everything that meets the condition; of a burst group only its pictures. */
const itemsWhere = (condition: string) => ({ singles: both(condition, SINGLE), members: both(condition, IMAGE) })
const singlesWhere = (...conditions: string[]) => ({ singles: both(...conditions, SINGLE) })

export const LISTS = {
  all: itemsWhere(LIVE),
  amongIds: itemsWhere(AMONG_IDS),
  images: itemsWhere(both(LIVE, IMAGE)),
  videos: { singles: both(LIVE, VIDEO, 'groupType = 0') },
  camera: itemsWhere(both(IN_CAMERA_ALBUMS, IMAGE_OR_VIDEO)),
  folder: itemsWhere(IN_FOLDER),
  imported: { ...itemsWhere(IMPORTED), order: ['createTime'] },
  recycled: {
    ...singlesWhere(RECYCLED),
    members: RECYCLED,
    groupBy: 'groupId, clientPathMode',
    order: ['modifiedTime'],
  },
} satisfies Record<string, AlbumList>

const countsWhere = (condition: string) => ({
  IMG: itemsWhere(both(condition, IMAGE)),
  VIDEO: singlesWhere(condition, VIDEO),
})

const COUNTS: Partial<Record<NavType, Record<'IMG' | 'VIDEO', AlbumList>>> = {
  [NavType.CAMERA]: {
    // The videos of the photo album count here too.
    IMG: { ...singlesWhere(IN_PHOTO_ALBUM, IMAGE_OR_VIDEO), members: both(IN_PHOTO_ALBUM, IMAGE, 'indexInGroup <= 1') },
    VIDEO: singlesWhere(IN_CAMERA_ALBUMS, VIDEO),
  },
  [NavType.VIDEO]: { IMG: { singles: `metaId = '0'` }, VIDEO: LISTS.videos },
  [NavType.FOLDER]: countsWhere(IN_FOLDER),
  [NavType.IMPORT]: countsWhere(IMPORTED),
  [NavType.DELETED]: countsWhere(RECYCLED),
}

function rowsOf({ singles, members, groupBy = GROUP }: AlbumList, columns: string): string {
  const singleRows = `SELECT ${columns} FROM AlbumFront WHERE ${singles}`
  if (!members) return singleRows
  return `${singleRows} UNION ALL SELECT ${columns} FROM (
    SELECT ${columns}, ROW_NUMBER() OVER (PARTITION BY ${groupBy} ORDER BY indexInGroup, _id) AS place
    FROM AlbumFront WHERE ${members} AND NOT ${SINGLE}
  ) WHERE place = 1`
}

/** `?2` is the number of rows and `?3` the offset. Only the sort keys are sorted; whole rows are read for the page alone. */
export function pageStatement(list: AlbumList): string {
  const keys = [...(list.order ?? CAPTURE_ORDER), '_id']
  const order = keys.map((key) => `${key} DESC`).join()
  return `SELECT * FROM AlbumFront WHERE _id IN (
    SELECT _id FROM (${rowsOf(list, keys.join())}) ORDER BY ${order} LIMIT ?2 OFFSET ?3
  ) ORDER BY ${order}`
}

export function countStatement(navType: NavType): string {
  const { IMG, VIDEO: videos } = COUNTS[navType] ?? countsWhere(LIVE)
  const count = (list: AlbumList) => `(SELECT COUNT(*) FROM (${rowsOf(list, '_id')}))`
  return `SELECT ${count(IMG)} AS IMG, ${count(videos)} AS VIDEO`
}
