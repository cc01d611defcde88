/** What the views and the settings show: days, reminders, zones and the order of calendars. */
import { expect, test, vi } from 'vitest'
import { formatCalType } from './calendar-titles'
import { holidaySoltFun, workFreeFormat } from './holidays'
import { getIsLamicDay } from './islamic'
import { formatReminder, getCommonReminder } from './reminders'
import { getWeekEvents } from './week-events'
import { getZoneList, getZoneListData } from './zone-list'
import { getDtStart, getUtcOffset, getUtcTime, textInZone } from './zones'

// The expected local times below are Shanghai's, eight hours ahead of UTC all year, whatever zone
// the test machine has.
vi.stubEnv('TZ', 'Asia/Shanghai')

// The first row is the first day that the table covers, and 2200 lies beyond its end. For 2099
// only the presence of a label counts.
test.each([
  [1900, 5, 1, '1月1日'],
  [2023, 7, 18, '12月29日'],
  [2024, 3, 11, '9月1日'],
  [2030, 2, 4, '9月30日'],
  [2099, 12, 31, expect.any(String)],
  [2200, 1, 1, undefined],
])('%i-%i-%i in the Islamic calendar', (year, month, day, text) =>
  expect(getIsLamicDay(year, month, day)).toEqual(text),
)

// A statutory festival precedes the lunar one and any other follows it; with both present the
// solar term is dropped. Mother's Day has no label in 1912, as it counts from 1913.
test.each<[Parameters<typeof holidaySoltFun>, string]>([
  [[10, 1, 4, '中秋节', '', '国庆节', 2020], '国庆节/中秋节'],
  [[9, 2, 6, '中秋节', '白露', '教师节', 2022], '中秋节/教师节'],
  [[5, 2, 7, '', '', '', 1912], ''],
  [[6, 3, 7, '', '夏至', '', 2020], '父亲节/夏至'],
  [[4, 1, 4, '', '清明', '', 2024], '清明节'],
])('the label of the day %o', (day, label) => expect(holidaySoltFun(...day)).toBe(label))

test('the work-day document is read by position', () => {
  // The two labels must keep their lengths, 8 characters for "workday{" and 9 for ",freeday{". The
  // year that is cut off at the end must yield no entry.
  const text = '<a>year:2025,workday{0126,0208},freeday{0101}year:2026,workday{0104},freeday{0101,0102}year:2027,wor'
  expect(workFreeFormat(text)).toEqual({
    yearList: ['2025', '2026'],
    workDayList: ['0126', '0208', '0104'],
    freeDayList: [['0101'], ['0101', '0102']],
  })
})

// All-day reminders count back from midnight: 900 minutes before it is 09:00 on the previous day,
// and -540 is 09:00 on the day itself.
test.each([
  [30, false, '30分钟前'],
  [900, true, '1天前09:00'],
  [-540, true, '当天09:00'],
  [7200, true, '……'],
])('a reminder of %i minutes, all day: %s', (minutes, allDay, text) =>
  expect(formatReminder(minutes, allDay)).toBe(text),
)

// The replies are compared as text, so even the spaces in the default for all-day events matter. A
// timed setting counts only as a number: '15' falls back to 5.
test.each([
  [{ daySchedule: 15 }, false, '{"value":15}'],
  [{ daySchedule: '15' }, false, '{"value":5}'],
  [{ fullDaySchedule: '' }, true, '{"value":0, "time": "09:00"}'],
  [{ fullDaySchedule: '{"value":1440}' }, true, '{"value":1440}'],
])('with the settings %j a new event, all day: %s, reminds by %s', (settings, allDay, reminder) =>
  expect(getCommonReminder(settings, { allDay })).toBe(reminder),
)

test("an all-day event takes its date from the user's zone", () => {
  // At this instant it is 05:00 on 2 July in Tokyo but 16:30 on 1 July at GMT-03:30, so the two
  // zones must give different dates.
  vi.setSystemTime('2024-07-01T20:00:00Z')
  const dayIn = (zone: string) => ['start', 'end'].map((edge) => getUtcTime(Date.now(), zone, edge))
  expect(dayIn('Asia/Tokyo')).toEqual([Date.UTC(2024, 6, 2), Date.UTC(2024, 6, 3)])
  expect(dayIn('GMT-03:30')).toEqual([Date.UTC(2024, 6, 1), Date.UTC(2024, 6, 2)])
  expect(getUtcOffset('America/New_York')).toBe(-4 * 3_600_000)
})

test('zones are sorted by pinyin, and show the offset of today', () => {
  vi.setSystemTime('2024-01-15T09:31:00Z')
  const keys = getZoneList().map(({ pinyin }) => pinyin)
  // Comparing with a sorted set checks two things at once: no key occurs twice, and the order is
  // ascending.
  expect(keys).toEqual([...new Set(keys)].sort())
  const labels = getZoneListData().map(({ label }) => label)
  expect(labels).toEqual(expect.arrayContaining(['柏林/(GMT+01:00)', '加德满都/(GMT+05:45)', '上海/(GMT+08:00)']))
  expect(getDtStart('Europe/Berlin')).toEqual({ hour: 11, minute: 0 })
  expect(textInZone(Date.now(), 'GMT-03:30')).toBe('2024-01-15 06:01:00')
})

test('a week has all-day and overnight events in its band, and the others in their columns', () => {
  // Hours count from 1 May 00:00 UTC, so at(-8) and at(160) are Shanghai midnights seven days
  // apart.
  const at = (hours: number) => Date.UTC(2024, 4, 1, hours)
  const events = [
    { dtStart: at(0), dtEnd: at(24), allDay: 1, timezone: 'UTC' },
    { dtStart: at(14), dtEnd: at(16), title: 'Overnight' },
    { dtStart: at(1), dtEnd: at(2) },
  ]
  // The second event runs from 23:00 to 01:00 in Tokyo, but ends exactly at midnight in Shanghai.
  expect(getWeekEvents(events, at(-8), at(160), 'Asia/Tokyo')).toMatchObject({
    listEvents: [
      { title: '无标题', beginInZone: '2024-05-01 00:00:00', endInZone: '2024-05-01 23:59:59' },
      { title: 'Overnight' },
    ],
    dailyEvents: [{ begin: '', start: '2024-05-01 09:00:00', beginInZone: '2024-05-01 10:00:00' }],
  })
})

test('built-in calendars are listed first, the others by name', () => {
  const accounts = { B: 'Quor custom', Birthday: 'Birthday', A: 'Quor custom', Mine: 'Local account' }
  const calendars = Object.entries(accounts).map(([displayName, accountName]) => ({ displayName, accountName }))
  expect(formatCalType(calendars).map(({ title }) => title)).toEqual(['个人', '生日', 'A', 'B'])
})
