/** Web build: sends the changes that the cache has marked, and brings the changes made elsewhere into the cache. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { useCommonStore } from '@/state/common-store'
import { registerChanges } from '@/state/unsent-changes'
import { showToast } from '@/ui-kit/feedback/message'
import { cachedLists } from '../cache/cached-lists'
import { dropFrom } from '../cache/list-steps'
import { announceChange } from '../calendar-store'
import type { CloudRecord } from '../common/base-calendars'
import { Account } from '../common/built-in-calendars'
import { isLocalId } from '../common/ids'
import { hasCloudId, isSameId, Pending } from '../common/records'
import type { CalendarRecord, EventRecord, RecordKind, StoredRecord } from '../common/records'
import { cloudCalendars, cloudCopy, confirmed, pullAll, pullData, takeUp } from './cloud-copy'
import { factsForEvents, fromCloud, getSyncItem, isKind, linkEvent } from './cloud-records'
import { allOf, changesOf, traceTaskPushData, type Changes, type Deletion } from './cloud-service'
import { isOvertaken, markOvertaken, push } from './late-updates'
import { allCached, confirmAddition, giveUpReplies, isUnconfirmed, recogniseAdditions } from './sent-additions'

const PUSH_PAUSE_MS = 500
const RETRY_MS = 5000
/** By then the cloud has stored a request whose reply was lost, or never will. */
const LATE_COPY_MS = 60_000

const OPERATIONS = { [Pending.ADD]: 'add', [Pending.UPDATE]: 'update', [Pending.DELETE]: 'delete' } as const

const log = (error: unknown) => commonLog(`[calendar][syncDb][push]${errorText(error)}`, 'error')
const unsent = () => allCached().filter(({ synced }) => synced)

if (isWeb) registerChanges({ hasUnsent: () => unsent().length > 0, upload: () => pushDataToCloud() })

/** The marked records as items for the cloud, calendars first. @public */
export function getParams(): Changes {
  const { calendars, events } = cachedLists
  const changes = changesOf()
  const send = (record: CalendarRecord | EventRecord, isEvent: boolean) => {
    const operation = OPERATIONS[record.synced as keyof typeof OPERATIONS]
    record.cloudVersion = cloudCopy.cloudMaxVersion
    const item = getSyncItem(record, isEvent, operation)
    // From now on it counts what the cloud may lack.
    if (!record.localId) record.revision = 0
    // An addition keeps its first id, by which the cloud's copy is recognised, and a dialog's.
    if (record.synced === Pending.ADD) item.localId = record.localId ||= String(record.id)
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
    if (isLocalId(event.originalSyncId ?? undefined)) {
      // The cloud must know the series first.
      if (events.some(({ id }) => id === event.originalSyncId)) continue
      event.originalSyncId = undefined
    }
    const calendar = calendars.find(({ id }) => isSameId(id, event.calendarId))
    send(Object.assign(event, calendar && factsForEvents(calendar)), true)
  }
  return changes
}

let lastExchange: Promise<unknown> = Promise.resolve()

/**
 * Pushes and pulls run one at a time. Two pushes would add records twice, and a pull that crosses a push would bring
 * back the state from before it. Calls that come while the exchange still waits for its turn share that run.
 */
function inTurn(exchange: () => Promise<unknown>): () => Promise<unknown> {
  let waiting: Promise<unknown> | undefined
  return () => {
    if (waiting) return waiting
    waiting = lastExchange.then(() => {
      waiting = undefined
      return exchange()
    })
    lastExchange = waiting.catch(() => {})
    return waiting
  }
}

/** After a failure the records keep their marks, and go again a little later, or with the next push. */
export const pushDataToCloud = inTurn(() => pushMarked().then(() => (reportedChanges = ''), pushFailed))

/** Pulls from the cloud into the cache. */
export const pullDataToCloud = inTurn(async () => cachedLists.isLoaded && pullChanges())

/** The changes whose failure the user knows of. */
let reportedChanges = ''
let retry: ReturnType<typeof setTimeout> | undefined

function pushFailed(error: unknown) {
  log(error)
  const changes = unsent()
    .map(({ id, revision }) => `${id}@${revision}`)
    .join()
  // The screen has shown them as done.
  if (changes !== reportedChanges) showToast('服务器异常，同步失败')
  reportedChanges = changes
  clearTimeout(retry)
  retry = setTimeout(() => useCommonStore().userInfo.token && void pushDataToCloud(), RETRY_MS)
}

async function pushMarked() {
  if (unsent().some(isUnconfirmed)) await lookForAdditions()
  const sent = getParams()
  if (!allOf(sent).length) return
  const sentRevisions = new Map(allCached().map(({ id, revision }) => [id, revision]))
  const reply = await push(sent)
  if (!reply?.dataList) throw new Error('The cloud has not taken the changes')
  cloudCopy.cloudMaxVersion = reply.cloudMaxVersion || cloudCopy.cloudMaxVersion
  const answered = changesOf(reply.dataList)
  const stored = confirmed(sent, reply)
  takeUp(stored)

  const isUnchanged = ({ id, revision }: StoredRecord) => revision === sentRevisions.get(id)
  const newIds = new Map(stored.addList.map(({ localId, guid }) => [localId, guid]))
  for (const record of allCached().filter(isUnconfirmed)) {
    const guid = newIds.get(record.localId!)
    if (guid) confirmAddition(record, guid, isUnchanged(record))
    if (guid && record.synced) void pushDataToCloud()
  }
  const updated = guidsOf(answered.updateList)
  for (const record of allCached()) {
    if (updated.has(String(record.guid)) && isUnchanged(record)) record.synced = Pending.NONE
  }
  dropCached(answered.deleteList)
  if (answered.addList.length) announceChange()
  traceTaskPushData(allOf(answered).length)
  // The changed occurrences of new series have waited for their cloud ids.
  if (newIds.size && unsent().some(({ localId }) => !localId)) await pushMarked()
}

let lateLook: ReturnType<typeof setTimeout> | undefined

/** Before an addition goes again: the cloud may have it, although the reply was lost. */
async function lookForAdditions() {
  await pullChanges()
  giveUpReplies()
  clearTimeout(lateLook)
  lateLook = setTimeout(() => pullDataToCloud().catch(log), LATE_COPY_MS)
}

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

async function pullChanges() {
  const changes = await newChanges()
  const known = new Set(unsent())
  // The reply to a deletion may have been lost.
  markOvertaken(changes.deleteList.map(({ guid }) => ({ guid })))
  const isRenamed = takeUp(changes)
  recogniseAdditions(changes.deleteList)
  // Calendars first: the events are linked to them.
  cachePulled(cachedLists.calendars, 'calendar', [...changes.addList, ...changes.updateList])
  // An event that was added here during the renaming has the old name in the cloud.
  cachePulled(cachedLists.events, 'event', isRenamed ? cloudCopy.allList : [...changes.addList, ...changes.updateList])
  dropCached(changes.deleteList)
  announceChange()
  if (unsent().some((record) => !known.has(record))) void pushDataToCloud()
}

/** Without a mark only the whole of the cloud's records tells what has changed. */
async function newChanges(): Promise<Changes> {
  if (!cloudCopy.pulledVersion) return pullAll()
  const { data } = await pullData()
  if (!data) throw new Error('The cloud has not said what has changed')
  return changesOf(data.dataList)
}

/** A change made here that isn't uploaded yet stays, and replaces the cloud's with the next push. */
function cachePulled(list: StoredRecord[], kind: RecordKind, present: CloudRecord[]) {
  const places = new Map(list.map(({ guid }, at) => [String(guid), at]))
  for (const pulled of present.filter(isKind(kind))) {
    const record = fromCloud<EventRecord>(pulled)
    if (kind === 'event') record.calendarId = findCalendar(record)?.id
    const at = places.get(String(pulled.guid)) ?? list.length
    // What the user has done since goes up again: a change, or the deletion.
    const cached = list[at]
    if (isOvertaken(pulled) && cached) cached.synced ||= Pending.UPDATE
    else if (isOvertaken(pulled)) record.synced = Pending.DELETE
    if (!cached?.synced) list[at] = record
    places.set(String(pulled.guid), at)
  }
}

function findCalendar(event: EventRecord): CalendarRecord | undefined {
  const calendars = cachedLists.calendars.filter(({ synced }) => synced !== Pending.DELETE)
  // Until its new name is uploaded, the events in the cloud have the calendar's old one.
  const inCloud = linkEvent(event, calendars) ?? linkEvent(event, cloudCalendars())
  const found = calendars.find(({ id }) => isSameId(id, inCloud?.id))
  // One that was deleted meanwhile is made anew at the next start.
  return found ?? calendars.find(({ accountName }) => accountName === Account.LOCAL)
}
