/*
 * Checks when the daily report goes out, which codes it contains, and that an edit reports only
 * its differences. The clock is faked and stands at `NOW`, `callDao` answers with the row that
 * `lastReportWas` prepares, and the calls of the mocked `sendTask` are the result. So
 * `lastReportWas` has to run before `queryReportingTime`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sendTask } from '@/analytics/entry-points'
import { cachedLists } from '../cache/cached-lists'
import { callDao } from '../database'
import { queryReportingTime } from './daily-report'
import { taskEditChange } from './view-reports'

vi.mock('../database')
vi.mock('@/analytics/entry-points')
vi.mock('@/state/common-store', () => ({ useCommonStore: () => ({ userInfo: {} }) }))

const HOUR = 3_600_000
const NOW = new Date(2030, 0, 7, 12).getTime()
const appInfo = { calendarWeekStartDate: 0, otherCalendar: 1, daySchedule: '5', birthday: '{"label":"1周前"}' }

function lastReportWas(hoursAgo: number | undefined) {
  const row = { id: 1, openId: 'visitor', reportContent: '' }
  const reportObj = hoursAgo === undefined ? '' : { ...row, reportTime: NOW - hoursAgo * HOUR }
  // The same reply serves both the query and the storing of the new time.
  vi.mocked(callDao).mockResolvedValue({ reportObj, appInfo })
}

beforeEach(() => {
  // A report leaves its daily interval running, which must not fire in the next test.
  vi.useFakeTimers({ now: NOW }).clearAllTimers()
  vi.clearAllMocks()
})

test.each([
  [undefined, [0, 24]],
  [3, [21, 45]],
  [30, [0, 24]],
])('with the last report %s hours ago, the next ones go out after %o hours', async (hoursAgo, hours) => {
  const times: number[] = []
  vi.mocked(sendTask).mockImplementation(() => void times.push((Date.now() - NOW) / HOUR))
  lastReportWas(hoursAgo)
  await queryReportingTime()
  // Long enough for two reports and no third: after a report at 0 and 24 hours the next would come
  // at 48.
  await vi.advanceTimersByTimeAsync(47 * HOUR)
  expect(times).toEqual(hours)
})

test('the report turns the settings and the events of the day into codes', async () => {
  // Five minutes have code 3 and one day has 8. 5000 minutes round up to four days, which has no
  // code of its own and gives 12.
  const reminderList = [5, 1440, 5000].map((minutes) => ({ method: 1, minutes }))
  // The last day of the month gives 6 and the count gives 3, wherever the parts stand in the rule.
  const rule = 'BYMONTHDAY=-1;FREQ=MONTHLY;COUNT=5'
  cachedLists.calendars = [{ id: 1, accountName: 'Quor custom', displayName: 'Mine', visible: 1 }]
  cachedLists.events = [{ calendarId: 1, dtStart: NOW, dtEnd: NOW + HOUR, rule, reminderList }]
  lastReportWas(undefined)
  await queryReportingTime()
  // The setting "5" is the second timed choice, hence 3. The setting for whole days is missing and
  // gets its default 2, and the birthday label is the sixth special choice.
  const reminders = { default_rem_time_calendar: 3, default_rem_time_all: 2, default_rem_time_birthday: 6 }
  expect(vi.mocked(sendTask).mock.calls.flat()).toMatchObject([
    { eventId: 'W688|10217', params: { week_start_date: '7', calendar: 2, smart_schedule: 1, ...reminders } },
    { eventId: 'W688|10215', params: { from: 1, schedule_type: 8, rerule: 6, end_rerule: 3, remind_time: '3,8,12' } },
  ])
})

test('an edit reports only what has changed', () => {
  const before = { dtStart: NOW, title: 'Lunch', rule: 'FREQ=DAILY;COUNT=3' }
  // The frequency stays daily, so `rerule` must not appear, although the rule's text differs. Only
  // its end has changed, from a count to a date, which gives 2.
  const after = { ...before, rule: 'FREQ=DAILY;UNTIL=20310101', location: 'Home', pageType: 2, editMethod: 1 }
  expect(taskEditChange(before, after)).toEqual({ type: 2, edit_method: 1, end_rerule: 2, place: 1 })
})
