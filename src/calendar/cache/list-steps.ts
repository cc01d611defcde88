/**
 * The three ways in which a cached list changes. In the web build each also marks the record as `synced`, which is how
 * the next push finds it. They change the list in place, as the web build's cloud lists are the same arrays.
 */
import { isWeb } from '@/base/common/build'
import { announceChange } from '../calendar-store'
import { localIdFormat } from '../common/ids'
import { cachedLists } from './cached-lists'
import { Pending, type RecordKind, type StoredRecord } from '../common/records'

export const OFFLINE = { success: false, message: '网络异常，请检查网络连接' }

/** The web build has nowhere to keep a change but the cloud. */
export const isOffline = () => isWeb && !navigator.onLine

/** Before the cloud's records have come, the user would add again what only seems to be missing. */
export const canAdd = () => !isWeb || (navigator.onLine && cachedLists.isLoaded)

/** Gives the record an id for the time until it is stored. */
export function add<T extends StoredRecord>(list: T[], record: T, kind: RecordKind) {
  record.id = record._id = localIdFormat(isWeb ? 'web' : 'pc', kind)
  // It may be a copy of another record.
  record.guid = record.localId = record.cloudVersion = undefined
  if (isWeb) record.synced = Pending.ADD
  list.push(record)
  announceChange()
}

export function replace<T extends StoredRecord>(list: T[], record: T) {
  const at = list.findIndex(({ id }) => id === record.id)
  const old = list[at]
  if (old) {
    // The caller's copy may be older than the last upload.
    Object.assign(record, { guid: old.guid, localId: old.localId })
    if (isWeb) {
      record.synced = old.synced === Pending.ADD ? Pending.ADD : Pending.UPDATE
      record.revision = (old.revision ?? 0) + 1
    }
    list[at] = record
  }
  announceChange()
}

/** The web build keeps what the cloud has, or may have, until its deletion is uploaded. */
export function remove<T extends StoredRecord>(list: T[], isGone: (record: T) => boolean) {
  const staysMarked = (record: T) => isWeb && (record.synced !== Pending.ADD || Boolean(record.localId))
  for (const record of list.filter((each) => isGone(each) && staysMarked(each))) {
    Object.assign(record, { synced: Pending.DELETE, revision: (record.revision ?? 0) + 1 })
  }
  dropFrom(list, (record) => isGone(record) && !staysMarked(record))
  announceChange()
}

export function dropFrom<T>(list: T[], isGone: (record: T) => boolean) {
  let kept = 0
  for (const record of list) if (!isGone(record)) list[kept++] = record
  list.length = kept
}
