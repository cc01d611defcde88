/** Web build: converts between calendars or events and the records that the cloud service keeps. */
import { getJsonParse } from '@/base/common/json'
import type { CloudRecord } from '../common/base-calendars'
import { getCanlendarContentHash, getContentHash } from '../common/content-hash'
import { localIdFormat } from '../common/ids'
import { getCalendarModuleData, getModuleData, seriesLinkOf } from '../common/record-text'
import { DataClass, isSameId, Pending } from '../common/records'
import type { CalendarRecord, EventRecord, RecordId, RecordKind } from '../common/records'
import { unpackEvent } from '../common/stored-event'

export const STATUS = { add: Pending.ADD, update: Pending.UPDATE, delete: Pending.DELETE }

export const isKind = (kind: RecordKind) => (record: { localId?: string }) => Boolean(record.localId?.includes(kind))

/** An event must carry the facts of its calendar. */
export function getSyncItem(
  record: CalendarRecord | EventRecord,
  isEvent: boolean,
  operation: keyof typeof STATUS,
): CloudRecord {
  const now = Date.now()
  return {
    guid: record.guid || 0,
    cloudVersion: record.cloudVersion || 0,
    localVersion: now,
    localId: operation === 'add' ? localIdFormat('web', isEvent ? 'event' : 'calendar') : record.localId!,
    ...(isEvent ? eventContent(record as EventRecord) : calendarContent(record)),
    status: STATUS[operation],
    lastUpdate: now,
    dataClass: isEvent ? DataClass.EVENT : DataClass.CALENDAR,
  }
}

function eventContent(record: EventRecord) {
  // A cached series has a duration in place of its end.
  const event = record.dtEnd ? record : unpackEvent({ ...record })
  return { contentHash: getContentHash(event), moduleData: getModuleData(event, event, seriesLinkOf(event)) }
}

const calendarContent = (calendar: CalendarRecord) => ({
  contentHash: getCanlendarContentHash(calendar.displayName),
  moduleData: getCalendarModuleData(calendar),
})

export function fromCloud<T extends CalendarRecord | EventRecord>({
  moduleData,
  guid,
  cloudVersion,
  localId,
}: CloudRecord): T {
  return { ...getJsonParse(moduleData), id: guid, guid, cloudVersion, localId } as T
}

/** What an event carries of its calendar. */
export function factsForEvents({ accountName, accountType, displayName, color, visible, ownerAccout }: CalendarRecord) {
  return { accountName, accountType, displayName, color, visible, ownerAccout }
}

/** The cloud id of each calendar that had the name before. */
const formerNames = new Map<string | undefined, RecordId>()

/** Returns whether the calendar has a new name. */
export function rememberRename(before: CloudRecord, after: CloudRecord): boolean {
  const [oldName, newName] = [before, after].map((record) => fromCloud<CalendarRecord>(record).displayName)
  if (oldName !== newName) formerNames.set(oldName, after.guid)
  return oldName !== newName
}

/** In the cloud an event knows its calendar only by name and colour. Returns the calendar, if there is one. */
export function linkEvent(event: EventRecord, calendars: CalendarRecord[]): CalendarRecord | undefined {
  const named = calendars.filter(({ displayName }) => displayName === event.displayName)
  const calendar =
    named.find(({ color }) => String(color) === String(event.color)) ?? named[0] ?? renamed(event, calendars)
  if (calendar) Object.assign(event, { calendarId: calendar.id, color: calendar.color, visible: calendar.visible })
  return calendar
}

/** The event was added on one device while another renamed its calendar. The new name has to go up. */
function renamed(event: EventRecord, calendars: CalendarRecord[]) {
  // Events from the web build also have the calendar's cloud id.
  const ids = [formerNames.get(event.displayName), event.calendarId]
  const calendar = calendars.find((each) => ids.some((id) => isSameId(each.id, id)))
  if (calendar) event.synced = Pending.UPDATE
  return calendar
}
