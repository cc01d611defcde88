/** The web build's calendar against the records of the cloud stand-in. */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { CalendarRecords } from '../../../stand-ins/cloud/calendar-records'
import { calendarCache as cache } from '../cache/calendar-cache'
import type { EventRecord } from '../common/records'
import { debouncePushDataToCloud, pullDataToCloud, pushDataToCloud } from './cache-exchange'
import { calendarCloudSync } from './cloud-sync'
import { webCalendarApi as api } from './web-calendar-api'

const post = vi.hoisted(() => vi.fn<(url: string, body: object) => Promise<unknown>>())
const showToast = vi.hoisted(() => vi.fn())
vi.mock('@/ui-kit/feedback/message', () => ({ showToast }))
vi.mock('@/base/common/build', () => ({ isWeb: true }))
vi.mock('@/state/common-store', () => ({ useCommonStore: () => ({ userInfo: { openId: 'ann', token: 't' } }) }))
vi.mock('@/data/api-http-client', () => ({
  ApiHttpClient: class {
    post = post
  },
}))

const HOUR = 3_600_000
const DAY = 24 * HOUR
const START = Date.UTC(2030, 0, 7, 9)

let cloud: CalendarRecords
const answer = async (url: string, body: object) =>
  structuredClone(cloud.answers[url.replace('/calendar-api/suite/', '')]!(JSON.parse(JSON.stringify(body))))
const settle = () => vi.advanceTimersByTimeAsync(1000)
const asksBeforeClosing = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
const inCloud = () => cloud.contents.filter((record) => 'title' in record)
const calendarId = (name: string) => cache.calendars.find(({ displayName }) => displayName === name)!.id!
const shown = () => cache.getMonthEventsByTimeRange(START, START + 3 * DAY).data.listEvents
const lunch = (fields: Partial<EventRecord> = {}): EventRecord => ({
  ...{ title: 'Lunch', dtStart: START, dtEnd: START + HOUR, calendarId: calendarId('Local calendar') },
  ...fields,
})

/** The cloud takes the next request at once; its reply arrives when the returned function is called. */
function holdReply() {
  const { promise, resolve } = Promise.withResolvers<void>()
  post.mockImplementationOnce(async (url, body) => (await Promise.all([answer(url, body), promise]))[0])
  return resolve
}

/** The reply to the next request is lost. The cloud carries the request out at once, or when the function is called. */
function loseReply(isLate: boolean) {
  let carryOut = () => {}
  post.mockImplementationOnce(async (url, body) => {
    carryOut = () => void answer(url, body)
    if (!isLate) carryOut()
    throw 'timeout of 10000ms exceeded'
  })
  return () => isLate && carryOut()
}

async function openPage() {
  calendarCloudSync.allList = []
  Object.assign(cache, { calendars: [], events: [] })
  await calendarCloudSync.getSyncAllData()
  await settle()
}

beforeEach(async () => {
  vi.useFakeTimers()
  cloud = new CalendarRecords()
  post.mockReset().mockImplementation(answer)
  await openPage()
})

test('the default calendars, and one that only its events name, go up once', async () => {
  for (const title of ['Swim', 'Run']) cloud.addEvent(title, 'Sports', START)
  await openPage()
  await openPage()
  const names = ['Local calendar', 'quor work', 'Birthday', 'Quor Anniversary', 'Quor Days Matter', 'Sports']
  expect((await api.queryCalendars()).data.map(({ displayName }) => displayName)).toEqual(names)
  expect(cloud.records).toHaveLength(8)
  expect(shown()).toHaveLength(2)
})

test('a hidden calendar takes its events along when it is renamed or deleted', async () => {
  await api.insertCalendars({ displayName: 'Old' })
  const id = calendarId('Old')
  await api.createEvent(lunch({ calendarId: id }))
  await api.setCalendarVisible(id, 0)
  expect(await api.getEvents()).toEqual([])
  await api.updateCalendars({ _id: id, displayName: 'New', color: -1 })
  await api.setCalendarVisible(id, 1)
  expect(await api.getEvents()).toMatchObject([{ displayName: 'New', eventColor: '#ffffff' }])
  await api.setCalendarVisible(id, 0)
  await api.deleteCalendars(id)
  expect(cloud.records).toHaveLength(5)
})

test('occurrences of a series are changed and cancelled in the cloud', async () => {
  await api.createEvent(lunch({ rule: 'FREQ=DAILY;COUNT=3' }))
  const [first, second] = await api.getEvents()
  await api.deleteChildEvent(first!.id!, first!.dtStart)
  await api.updateChildEvent({ ...second!, title: 'Brunch' }, second!.dtStart)
  const month = async () => (await api.getMonthEventsByTimeRange(START, START + 9 * DAY)).data.listEvents
  expect((await month()).map(({ title }) => title)).toEqual(['Brunch', 'Lunch'])
  await api.deleteEvent((await month())[0]!.id!)
  expect(await month()).toMatchObject([{ dtStart: START + 2 * DAY }])
  expect(shown()).toHaveLength(1)
})

test('occurrences of a series that is still to be uploaded are changed and cancelled, in the cloud too', async () => {
  const storeLate = loseReply(true)
  await cache.createEvent(lunch({ rule: 'FREQ=DAILY;COUNT=3' }))
  const [first, second] = shown()
  cache.deleteChildEvent(first!)
  await cache.updateChildEvent({ ...second!, title: 'Brunch' }, second!.dtStart)
  const opened = shown().at(-1)!
  await settle()
  storeLate()
  await cache.updateEvent({ ...opened, title: 'Breakfast' })
  await vi.advanceTimersByTimeAsync(90_000)
  const [series] = cache.events
  const originalSyncId = series!.guid
  expect(inCloud()).toMatchObject([
    { title: 'Lunch' },
    { eventStatus: 2, originalSyncId },
    { title: 'Breakfast', originalSyncId },
  ])
  expect(shown().map(({ title }) => title)).toEqual(['Lunch', 'Breakfast'])
})

test('a week and a search find the occurrences of a series, and clearing leaves nothing in the cloud', async () => {
  await api.createEvent(lunch({ rule: 'FREQ=DAILY;COUNT=3', location: 'Harbour' }))
  await api.createEvent(lunch({ title: 'Trip', allDay: true, dtEnd: START + DAY }))
  const [from, to] = [START - HOUR, START + DAY + 2 * HOUR]
  const week = (await api.getWeekEventsByTimeRange(from, to, 'Asia/Tokyo')).data
  expect(week.listEvents).toMatchObject([{ title: 'Trip' }])
  expect(week.dailyEvents.map(({ beginInZone }) => beginInZone)).toEqual(['2030-01-07 18:00:00', '2030-01-08 18:00:00'])
  const hits = (await api.getEventsByTitle('Harb', from, to)).data
  expect(hits.map(({ dtStart }) => dtStart)).toEqual([START, START + DAY])
  expect(api.getEventDetail(hits[0]!.id!).data).toMatchObject({ rule: 'FREQ=DAILY;COUNT=3' })
  expect(await api.clearData()).toMatchObject({ success: true })
  expect([cloud.records, await api.getEvents()]).toEqual([[], []])
})

test('changes made while a push is under way are neither lost nor doubled', async () => {
  const calendar = { displayName: 'New' }
  cache.insertCalendars(calendar)
  for (const title of ['kept', 'changed', 'deleted']) {
    await cache.createEvent(lunch({ title, calendarId: calendarId('New'), rule: 'FREQ=YEARLY' }))
  }
  const release = holdReply()
  await settle()
  await cache.updateEvent({ ...shown()[1]!, title: 'changed twice' })
  cache.deleteEvent(shown()[2]!)
  void pushDataToCloud()
  release()
  await settle()
  expect(inCloud()).toMatchObject(
    ['kept', 'changed twice'].map((title) => ({ title, displayName: 'New', duration: 'P3600S' })),
  )
  expect(shown().map(({ synced }) => synced)).toEqual([0, 0])
})

test.each([
  ['changed', (event: EventRecord) => cache.updateEvent({ ...event, title: 'Brunch' }), ['Brunch']],
  ['deleted', cache.deleteEvent, []],
])('an event is %s that the cloud has taken since its dialog was opened', async (_, change, titles) => {
  const release = holdReply()
  await cache.createEvent(lunch())
  await settle()
  const opened = { ...shown()[0]! }
  release()
  await settle()
  await change(opened)
  await settle()
  expect([shown(), inCloud()]).toMatchObject([titles, titles].map((list) => list.map((title) => ({ title }))))
})

test('a calendar is found by its first id, which screens may still have, after its upload too', async () => {
  cache.insertCalendars({ displayName: 'Old' })
  const opened = { ...cache.calendars.at(-1)! }
  await settle()
  await cache.createEvent(lunch({ calendarId: opened.id }))
  cache.updateCalendars({ ...opened, displayName: 'New' })
  await settle()
  expect(cloud.contents.slice(5)).toMatchObject([{ displayName: 'New' }, { title: 'Lunch', displayName: 'New' }])
  expect(cache.setCalendarVisible(opened.id!, 0)).toMatchObject({ success: true })
  await settle()
  expect(cloud.contents.at(5)).toMatchObject({ visible: '0' })
  cache.deleteCalendars(opened.id!)
  await settle()
  expect(cloud.records).toHaveLength(5)
})

test('a change outlives a failed push and a rebuild of the lists', async () => {
  post.mockRejectedValueOnce('Network Error')
  await cache.createEvent(lunch())
  await settle()
  await api.insertCalendars({ displayName: 'Other' })
  expect([shown().length, inCloud().length]).toEqual([1, 0])
  debouncePushDataToCloud()
  await settle()
  calendarCloudSync.setData()
  expect([shown().length, inCloud().length]).toEqual([1, 1])
})

describe.each([false, true])('when the cloud stores an addition but its reply is lost (stored late: %s)', (isLate) => {
  test.each([
    ['left as it is', () => {}, ['Lunch']],
    ['changed', () => void cache.updateEvent({ ...shown()[0]!, title: 'Brunch' }), ['Brunch']],
    ['deleted', () => void cache.deleteEvent(shown()[0]!), []],
  ])('an event that is then %s is there once at most', async (_, change, titles) => {
    const storeLate = loseReply(isLate)
    cache.insertCalendars({ displayName: 'New' })
    await cache.createEvent(lunch({ calendarId: calendarId('New') }))
    await vi.advanceTimersByTimeAsync(100)
    change()
    await vi.advanceTimersByTimeAsync(10_000)
    storeLate()
    await vi.advanceTimersByTimeAsync(90_000)
    const stored = cloud.contents.slice(5).map(({ title, displayName }) => title ?? displayName)
    expect(stored.toSorted()).toEqual([...titles, 'New'])
    expect(shown()).toMatchObject(titles.map((title) => ({ title, displayName: 'New' })))
    expect(asksBeforeClosing()).toBe(false)
  })
})

test('a default calendar, and one that only its events name, are sent until they are there, once', async () => {
  cloud = new CalendarRecords()
  cloud.addEvent('Chess night', 'Chess', START)
  post.mockImplementation(async (url, body) => {
    const reply = await answer(url, body)
    if (url.includes('push')) throw 'timeout of 10000ms exceeded'
    return reply
  })
  const opening = openPage()
  await settle()
  expect(shown()).toEqual([])
  post.mockImplementation(answer)
  await vi.advanceTimersByTimeAsync(5000)
  await opening
  expect([cache.calendars.length, shown().length, cloud.records.length]).toEqual([6, 1, 7])
})

test('a first load that fails is repeated, and nothing can be added before', async () => {
  cloud.addEvent('From the phone', 'Birthday', START)
  cache.isLoaded = false
  post.mockRejectedValueOnce('Request failed with status code 500')
  const opening = openPage()
  await settle()
  expect([cache.insertCalendars({ displayName: 'Birthday' }), cache.calendars]).toMatchObject([{ success: false }, []])
  await vi.advanceTimersByTimeAsync(5000)
  await opening
  expect([cache.calendars.length, shown().length, cloud.records.length]).toEqual([5, 1, 6])
})

test('a failed push is told once for each change, keeps the page from closing unasked, and goes again by itself', async () => {
  await api.insertCalendars({ displayName: 'Old' })
  const names = () => cloud.contents.map(({ displayName }) => displayName).slice(5)
  showToast.mockClear()
  post.mockRejectedValue('Request failed with status code 500')
  cache.deleteCalendars(calendarId('Old'))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(showToast).toHaveBeenCalledOnce()
  cache.insertCalendars({ displayName: 'New' })
  await settle()
  expect(showToast).toHaveBeenCalledTimes(2)
  expect(names()).toEqual(['Old'])
  expect(asksBeforeClosing()).toBe(true)
  post.mockImplementation(answer)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(names()).toEqual(['New'])
  expect(asksBeforeClosing()).toBe(false)
})

test('a pull overwrites neither a change that is still unsent nor one that is sent while it runs', async () => {
  await api.createEvent(lunch())
  await pullDataToCloud()
  const changeElsewhere = () => cloud.push({ updateList: [cloud.records.at(-1)!] })

  changeElsewhere()
  post.mockRejectedValueOnce('Network Error')
  await cache.updateEvent({ ...shown()[0]!, title: 'Unsent' })
  await settle()
  await pullDataToCloud()
  await pushDataToCloud()
  expect([shown(), inCloud()]).toMatchObject([[{ title: 'Unsent' }], [{ title: 'Unsent' }]])

  changeElsewhere()
  const release = holdReply()
  void pullDataToCloud()
  await cache.updateEvent({ ...shown()[0]!, title: 'Crossed' })
  await settle()
  release()
  await settle()
  expect([shown(), inCloud()]).toMatchObject([[{ title: 'Crossed' }], [{ title: 'Crossed' }]])
})

test('a calendar that is renamed while a pull is under way keeps its events', async () => {
  cache.insertCalendars({ displayName: 'Old' })
  const calendar = cache.calendars.at(-1)!
  await cache.createEvent(lunch({ calendarId: calendar.id }))
  await settle()
  const release = holdReply()
  void pullDataToCloud()
  await settle()
  cache.updateCalendars({ ...calendar, _id: calendar.id, displayName: 'New' })
  release()
  await settle()
  expect([shown(), inCloud()]).toMatchObject([[{ displayName: 'New' }], [{ displayName: 'New' }]])
})

const renameElsewhere = (from: string, to: string) => {
  const calendar = cloud.records.findLast(({ moduleData }) => moduleData.includes(from))!
  cloud.push({ updateList: [{ ...calendar, moduleData: calendar.moduleData.replace(from, to) }] })
}

test('an event that one device adds while another renames its calendar moves along, in the cloud too', async () => {
  cache.insertCalendars({ displayName: 'Old' })
  await settle()
  cloud.addEvent('From the phone', 'Old', START)
  cache.updateCalendars({ ...cache.calendars.at(-1)!, _id: calendarId('Old'), displayName: 'New' })
  await settle()
  await pullDataToCloud()

  renameElsewhere('New', 'Newest')
  await cache.createEvent(lunch({ calendarId: calendarId('New') }))
  await settle()
  await pullDataToCloud()
  await settle()
  const expected = ['From the phone', 'Lunch'].map((title) => ({ title, displayName: 'Newest' }))
  expect([shown(), inCloud()]).toMatchObject([expected, expected])
})

test('an event that another device adds to a calendar that is deleted here shows among the local ones', async () => {
  cloud.addEvent('From the phone', 'Old', START)
  await pullDataToCloud()
  expect(shown()).toMatchObject([{ displayName: 'Local calendar' }])
})

test.each([
  ['changed', () => void cache.updateEvent({ ...shown()[0]!, title: 'Latest' }), ['Latest']],
  ['deleted', () => void cache.deleteEvent(shown()[0]!), []],
])('an update that the cloud stores only after the event was %s undoes nothing', async (_, change, titles) => {
  cache.insertCalendars({ displayName: 'Old' })
  const calendar = cache.calendars.at(-1)!
  await cache.createEvent(lunch({ calendarId: calendar.id }))
  await settle()
  const storeLate = loseReply(true)
  await cache.updateEvent({ ...shown()[0]!, title: 'Earlier' })
  await settle()
  change()
  cache.updateCalendars({ ...calendar, _id: calendar.id, displayName: 'New' })
  await vi.advanceTimersByTimeAsync(10_000)
  storeLate()
  expect(inCloud()).toMatchObject([{ title: 'Earlier' }])
  await pullDataToCloud()
  await settle()
  expect([shown(), inCloud()]).toMatchObject([titles, titles].map((list) => list.map((title) => ({ title }))))
})

test('of two updates that are under way together, the later one is not taken for out of date', async () => {
  await api.createEvent(lunch())
  const { id } = shown()[0]!
  const [first, second] = [holdReply(), holdReply()]
  void api.updateEvent({ id, title: 'Earlier' })
  await settle()
  void api.updateEvent({ id, title: 'Latest' })
  for (const answer of [first, second]) {
    answer()
    await settle()
  }
  post.mockClear()
  await pullDataToCloud()
  await settle()
  expect(post).toHaveBeenCalledOnce()
  expect(shown()).toMatchObject([{ title: 'Latest' }])
})

test('pulls go on after a reply without a mark', async () => {
  post.mockResolvedValueOnce({})
  await pullDataToCloud()
  const [added] = cloud.addEvent('From the phone', 'Birthday', START).dataList.addList
  await pullDataToCloud()
  expect(shown()).toMatchObject([{ title: 'From the phone', accountName: 'Birthday' }])
  cloud.push({ deleteList: [added!] })
  await pullDataToCloud()
  expect(shown()).toEqual([])
})

test('an event from the phone shows, also when a change was sent between', async () => {
  cloud.addEvent('From the phone', 'Birthday', START)
  await cache.createEvent(lunch())
  await settle()
  await pullDataToCloud()
  expect(shown().map(({ title }) => title)).toEqual(['Lunch', 'From the phone'])
})

test('without a network every write is refused', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const refusal = { success: false, message: '网络异常，请检查网络连接' }
  expect([cache.insertCalendars({}), await api.createEvent(lunch())]).toEqual([refusal, refusal])
  expect(cache.calendars).toHaveLength(5)
  online.mockRestore()
})
