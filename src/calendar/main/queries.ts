/** The reads of the calendar database. */
import { Account } from '../common/built-in-calendars'
import type { Implemented, TimeRange } from '../common/database-operations'
import { EVENT_FIELDS, EVENTS_AT_ONCE, type EventsPart } from '../common/packed-events'
import { Pending, type CalendarRecord, type EventRecord, type Occurrence } from '../common/records'
import { CALENDARDBNAME, type CalendarDatabase } from './calendar-database'
import { SERIES_ID } from './series-links'

/**
 * Event 12 belongs to the `Sync` row '12_event'. The left join keeps events that have no such row,
 * like those of notes; their guid is NULL.
 */
const JOIN_SYNC = `LEFT JOIN Sync s ON s.tableId = e._id || '_event'`
/**
 * The cast gives the id as a string whatever its stored type: 0 arrives as '0', while NULL stays
 * NULL.
 */
const GUID = 'CAST(s.guid AS TEXT) AS guid'
const CONTENT = `e.title, e.lunarEvent, e.birthLeapMonth, e.birthFebAddDays, e.BirthdayAlertState, e.isShowLunar,
  e.timezone, e.allDay, e.hasAlarm, e.description, e.rule, e.duration, e.reminderList, e.reminderAlertType, e.location,
  e.locationDetail, e.eventTimezone, e.noteGuid, e.noteType`
/** A list is bound as one JSON value, so it may be of any length. */
const IN_LIST = 'IN (SELECT value FROM json_each(?))'

/** The sync service only marks the rows that it deletes. */
const EVENTS = `SELECT ${GUID}, e.calendar_id AS calendarId, e._id, e._id AS id, e.dtStart, e.dtEnd, ${CONTENT},
    e.eventStatus, e.originalInstanceTime, ${SERIES_ID} AS originalSyncId,
    e.extendedProperties
  FROM Events e ${JOIN_SYNC} WHERE e.synced IS NOT ${Pending.DELETE}`
/**
 * Numbers the rows instead of dividing the ids, so gaps don't matter. With a part size of 3, the
 * ids 1, 2, 5, 9 get the parts 0, 0, 0, 1, which gives the ranges 1 to 5 and 9 to 9. Rows marked
 * as deleted are counted too, so a part may yield fewer events than its size.
 */
const EVENT_PARTS = `SELECT MIN(_id) AS firstId, MAX(_id) AS lastId
  FROM (SELECT _id, (row_number() OVER (ORDER BY _id) - 1) / ${EVENTS_AT_ONCE} AS part FROM Events) GROUP BY part`
/**
 * The range can be appended with AND because `EVENTS` ends in its WHERE clause. `BETWEEN` includes
 * both ends, as the part ranges need.
 */
const PACKED_EVENTS = `SELECT json_group_array(json_array(${EVENT_FIELDS})) AS packed
  FROM (${EVENTS} AND e._id BETWEEN ? AND ?)`

/**
 * Here `dtStart` and `dtEnd` are the times of the occurrence; those of the event itself are under
 * `originalDtStart` and `originalDtEnd`. The inner joins drop an occurrence whose event or
 * calendar is gone.
 */
const OCCURRENCES = `SELECT ${GUID}, e._id AS eventId, e._id AS id, e.dtStart AS originalDtStart,
    e.dtEnd AS originalDtEnd, e.BirthdayState, ${CONTENT}, c._id AS calendarId, c.color AS calendarColor, c.accountName,
    c.accountType, c.displayName, c.ownerAccount, c.visible, c.colorIndex, i."begin" AS dtStart, i."end" AS dtEnd
  FROM Instances i JOIN Events e ON e._id = i.event_id JOIN Calendar c ON c._id = e.calendar_id ${JOIN_SYNC}`
/**
 * Finds whatever overlaps the range, ends included: for 100 to 200, both 50 to 100 and 200 to 250
 * match. The range's start must be bound first, as it is compared with the occurrence's end.
 */
const SHOWN_IN_RANGE = 'i."end" >= ? AND i."begin" <= ? AND c.visible = 1'
/**
 * Within a day, all-day events come before the timed ones.
 */
const DAY_ORDER = 'ORDER BY i.startDay, e.allDay DESC, i."begin", i."end"'

export const notesCalendar = (db: CalendarDatabase) =>
  db.find<CalendarRecord>(CALENDARDBNAME, Account.NOTES, 'accountName')

export function queries(db: CalendarDatabase) {
  /** Every value is required: with an empty one, nothing is found. */
  async function occurrences(condition: string, values: (string | number)[]): Promise<Occurrence[]> {
    if (!values.every(Boolean)) return []
    // Must come first: the query fails if the table `Instances` doesn't exist.
    await db.isInstancesDbExists()
    return db.allWithParams(`${OCCURRENCES} WHERE ${condition}`, values)
  }

  return {
    queryCalendars: () =>
      db.all(`SELECT _id, _id AS id, accountName, accountType, displayName, ownerAccount, visible, colorIndex, color
        FROM Calendar`),
    // A comparison with NULL is never true in SQL, so calendars without an account name or a
    // display name are left out as well.
    queryVisibleCalendars: () =>
      db.allWithParams(`SELECT * FROM Calendar WHERE visible = 1 AND accountName != ? AND displayName != ''`, [
        Account.NOTES,
      ]),
    // Without the calendar it gives an empty object, so that a caller can read `_id` and get
    // undefined.
    queryCalendarByAccountName: async () => (await notesCalendar(db)) ?? {},
    queryColors: (accountName) =>
      db.allWithParams('SELECT * FROM Colors WHERE account_name = ?', [accountName || Account.LOCAL]),

    // `IS NOT` also keeps rows whose `synced` is NULL, which `!=` would drop.
    queryEvents: () => db.all<EventRecord>(EVENTS),
    queryEventParts: () => db.all<EventsPart>(EVENT_PARTS),
    // An aggregate without GROUP BY gives one row even when nothing matches, here with the text
    // '[]', so the row can be relied on.
    queryPackedEvents: async ({ firstId, lastId }) =>
      (await db.get<{ packed: string }>(PACKED_EVENTS, [firstId, lastId]))!.packed,
    // The list is wrapped once more because it fills a single placeholder. Unlike `queryEvents`,
    // this also gives events that are marked as deleted.
    queryEventsByIds: (ids) =>
      db.allWithParams(
        `SELECT e.*, ${GUID}, ${SERIES_ID} AS originalSyncId, e.calendar_id AS calendarId FROM Events e ${JOIN_SYNC} WHERE e._id ${IN_LIST}`,
        [ids],
      ),
    getCalendarEvents: () => db.all('SELECT * FROM Events'),
    getEventsByCalendarId: (calendarId) => db.eventsOfCalendar(calendarId),
    getEventDetail: (eventId) => db.getEventsById(eventId),
    queryNoteEvent: (noteGuids) => db.allWithParams(`SELECT * FROM Events WHERE noteGuid ${IN_LIST}`, [noteGuids]),

    queryEventsByTitle({ keyWord, rStart, rEnd }) {
      // An empty keyword must stay empty, so that `occurrences` finds nothing. Wrapped, it would
      // become '%%' and match every title.
      const pattern = keyWord && `%${keyWord}%`
      const condition = `${SHOWN_IN_RANGE} AND (e.title LIKE ? OR e.description LIKE ?) ORDER BY i."begin"`
      return occurrences(condition, [rStart, rEnd, pattern, pattern])
    },
    // The time must equal the occurrence's beginning exactly; a moment within the occurrence finds
    // nothing.
    queryEventsByIdAndTime: ({ eventId, rStart }) => occurrences('e._id = ? AND i."begin" = ?', [eventId, rStart]),
    queryEventsByTimeRange: ({ rStart, rEnd }: TimeRange) =>
      occurrences(`${SHOWN_IN_RANGE} ${DAY_ORDER}`, [rStart, rEnd]),
    // The account is bound last, since its placeholder follows the two of the range.
    queryQuorDaysMatter: ({ rStart, rEnd }: TimeRange) =>
      occurrences(`${SHOWN_IN_RANGE} AND c.accountName = ? ${DAY_ORDER}`, [rStart, rEnd, Account.COUNTDOWN]),
  } satisfies Partial<Implemented>
}
