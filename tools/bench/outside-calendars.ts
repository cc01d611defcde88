/** How long the web build's page stands still while it reads, compares and stores an outside account of 5,000 events. */
import { CALDAV_PASSWORD } from '../../stand-ins/cloud/caldav.ts'
import { createIcalByEvent } from '../../src/calendar/outside/common/ical/write-ical.ts'
import { consent, clickRow, logInToCaldav } from '../../test/outside-steps.ts'
import { openOutsideWebPage } from '../../test/outside-web-page.ts'
import type { BenchRow } from './database.ts'

const EVENTS = 5000
const HOUR_MS = 3_600_000
const FRAME_MS = 100

/** Returns the longest time between two frames of one sync. */
const timedSync = (source: string) => `
  let [last, longest, isDone] = [await new Promise(requestAnimationFrame), 0, false]
  const syncing = clientOf('${source}').syncByAccount().finally(() => (isDone = true))
  while (!isDone) {
    const now = await new Promise(requestAnimationFrame)
    ;[last, longest] = [now, Math.max(longest, now - last)]
  }
  await syncing
  if (caldavData.events.filter(({ source }) => source === '${source}').length < ${EVENTS}) throw new Error('Events are missing')
  return longest`

export async function benchOutsideCalendars(): Promise<BenchRow[]> {
  const { page, cloud, run, stop } = await openOutsideWebPage()
  try {
    await clickRow(page, 'CalDAV账号导入')
    await logInToCaldav(page, 'ann', CALDAV_PASSWORD, 'https://dav.example')
    // Waits until the sync that follows the login is over, while the events below aren't there
    // yet. Otherwise it could overlap with the timed ones.
    await page.waitForFunction(`clientOf('caldav')?.account.lastSyncTime`)
    await consent(page, () => run(`eventBus.emit('CALDAV_LOGIN', { source: 'google' })`))
    await page.waitForFunction(`clientOf('google')?.account.lastSyncTime`)

    // The 5000 events fill two pages of this size.
    cloud.google.pageSize = 2500
    // Fills both accounts only after the logins, so that the first timed sync is the one that
    // meets the events. They start five hours apart, which spreads them from January 2026 to
    // November 2028 and over all hours of the day.
    for (let n = 0; n < EVENTS; n++) {
      const [title, description, dtStart] = [
        `Event ${n}`,
        'Some words on it. '.repeat(5),
        Date.UTC(2026, 0) + n * 5 * HOUR_MS,
      ]
      const start = { dateTime: new Date(dtStart).toISOString(), timeZone: 'Asia/Shanghai' }
      // The number in the key keeps the entries apart; a repeated key would replace an event and
      // leave fewer than the script demands.
      cloud.caldav.events.set(`${n}.ics`, createIcalByEvent({ title, description, dtStart, dtEnd: dtStart + HOUR_MS }))
      cloud.google.store({ summary: title, description, start, end: start })
    }

    const rows: BenchRow[] = []
    for (const source of ['caldav', 'google']) {
      // The order matters: the first sync has to store the events, and the second then finds them
      // stored and compares.
      for (const sync of ['first', 'second']) {
        const name = `Outside calendars: longest frame in the ${sync} sync of ${EVENTS} ${source} events`
        // Awaited one by one, so that no sync adds to the frames of another. The script throws
        // when events are missing, which ends the whole benchmark instead of giving a good time
        // for too little work.
        rows.push({ name, value: await run<number>(timedSync(source)), target: FRAME_MS })
      }
    }
    return rows
  } finally {
    await stop()
  }
}
