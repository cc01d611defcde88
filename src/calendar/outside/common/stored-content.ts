/** The `content` of a stored event: what is written for a local change, and what a row gives the views and Google. */
import { isWeb } from '../../../base/common/build.ts'
import { isJSON } from '../../../base/common/json.ts'
import { EventStatus } from '../../common/records.ts'
import { requestBodies } from './google-events.ts'
import { format as formatGraphEvent, type GraphEvent } from './graph-events.ts'
import { parseIcal } from './ical/parse-ical.ts'
import { createIcalByEvent } from './ical/write-ical.ts'
import {
  calendarFields,
  rememberAsShown,
  exclude,
  excludeReplaced,
  type EventRow,
  type OutsideCalendar,
  type OutsideEvent,
} from './records.ts'

const STORED_FIELDS = [
  ...['allDay', 'hasAlarm', 'id', 'reminderList', 'lunarEvent', 'isShowLunar', 'exdate', 'title', 'reminderAlertType'],
  ...['location', 'timezone', 'description', 'originalSyncId', 'dtStart', 'dtEnd', 'rule', 'eventColor'],
  'replacedStarts',
] as (keyof OutsideEvent)[]

/** On the desktop a series shares its row with its changed occurrences; in the web build each has its own. */
export function createContent(event: OutsideEvent, changedOccurrences?: OutsideEvent[]) {
  const { accountURL, etag, eventURL, id } = event
  const content = isWeb
    ? JSON.stringify(Object.fromEntries(STORED_FIELDS.map((name) => [name, event[name]])))
    : createIcalByEvent(event, changedOccurrences)
  return { accountURL: accountURL!, content, etag, eventURL, id }
}

/** The bodies of Google's requests for a stored event. Throws when the content holds no event. */
export function parseContent(content: string, eventId?: string) {
  const event: OutsideEvent | undefined = isJSON(content) ? JSON.parse(content) : parseIcal(content)[0]
  if (!event) throw new Error('The stored content holds no event')
  return requestBodies(event, eventId)
}

/** What the views show of a row: nothing when it can't be read. */
export function eventsOfRow(row: EventRow, calendar: OutsideCalendar): OutsideEvent[] {
  try {
    return readRow(row, calendar).filter(({ dtStart }) => Number.isFinite(dtStart))
  } catch {
    // The next sync brings the row again when the provider has mended it.
    return []
  }
}

function readRow(row: EventRow, calendar: OutsideCalendar): OutsideEvent[] {
  if (calendar.source === 'exchange') {
    const event: GraphEvent = JSON.parse(row.content)
    // The views ask Graph itself for the occurrences of series that can be edited.
    return calendar.canEdit && event.type !== 'singleInstance' ? [] : [formatGraphEvent(event, calendar, row.localId)]
  }
  const withRow = (event: OutsideEvent) => rememberAsShown(Object.assign(event, rowFields(row, calendar, event)))
  if (row.content.trimStart().startsWith('{'))
    return [withRow({ ...JSON.parse(row.content), accountURL: row.accountURL })]

  const { changed = [], others = [] } = Object.groupBy(parseIcal(row.content, calendar), ({ recurrenceId }) =>
    recurrenceId ? 'changed' : 'others',
  )
  const [series] = others
  if (series)
    for (const event of changed) (isCancelled(event) ? exclude : excludeReplaced)(series, event.originalInstanceTime!)
  const present = [...changed, ...others].filter((event) => !isCancelled(event))
  return isWeb ? present : present.map(withRow)
}

const isCancelled = ({ eventStatus }: OutsideEvent) => eventStatus === EventStatus.CANCELLED

function rowFields({ _id, localId, eventURL }: EventRow, calendar: OutsideCalendar, { dtStart, dtEnd }: OutsideEvent) {
  const id = isWeb ? localId : `localId_${_id}`
  return {
    ...calendarFields(calendar),
    id,
    eventId: id,
    guid: isWeb ? localId : eventURL || null,
    localId,
    originalDtStart: dtStart,
    originalDtEnd: dtEnd,
    accountName: 'caldav',
    visible: calendar.visible,
  }
}
