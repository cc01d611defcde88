/** Web build: what the page knows of the cloud's records, and the lists of calendars and events made from them. */
import { cachedLists } from '../cache/cached-lists'
import { announceChange } from '../calendar-store'
import type { CloudRecord } from '../common/base-calendars'
import { filterDisplayName, isDirtyDisplayName } from '../common/built-in-calendars'
import type { CalendarRecord, EventRecord, RecordId, StoredRecord } from '../common/records'
import { fromCloud, isKind, linkEvent, rememberRename } from './cloud-records'
import { allOf, changesOf, cloudService, handleRes, traceTaskPullData } from './cloud-service'
import type { Changes, CloudReply } from './cloud-service'

export const cloudCopy = {
  allList: [] as CloudRecord[],
  /** The mark: the cloud's version of the account's data, as it was last heard of. */
  cloudMaxVersion: undefined as number | undefined,
  /** The mark of the last pull. Between the two may lie changes made elsewhere, as a push returns a mark too. */
  pulledVersion: undefined as number | undefined,
  get calendarList() {
    return cachedLists.calendars
  },
  /** Those of hidden calendars too: they must follow when their calendar is renamed or deleted. */
  get eventList() {
    return cachedLists.events
  },
}

/** Takes up changes that the cloud has, whoever made them. Returns whether a calendar has a new name. */
export function takeUp({ addList, updateList, deleteList }: Changes): boolean {
  const records = new Map(cloudCopy.allList.map((each) => [String(each.guid), each]))
  let isRenamed = false
  for (const record of [...addList, ...updateList]) {
    const known = records.get(String(record.guid))
    if (known && isKind('calendar')(record)) isRenamed = rememberRename(known, record) || isRenamed
    records.set(String(record.guid), record)
  }
  for (const { guid } of deleteList) records.delete(String(guid))
  cloudCopy.allList = [...records.values()]
  return isRenamed
}

/** What the cloud now holds of a push. Its reply names the records, but needn't repeat their content. */
export function confirmed(sent: Changes, reply: { cloudMaxVersion?: number; dataList?: Partial<Changes> }): Changes {
  const cloudVersion = reply.cloudMaxVersion ?? 0
  const added = new Map(sent.addList.map((item) => [item.localId, item]))
  return {
    addList: changesOf(reply.dataList).addList.flatMap((record) => {
      const item = added.get(record.localId)
      return item ? { ...item, guid: record.guid, cloudVersion: record.cloudVersion || cloudVersion } : []
    }),
    updateList: sent.updateList.map((item) => ({ ...item, cloudVersion })),
    deleteList: sent.deleteList,
  }
}

const BATCH_SIZE = 3000

/** Every record of the account. Rejects unless all have come. */
export async function pullAll(): Promise<Changes> {
  try {
    const guids = await getAllGuid()
    const records: CloudRecord[] = []
    for (let at = 0; at < guids.length; at += BATCH_SIZE) {
      const { addList, updateList } = await getListByGuid(guids.slice(at, at + BATCH_SIZE))
      records.push(...addList, ...updateList)
    }
    return changesOf({ addList: records })
  } catch (error) {
    // With the mark that came first, later pulls would miss the other records.
    cloudCopy.pulledVersion = undefined
    throw error
  }
}

export async function getAllGuid(): Promise<RecordId[]> {
  const reply = answered(await cloudService.pullMapping())
  moveMark(reply)
  const { addList, updateList } = changesOf(reply.dataList)
  return [...addList, ...updateList].map(({ guid }) => guid)
}

export const getListByGuid = async (guids: RecordId[]) =>
  changesOf(answered(await cloudService.pullBatch(guids)).dataList)

function moveMark({ cloudMaxVersion }: CloudReply) {
  if (cloudMaxVersion) cloudCopy.cloudMaxVersion = cloudCopy.pulledVersion = cloudMaxVersion
}

function answered(reply: CloudReply | undefined): CloudReply {
  if (!reply) throw new Error('The login has run out')
  return reply
}

/** Asks for the changes since the mark, and moves the mark on. */
export async function pullData(mark = cloudCopy.pulledVersion) {
  const reply = await cloudService.pull(mark)
  if (reply) moveMark(reply)
  traceTaskPullData(allOf(changesOf(reply?.dataList)).filter(isKind('event')).length)
  return handleRes(reply)
}

/** Without the changes made here that aren't uploaded yet. */
export function cloudCalendars(): CalendarRecord[] {
  const all = cloudCopy.allList.filter(isKind('calendar')).map(fromCloud<CalendarRecord>)
  return filterDisplayName(all.filter((each) => each.displayName && !isDirtyDisplayName(each)))
}

/** Makes the cache's lists anew from `allList`, and gives the events whose calendar is missing. */
export function rebuildLists(): EventRecord[] {
  const calendars = cloudCalendars()
  const events = cloudCopy.allList.filter(isKind('event')).map(fromCloud<EventRecord>)
  events.sort((a, b) => (a.dtEnd ?? 0) - (b.dtEnd ?? 0) || a.dtStart - b.dtStart)
  const homeless = events.filter((event) => !linkEvent(event, calendars))
  cachedLists.calendars = withPending(calendars, cachedLists.calendars)
  cachedLists.events = withPending(events, cachedLists.events)
  announceChange()
  return homeless
}

/** A change that isn't uploaded yet wins over the cloud's state. */
function withPending<T extends StoredRecord>(fresh: T[], cached: T[]): T[] {
  const all = [...fresh, ...cached.filter(({ synced }) => synced)]
  return [...new Map(all.map((record) => [String(record.id), record])).values()]
}
