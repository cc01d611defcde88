/**
 * Web build: recognises in the cloud what this page has added. The reply to an addition can be lost after the cloud has
 * stored it, and the cloud may store a repeated one as a second record.
 */
import { cachedLists } from '../cache/cached-lists'
import { dropFrom } from '../cache/list-steps'
import type { CloudRecord } from '../common/base-calendars'
import { hasCloudId, Pending, type EventRecord, type RecordId, type StoredRecord } from '../common/records'
import { cloudCopy } from './cloud-copy'
import { fromCloud, isKind } from './cloud-records'
import type { Deletion } from './cloud-service'

export const allCached = (): StoredRecord[] => [...cachedLists.calendars, ...cachedLists.events]

/** Sent at least once, and the cloud has never confirmed it. */
export const isUnconfirmed = ({ guid, localId }: StoredRecord) => Boolean(localId) && !hasCloudId(guid)

/** The `localId` of every addition of which another copy may turn up. */
const sentAgain = new Set<string | undefined>()

/** After a pull: what the cloud still lacks may be sent again, unless the user has deleted it meanwhile. */
export function giveUpReplies() {
  for (const { localId } of allCached().filter(isUnconfirmed)) sentAgain.add(localId)
  const isGone = (record: StoredRecord) => isUnconfirmed(record) && record.synced === Pending.DELETE
  dropFrom(cachedLists.calendars, isGone)
  dropFrom(cachedLists.events, isGone)
}

/** Finds this page's additions among the cloud's records. Returns whether any is there once too often. */
export function recogniseAdditions(deleted: Deletion[] = []): boolean {
  const unconfirmed = new Map(
    allCached()
      .filter(isUnconfirmed)
      .map((record) => [record.localId, record]),
  )
  const cachedIds = new Set(allCached().map(({ guid }) => String(guid)))
  const copies: CloudRecord[] = []
  for (const found of cloudCopy.allList) {
    const record = unconfirmed.get(found.localId)
    if (record) {
      confirmAddition(record, found.guid, !record.revision)
      unconfirmed.delete(found.localId)
    } else if (sentAgain.has(found.localId) && !cachedIds.has(String(found.guid))) copies.push(found)
  }
  for (const { localId, guid } of deleted) {
    const record = unconfirmed.get(localId)
    if (record && guid) confirmAddition(record, guid, true)
  }
  copies.forEach(deleteFromCloud)
  return copies.length > 0
}

/** A change made since the addition was sent still has to follow. */
export function confirmAddition(record: StoredRecord, guid: RecordId, isUnchanged: boolean) {
  if (record.synced !== Pending.DELETE) record.synced = isUnchanged ? Pending.NONE : Pending.UPDATE
  const link = isKind('calendar')(record) ? 'calendarId' : 'originalSyncId'
  for (const event of cachedLists.events) if (event[link] === record.id) event[link] = guid
  record.guid = record.id = record._id = guid
}

/** With the next push. */
function deleteFromCloud(copy: CloudRecord) {
  const list: StoredRecord[] = isKind('calendar')(copy) ? cachedLists.calendars : cachedLists.events
  list.push({ ...fromCloud<EventRecord>(copy), synced: Pending.DELETE })
}
