/** Folds changed items into the loaded lists, so that no list has to be fetched again. */
import type { MediaChange } from '../cloud-replies'
import {
  CAMERA_ALIAS,
  ClientSource,
  isInGroup,
  ItemStatus,
  MediaType,
  NavType,
  PathMode,
  VIDEO_ALIAS,
} from '../common/rows'
import {
  deleteFileByMetaId,
  folderOf,
  hasFileByMetaIdOfAllFiles,
  hasSameGroup,
  moveFileInFolder,
  type AlbumMap,
  type ListKey,
} from './loaded-lists'

const { ALL, CAMERA, VIDEO, IMPORT, DELETED } = NavType

/** The cloud's second `status` of an item that is gone. */
const PURGED = 6
/** The `state` of an item that has left the imported ones. */
const NO_LONGER_IMPORTED = 2

/**
 * Either field is enough: an item with `user_status` 3 and no `status` counts as recycled.
 */
const hasStatus = ({ status, user_status }: MediaChange, ...wanted: number[]) =>
  wanted.some((one) => one === status || one === user_status)

export function handleChangeFile(lists: AlbumMap, changes: MediaChange[], selected: ListKey) {
  // Looked up for the whole batch before anything is folded in, because folding moves rows and
  // would hide the album an item came from.
  const foundRows = hasFileByMetaIdOfAllFiles(lists, changes)
  changes.forEach((change, at) => foldIn(lists, change, foundRows[at] || undefined, selected))
}

/** `found` is the item's row in one of the user's albums, from before the changes. */
function foldIn(lists: AlbumMap, change: MediaChange, found: MediaChange | undefined, selected: ListKey) {
  // A key that is undefined or whose list isn't loaded is skipped, so callers pass `formerFolder`
  // and fixed keys without checking them.
  const remove = (...keys: ListKey[]) =>
    keys.forEach((folderId) => deleteFileByMetaId(lists, { folderId, data: change.metaId }))
  const insert = (...keys: ListKey[]) =>
    keys.forEach((folderId) => moveFileInFolder(lists, { folderId, data: [change] }))
  const formerFolder = found && folderOf(found)

  if (hasStatus(change, ItemStatus.GONE) || change.status === PURGED) {
    return remove(DELETED, ALL, CAMERA, VIDEO, IMPORT, formerFolder)
  }
  if (hasStatus(change, ItemStatus.RECYCLED, ItemStatus.RECYCLED_WITH_FOLDER)) {
    // A change made in the recycle bin is a restore.
    if (change.sourceNavType === DELETED) {
      remove(DELETED)
      // Restored items enter each list under its usual rules: one that is older than the loaded
      // part waits for its page.
      return insert(...listsOfRestored(change))
    }
    remove(ALL, CAMERA, VIDEO, IMPORT, formerFolder)
    insert(DELETED)
  }

  const isLive = hasStatus(change, ItemStatus.LIVE)
  const isFromCamera = change.sourceNavType === CAMERA
  if (isLive && change.folderId && (isFromCamera || change.clientSource === ClientSource.PHONE)) remove(CAMERA)
  if (change.state === NO_LONGER_IMPORTED) remove(IMPORT)

  const showsGroup = (key: ListKey) => hasSameGroup(lists[String(key)]?.list, change)
  // One row stands for a whole burst. If the selected list or the item's own album already shows
  // another row of the group, this one isn't added; the removals above have been made by then.
  if (!isLive || (isInGroup(change.groupId) && [selected, folderOf(change)].some(showsGroup))) return
  if (found) {
    // Removal has to come first: for an item that stays in its album both keys are the same, and
    // the other order would delete the row just inserted. The list of all items isn't touched, so
    // an item moved from `trip` to `home` stays listed there.
    remove(formerFolder)
    insert(folderOf(change))
  } else {
    // An item found in no loaded album may have come out of the recycle bin, so it is taken from
    // there unless it came from the camera list.
    remove(isFromCamera ? CAMERA : DELETED)
    insert(...listsOfNew(change))
  }
}

/**
 * Differs from `listsOfNew`: a restored item may carry the camera's or the videos' alias to return
 * to the camera list, and its import list follows from `clientPathMode`, not from `clientSource`.
 */
function listsOfRestored({ folderId, navType, mediaType, groupId, clientPathMode, clientPathAlias }: MediaChange) {
  const keys: ListKey[] = [folderId || navType, ALL]
  if (mediaType === MediaType.VIDEO && !isInGroup(groupId)) keys.push(VIDEO)
  if (clientPathMode === PathMode.FOLDER) keys.push(IMPORT)
  if (clientPathMode === PathMode.CAMERA && (clientPathAlias === CAMERA_ALIAS || clientPathAlias === VIDEO_ALIAS))
    keys.push(CAMERA)
  return keys
}

/**
 * A video with `folderId` home, `groupType` 0 and a web or desktop source goes to home, all items,
 * videos and imports.
 */
function listsOfNew(change: MediaChange) {
  const { mediaType, groupType, clientPathMode, clientPathAlias, clientSource } = change
  const keys: ListKey[] = [folderOf(change), ALL]
  if (clientPathMode === PathMode.CAMERA && clientPathAlias === CAMERA_ALIAS) keys.push(CAMERA)
  if (mediaType === MediaType.VIDEO && groupType === 0) keys.push(VIDEO)
  if (clientSource === ClientSource.WEB || clientSource === ClientSource.DESKTOP) keys.push(IMPORT)
  return keys
}
