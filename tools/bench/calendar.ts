/** The calendar with 5,000 events, of which 500 repeat: its first load through the whole program, and a month from the cache. */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { DAY_MS } from '../../src/calendar/common/dates.ts'
import { getChilds, getListEvents, getListMatter, visibleEvents } from '../../src/calendar/common/occurrences.ts'
import type { CalendarRecord, EventRecord } from '../../src/calendar/common/records.ts'
import { makeDatabases } from '../../stand-ins/databases.ts'
import { FIRST_GUID, openCalendarDatabase } from '../../stand-ins/sync-service/calendar-tables.ts'
import { Program } from '../../test/program.ts'
import { median, type BenchRow } from './database.ts'

const EVENTS = 5000
const LOADS = 7
const FIRST_DAY = Date.UTC(2024, 0, 1)
const MONTH = [FIRST_DAY + 1000 * DAY_MS, FIRST_DAY + 1042 * DAY_MS] as const
/** Until the program has done what it does after its start. */
const SETTLE_MS = 4000

/** Over three years. Every tenth repeats: a few daily, the others weekly, monthly, yearly or by the lunar year. */
const FILL = `
  WITH RECURSIVE event(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM event LIMIT ${EVENTS})
  INSERT INTO Events (calendar_id, title, description, dtStart, rule, lunarEvent, allDay, timezone, reminderList, synced)
  SELECT 1 + n % 3, 'Event ' || n, 'Some words on it.', ${FIRST_DAY} + n * 19000000,
    CASE WHEN n % 10 THEN '' WHEN n % 250 = 0 THEN 'FREQ=DAILY' WHEN n % 40 = 10 THEN 'FREQ=WEEKLY;BYDAY=MO,TH'
      WHEN n % 40 = 20 THEN 'FREQ=MONTHLY;BYDAY=2TU' ELSE 'FREQ=YEARLY' END,
    n % 80 = 0, 0, 'Asia/Shanghai', '[{"method":1,"minutes":5}]', 0 FROM event;
  UPDATE Events SET dtEnd = IIF(rule = '', dtStart + 3600000, NULL), duration = IIF(rule = '', NULL, 'P3600S');
  INSERT INTO Sync (tableId, guid, dataClass) SELECT _id || '_event', ${FIRST_GUID} + 100 + _id, 20 FROM Events`

const BARE_EVENTS = `SELECT e.*, CAST(s.guid AS TEXT) AS guid, e.calendar_id AS calendarId, e._id AS id
  FROM Events e LEFT JOIN Sync s ON s.tableId = e._id || '_event'`
const BARE_CALENDARS = 'SELECT *, _id AS id FROM Calendar'

/** Hands the page the message on which it fills its cache anew, and waits for the stamp that tells the views. */
const RELOAD = `new Promise((filled) => {
  const store = document.querySelector('[data-v-app]').__vue_app__.config.globalProperties.$pinia._s.get('calendar')
  store.$subscribe(() => filled(), { once: true })
  __shellReceive('{"channel":"CALENDAR_SLAVE_WINDOW_CLOSE"}', true)
})`

export async function benchCalendar(): Promise<BenchRow[]> {
  const data = mkdtempSync(join(tmpdir(), 'bench-'))
  const folder = join(data, 'brolane', 'database')
  makeDatabases(folder)
  const file = openCalendarDatabase(folder)
  file.exec(FILL)
  const readBare = () => [BARE_CALENDARS, BARE_EVENTS].map((sql) => file.prepare(sql).all())
  const bare = await median(async () => readBare(), LOADS)

  // As a page gets them.
  const [calendars, events]: [CalendarRecord[], EventRecord[]] = JSON.parse(JSON.stringify(readBare()))
  file.close()
  const month = await median(async () => {
    const occurrences = getChilds(visibleEvents(events, calendars), ...MONTH)
    return [getListEvents(occurrences, ...MONTH), getListMatter(occurrences, ...MONTH)]
  })

  const program = await Program.start({ data })
  await wait(SETTLE_MS)
  await program.ask(['standstill'])
  const load = await median(() => program.page.evaluate(RELOAD), LOADS)
  const standstill = await program.ask<number>(['standstill'])
  const hasFailed = program.log().includes('[queryEvents] catch error')
  await program.stop()

  return [
    { name: `Calendar: a month out of ${EVENTS} cached events`, value: month, target: 16 },
    { name: 'Calendar: loading them into the page', value: hasFailed ? NaN : load, target: 2 * bare },
    { name: 'Calendar: longest standstill of the main process meanwhile', value: standstill, target: 10 },
  ]
}
