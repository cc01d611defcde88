/** Web build: sends the changes that the cache has marked, and brings the changes made elsewhere into the cache. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { cachedLists } from '../cache/cached-lists'
import { dropFrom } from '../cache/list-steps'
import { announceChange } from '../calendar-store'
import type { CloudRecord } from '../common/base-calendars'
import { hasCloudId, isSameId, Pending } from '../common/records'
import type { CalendarRecord, EventRecord, RecordId, StoredRecord } from '../common/records'
import { cloudCopy, confirmed, pullData, takeUp } from './cloud-copy'
import { factsForEvents, fromCloud, getSyncItem, isKind, linkEvent } from './cloud-records'
import { allOf, changesOf, cloudService, traceTaskPushData, type Changes, type Deletion } from './cloud-service'

const PUSH_PAUSE_MS = 500

const OPERATIONS = { [Pending.ADD]: 'add', [Pending.UPDATE]: 'update', [Pending.DELETE]: 'delete' } as const

const allCached = (): StoredRecord[] => [...cachedLists.calendars, ...cachedLists.events]

/** The marked records as items for the cloud, calendars first. */
export function getParams(): Changes {
  const { calendars, events } = cachedLists
  const changes = changesOf()
  const send = (record: CalendarRecord | EventRecord, isEvent: boolean) => {
    const operation = OPERATIONS[record.synced as keyof typeof OPERATIONS]
    record.cloudVersion = cloudCopy.cloudMaxVersion
    const item = getSyncItem(record, isEvent, operation)
    record.localId = item.localId
    changes[`${operation}List`].push(item)
  }
  for (const calendar of calendars.filter(({ synced }) => synced)) {
    send(calendar, false)
    if (calendar.synced !== Pending.UPDATE) continue
    // Its events carry its name and colour.
    for (const event of events) {
      if (isSameId(event.calendarId, calendar.id) && hasCloudId(event.guid)) event.synced ||= Pending.UPDATE
    }
  }
  for (const event of events.filter(({ synced }) => synced)) {
    const calendar = calendars.find(({ id }) => isSameId(id, event.calendarId))
    send(Object.assign(event, calendar && factsForEvents(calendar)), true)
  }
  return changes
}

let pushing: Promise<void> | undefined
let isPushDue = false

/** One push runs at a time, or added records would go up twice. A call meanwhile starts another one afterwards. */
export function pushDataToCloud(): Promise<void> {
  isPushDue = true
  pushing ??= pushWhileDue().finally(() => (pushing = undefined))
  return pushing
}

async function pushWhileDue() {
  while (isPushDue) {
    isPushDue = false
    // The records keep their marks and go with the next push.
    await pushMarked().catch((error) => commonLog(`[calendar][syncDb][push]${errorText(error)}`, 'error'))
  }
}

async function pushMarked() {
  const sent = getParams()
  if (!allOf(sent).length) return
  const sentRevisions = new Map(allCached().map(({ localId, revision }) => [localId, revision]))
  const reply = await cloudService.push(cloudCopy.cloudMaxVersion, sent)
  if (!reply?.dataList) return
  cloudCopy.cloudMaxVersion = reply.cloudMaxVersion || cloudCopy.cloudMaxVersion
  const answered = changesOf(reply.dataList)
  const stored = confirmed(sent, reply)
  takeUp(stored)

  const isUnchanged = ({ localId, revision }: StoredRecord) => revision === sentRevisions.get(localId)
  const byLocalId = new Map(allCached().map((record) => [record.localId, record]))
  for (const added of stored.addList) {
    const record = byLocalId.get(added.localId) ?? deletedMeanwhile(added)
    if (record.synced !== Pending.DELETE) record.synced = isUnchanged(record) ? Pending.NONE : Pending.UPDATE
    if (record.synced) isPushDue = true
    giveCloudId(record, added.guid)
  }
  const updated = guidsOf(answered.updateList)
  for (const record of allCached()) {
    if (updated.has(String(record.guid)) && isUnchanged(record)) record.synced = Pending.NONE
  }
  dropCached(answered.deleteList)
  if (answered.addList.length) announceChange()
  traceTaskPushData(allOf(answered).length)
}

/** The cache dropped the record while it was on its way, so the cloud must be told. */
function deletedMeanwhile(added: CloudRecord): StoredRecord {
  const record = { ...fromCloud<EventRecord>(added), synced: Pending.DELETE }
  listOf(added).push(record)
  return record
}

function giveCloudId(record: StoredRecord, guid: RecordId) {
  if (isKind('calendar')(record)) {
    for (const event of cachedLists.events) if (event.calendarId === record.id) event.calendarId = guid
  }
  record.guid = record.id = record._id = guid
}

const listOf = (record: CloudRecord): StoredRecord[] =>
  isKind('calendar')(record) ? cachedLists.calendars : cachedLists.events
const guidsOf = (records: Deletion[]) => new Set(records.map(({ guid }) => String(guid)))

function dropCached(deleted: Deletion[]) {
  const guids = guidsOf(deleted.filter(({ guid }) => guid))
  const isDeleted = ({ guid }: StoredRecord) => guids.has(String(guid))
  dropFrom(cachedLists.calendars, isDeleted)
  dropFrom(cachedLists.events, isDeleted)
}

let pause: ReturnType<typeof setTimeout> | undefined

/** Pushes at once; calls that follow closely are folded into one more push after the last of them. */
export function debouncePushDataToCloud() {
  const isFollower = pause !== undefined
  if (!isFollower) void pushDataToCloud()
  clearTimeout(pause)
  pause = setTimeout(() => {
    pause = undefined
    if (isFollower) void pushDataToCloud()
  }, PUSH_PAUSE_MS)
}

/** Pulls from the cloud into the cache. */
export async function pullDataToCloud() {
  if (!cloudCopy.cloudMaxVersion) return
  const { data } = await pullData()
  if (!data?.dataList) return
  // A push under way may have added what this reply brings: its records must have their cloud ids first.
  await pushing
  const changes = changesOf(data.dataList)
  takeUp(changes)
  const pulled = [...changes.addList, ...changes.updateList]
  for (const each of [...pulled.filter(isKind('calendar')), ...pulled.filter(isKind('event'))]) {
    const record = fromCloud<EventRecord>(each)
    if (isKind('event')(each)) linkEvent(record, cachedLists.calendars)
    const list = listOf(each)
    const at = list.findIndex(({ guid }) => isSameId(guid, each.guid))
    if (at < 0) list.push(record)
    else if (changes.updateList.includes(each)) list[at] = record
  }
  dropCached(changes.deleteList)
  announceChange()
}
