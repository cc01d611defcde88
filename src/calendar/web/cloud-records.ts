/** Web build: converts between calendars or events and the records that the cloud service keeps. */
import { getJsonParse } from '@/base/common/json'
import type { CloudRecord } from '../common/base-calendars'
import { getCanlendarContentHash, getContentHash } from '../common/content-hash'
import { localIdFormat } from '../common/ids'
import { getCalendarModuleData, getModuleData, seriesLinkOf } from '../common/record-text'
import { DataClass, Pending, type CalendarRecord, type EventRecord, type RecordKind } from '../common/records'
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

/** In the cloud an event knows its calendar only by name and colour. Returns the calendar, if there is one. */
export function linkEvent(event: EventRecord, calendars: CalendarRecord[]): CalendarRecord | undefined {
  const named = calendars.filter(({ displayName }) => displayName === event.displayName)
  const calendar = named.find(({ color }) => String(color) === String(event.color)) ?? named[0]
  if (calendar) Object.assign(event, { calendarId: calendar.id, color: calendar.color, visible: calendar.visible })
  return calendar
}
