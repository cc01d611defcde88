/** The web build's outside calendars, which the page syncs itself: against Radicale, and against the stand-ins. */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { cloudAnswers } from '../stand-ins/cloud'
import { CALDAV_PASSWORD, sampleIcal } from '../stand-ins/cloud/caldav'
import { testInTurn } from './in-turn'
import { clickButton, clickRow, consent, daysOf, isTold, logInToCaldav } from './outside-steps'
import { openOutsideWebPage } from './outside-web-page'
import { hasRadicale, startRadicale } from './radicale'

const RELAY = '/api/pc/calendar/getInfo'
const GOOGLE_EVENTS = '/calendar/v3/calendars/ann%40google.example/events'

// Exchange series are expanded in the computer's zone.
vi.stubEnv('TZ', 'Asia/Shanghai')

/**
 * Set once `testInTurn` has run the start function, so the helpers below read it when they are
 * called and not when they are defined. The tests share this one page and cloud: what a test
 * leaves behind, such as an account or a renamed event, is what the next begins with.
 */
let web: Awaited<ReturnType<typeof openOutsideWebPage>>
testInTurn(
  async () => void (web = await openOutsideWebPage()),
  () => web?.stop(),
)

const shown = (source: string) => daysOf(web.page, source)
/**
 * A failed sync doesn't reject here: its error comes back as text, so a test can compare the
 * outcome with 'done' or look for a status or message in it.
 */
const sync = (source: string) => web.run(`return clientOf('${source}').syncByAccount().then(() => 'done', String)`)
const goTo = (key: string) => web.run(`eventBus.emit('switchPage', { key: '${key}' })`)
/**
 * An empty list means that no change waits to be sent. Tests poll for that before they look at the
 * provider, since a save can resolve before the provider's reply has come.
 */
const pending = () => web.run<number[]>('return (await caldavDB.getPendingEvents()).map(({ synced }) => synced)')
const push = () => web.run('caldavDB.pushEventData()')

/** The page's next POST, or other request, reaches the provider, and its reply never comes back. */
const loseNextReply = (...methods: string[]) =>
  web.run(`const plain = fetch
    globalThis.isLost = false
    globalThis.fetch = async (url, request) => {
      const reply = await plain(url, request)
      if (!${JSON.stringify(['POST', ...methods])}.includes(request.method)) return reply
      Object.assign(globalThis, { fetch: plain, isLost: true })
      throw new TypeError('Failed to fetch')
    }`)

test('Radicale: from the login page to the stored events', async ({ skip }) => {
  skip(!hasRadicale(), 'Radicale is not installed')
  const server = await startRadicale('ann', 'sécret')
  onTestFinished(() => server.stop())
  const named =
    '<mkcalendar xmlns="urn:ietf:params:xml:ns:caldav"><set xmlns="DAV:"><prop><displayname>R&amp;D</displayname></prop></set></mkcalendar>'
  const put = (name: string, ...lines: string[]) =>
    server.send('PUT', `office/${name}.ics`, ['BEGIN:VCALENDAR', 'VERSION:2.0', ...lines, 'END:VCALENDAR'].join('\r\n'))
  // `day` is a day of January 2027 in two digits. '05' gives 20270105T100000 in Paris, which is
  // 09:00 in UTC and 17:00 in Shanghai, so it is still the 5th in the zone set above.
  const event = (uid: string, title: string, day: string, ...more: string[]) => [
    ...['BEGIN:VEVENT', `UID:${uid}`, `SUMMARY:${title}`, `DTSTART;TZID=Europe/Paris:202701${day}T100000`],
    ...['DURATION:PT1H', ...more, 'END:VEVENT'],
  ]
  await server.send('MKCALENDAR', 'office/', named)
  await put('todo', 'BEGIN:VTODO', 'UID:t', 'SUMMARY:To do', 'END:VTODO')
  // The backslash is how iCalendar writes a comma within a text, and has to be gone from the
  // title. The ampersand and `<b>` have to come through the XML of the reply as they are.
  await put('single', ...event('a', 'Q&A\\, <b>', '05'))
  // Takes the place of one occurrence of the series with the same UID. Three weekly occurrences
  // from the 4th fall on the 4th, 11th and 18th, and the one of the 11th goes to the 13th. Both
  // parts are put into one resource, as CalDAV demands of events that share a UID.
  const moved = event('b', 'Moved', '13', 'RECURRENCE-ID;TZID=Europe/Paris:20270111T100000')
  await put('series', ...event('b', 'Weekly', '04', 'RRULE:FREQ=WEEKLY;COUNT=3'), ...moved)

  await clickRow(web.page, 'CalDAV账号导入')
  await logInToCaldav(web.page, 'ann', 'wrong', server.url)
  await isTold(web.page, '用户名密码错误')
  await logInToCaldav(web.page, 'ann', 'sécret')
  await expect.poll(() => shown('caldav')).toEqual(['Weekly 4', 'Q&A, <b> 5', 'Moved 13', 'Weekly 18'])
  expect(await web.run('return caldavData.calendars')).toMatchObject([
    { displayName: 'R&D', color: '#7ea9ff', canEdit: 0 },
  ])

  // The listener has to be there before the deletion. `heard` is returned without any wait, so the
  // news must go out before `deleteChildEvent` returns. Only the first occurrence is deleted,
  // hence `all: false`.
  const heard = await web.run(`
    let heard
    eventBus.on('exchangeRecurrenceEventDelete', (deleted) => (heard = deleted))
    const series = caldavData.events.find(({ title }) => title === 'Weekly')
    caldavData.deleteChildEvent(series, series.dtStart)
    return heard`)
  expect(heard).toMatchObject({ calendarId: '/ann/office/', all: false })

  const setVisible = (visible: number) =>
    web.run(`await caldavData.updateCalendarVisible({ ...caldavData.calendars[0], visible: ${visible} })`)
  // The server changes while the calendar is hidden. The sync must store those changes though it
  // shows nothing: making the calendar visible brings out 'Renamed 5' without another sync, and
  // the deleted series stays away.
  await setVisible(0)
  await server.send('DELETE', 'office/series.ics')
  await put('single', ...event('a', 'Renamed', '05'))
  await clickRow(web.page, 'CalDAV账号（ann）')
  await clickButton(web.page, '立即同步')
  await isTold(web.page, '同步成功')
  expect(await shown('caldav')).toEqual([])
  await setVisible(1)
  expect(await shown('caldav')).toEqual(['Renamed 5'])

  await clickButton(web.page, '删除账号')
  await clickButton(web.page, '删除')
  await expect.poll(() => shown('caldav')).toEqual([])
  expect(await web.run('return caldavDB.getEventListNoCalendar()')).toEqual([])
})

test('Feishu is read in two steps; a broken server takes no event away, and a new login goes on', async () => {
  const { cloud, page } = web
  // The first entry is no valid event: it holds a control character, a noncharacter and half a
  // surrogate pair, none of which XML allows. It is passed over and the other 449 are read, which
  // with 'Planning' makes the 450 below. The time 1e12 lies in September 2001, so 'Old' isn't
  // among the days shown.
  for (let n = 0; n < 450; n++)
    cloud.caldav.events.set(`a&${n}.ics`, n ? sampleIcal('Old', 1e12) : 'BEGIN:VEVENT\v\ufffe\ud800')
  await goTo('account-caldav')
  await page.locator('input[aria-label=服务器地址]').click()
  await page.locator('button ::-p-text(飞书)').click()
  await logInToCaldav(page, 'ann', CALDAV_PASSWORD)
  await expect.poll(() => shown('feishu')).toEqual(['Planning 5'])
  expect(await web.run('return caldavData.events.length')).toBe(450)

  // The status and the text of the calendar server lie within the relay's own reply, so a 503 or
  // 401 of that server is given as `code`.
  const relayed = (data: string, code = 207) => ({ body: { code, data } })
  const accounts = () => web.run('return caldavDB.getAccountList()')
  // A reply cut short, one that is no multistatus, a failing calendar server and a failing relay.
  // None of them may be taken for an empty calendar, or the sync would delete the stored events.
  // Nor do they change the account, whose status stays 0.
  for (const answer of [
    relayed('<multistatus xmlns="DAV:"><response>'),
    relayed('<html/>'),
    relayed('', 503),
    cloudAnswers.broken,
  ]) {
    cloud.tell(RELAY, answer)
    expect(await sync('feishu')).toMatch(/broken XML|登录凭证过期/)
  }
  expect(await shown('feishu')).toEqual(['Planning 5'])
  expect(await accounts()).toMatchObject([{ status: 0 }])
  cloud.tell(RELAY, relayed('', 401))
  await sync('feishu')
  await expect.poll(accounts).toMatchObject([{ status: 1 }])
  await clickButton(page, '重新登录')
  await logInToCaldav(page, 'ann', CALDAV_PASSWORD)
  await expect.poll(accounts).toMatchObject([{ status: 0, source: 'feishu' }])
})

describe('Google', () => {
  const atGoogle = (title: string) => [...web.cloud.google.events.values()].filter(({ summary }) => summary === title)
  const edit = (title: string, changes: object) =>
    web.run(
      `await calendarCache.updateEvent({ ...caldavData.events.find((e) => e.title === '${title}'), ...${JSON.stringify(changes)} })`,
    )
  const create = (title: string) =>
    web.run(
      `await calendarCache.createEvent({ source: 'google', calendarId: 'ann@google.example', title: '${title}', dtStart: 1e12, dtEnd: 1e12 })`,
    )

  test('is signed in to in a pop-up, and read to its last page', async () => {
    await goTo('account-email')
    await consent(web.page, () => clickRow(web.page, 'Google'))
    await expect.poll(() => shown('google')).toEqual(['Weekly 4', 'Lunch 5', 'Weekly, moved 19', 'Weekly 25'])
    expect(JSON.stringify(await web.run(`return caldavDB.getAll({ dbName: 'caldavAccount' })`))).not.toMatch(
      /Bearer|Basic|refresh-/,
    )
  })

  test('an edited series keeps its guests and its changed occurrence; two requests share one new token', async () => {
    const { google, requests } = web.cloud
    // With the token expired, both edits need a new one at the same moment. The log of requests is
    // emptied in place, because the cloud goes on writing to this same array; a single '/token'
    // request then proves that the two shared the renewal.
    google.oauth.expire()
    requests.length = 0
    await Promise.all([edit('Weekly', { title: 'Team' }), edit('Lunch', { title: 'Dinner' })])
    await expect.poll(pending).toEqual([])
    expect(await sync('google')).toBe('done')
    expect(await shown('google')).toEqual(['Team 4', 'Dinner 5', 'Weekly, moved 19', 'Team 25'])
    expect(atGoogle('Team')).toMatchObject([{ attendees: [{ email: 'bob@google.example' }] }])
    expect(requests.filter(({ path }) => path === '/token')).toHaveLength(1)
  })

  test('an event that is changed while it is being sent arrives once, with the change', async () => {
    // Google gets the first request at once, but its reply is held back until `release` is called.
    // In that gap Google has 'Draft' and the page doesn't know it yet, so 'Final' has to end up as
    // a change of that event and not as a second new one. The sync begins before the release, so
    // it overlaps with the sending too.
    await web.run(`const plain = fetch
      globalThis.fetch = async (url, request) => {
        const reply = await plain(url, request)
        globalThis.fetch = plain
        return new Promise((resolve) => (globalThis.release = () => resolve(reply)))
      }`)
    await create('Draft')
    await web.page.waitForFunction('globalThis.release')
    await edit('Draft', { title: 'Final' })
    await web.run(`const syncing = clientOf('google').syncByAccount(); release(); await syncing`)
    await expect.poll(pending).toEqual([])
    expect([atGoogle('Draft').length, atGoogle('Final').length]).toEqual([0, 1])
    expect(
      await web.run('return caldavData.events.filter((e) => e.dtStart === 1e12 && e.source === "google").length'),
    ).toBe(1)
  })

  test('changes outlast a failing server, and go after the next sync', async () => {
    // One failure for the creation and one for the deletion of 'Dinner', which is 'Lunch' renamed
    // and so still has the id 'lunch'. The next try of either meets no prepared answer and goes
    // through.
    web.cloud.tell(GOOGLE_EVENTS, cloudAnswers.broken)
    web.cloud.tell(`${GOOGLE_EVENTS}/lunch`, cloudAnswers.broken)
    await Promise.all([
      create('Later'),
      web.run(`calendarCache.deleteEvent(caldavData.events.find((e) => e.title === 'Dinner'))`),
    ])
    await isTold(web.page, 'google服务器内部错误')
    expect((await pending()).toSorted()).toEqual([1, 3])
    await sync('google')
    await expect.poll(pending).toEqual([])
    expect([atGoogle('Later').length, atGoogle('Dinner').length]).toEqual([1, 0])
  })

  // In both cases Google has stored the event while the page has seen only an error, so sending it
  // again must not add another. The second case sets `eventURL` in the stored row back to null, as
  // if the page had been closed before it could write down that it had tried.
  test.each([
    ['a sync comes between', `await clientOf('google').syncByAccount()`],
    [
      'the page had no time to note the attempt',
      `await clientOf('google').inTurn(async () => caldavDB.storeEvent({ ...(await caldavDB.getPendingEvents())[0], eventURL: null }))`,
    ],
  ])('a new event whose reply is lost exists once, also when %s', async (title, meanwhile) => {
    await loseNextReply()
    await create(title)
    await web.page.waitForFunction('isLost')
    await web.run(meanwhile)
    await push()
    await expect.poll(pending).toEqual([])
    await sync('google')
    expect(atGoogle(title)).toHaveLength(1)
    expect(await web.run(`return caldavData.events.filter((e) => e.title === '${title}')`)).toHaveLength(1)
  })

  test('two tabs that sync at once store a new event once', async () => {
    web.cloud.google.store({
      id: 'theirs',
      summary: 'Theirs',
      start: { date: '2027-03-01' },
      end: { date: '2027-03-02' },
    })
    // Both calls get the same list, as two tabs would that had compared with Google before either
    // of them stored anything. `setCaldavData` then loads the stored events into the page to be
    // counted.
    await web.run(`const changes = await clientOf('google').compareNewAndOld()
      await Promise.all([caldavDB.handleMany(changes), caldavDB.handleMany(changes)])
      await caldavData.setCaldavData()`)
    expect(await web.run(`return caldavData.events.filter((e) => e.title === 'Theirs').length`)).toBe(1)
  })

  test.each(['', `await clientOf('google').syncByAccount()`])(
    'an event that was deleted at Google comes back with a change made here, after %j',
    async (meanwhile) => {
      // Kept before the deletion, as an open dialog would keep it: in the second row the sync
      // comes before the change, and the event may be gone from `caldavData` by then. That row
      // also needs the first to have brought 'Theirs' back.
      await web.run(`globalThis.inDialog = caldavData.events.find((e) => e.title === 'Theirs')`)
      web.cloud.google.events.delete(atGoogle('Theirs')[0]!.id!)
      await web.run(meanwhile)
      await web.run(`await calendarCache.updateEvent({ ...inDialog, description: 'Changed' })`)
      await expect.poll(pending).toEqual([])
      expect(atGoogle('Theirs')).toMatchObject([{ description: 'Changed' }])
    },
  )

  test('an event is deleted at Google', async () => {
    await web.run(`await calendarCache.deleteEvent(caldavData.events.find((e) => e.title === 'Theirs'))`)
    await expect.poll(() => atGoogle('Theirs')).toEqual([])
  })

  test('a deleted occurrence stays to be sent until Google has heard of it', async () => {
    // Two failures, since the page sends the deletion twice before it leaves it to the next sync.
    // 1 February at 02:00 UTC is 10:00 in Shanghai, on a Monday four weeks after the series began
    // on 4 January. The cancelled occurrence is found by the series' id and that time in
    // milliseconds.
    web.cloud.tell(GOOGLE_EVENTS, cloudAnswers.broken, cloudAnswers.broken)
    web.cloud.requests.length = 0
    await web.run(
      `caldavData.deleteChildEvent(caldavData.events.find((e) => e.title === 'Team'), Date.parse('2027-02-01T02:00Z'))`,
    )
    await expect.poll(() => web.cloud.requests.filter(({ method }) => method === 'POST')).toHaveLength(2)
    expect(await pending()).toEqual([2])
    await sync('google')
    await expect.poll(pending).toEqual([])
    expect(web.cloud.google.events.get(`weekly_${Date.parse('2027-02-01T02:00Z')}`)?.status).toBe('cancelled')
  })

  test('a second 401 ends the request; a revoked token asks for a new login, which keeps the account', async () => {
    // A first 401 may come from a token that is too old, so it leads to another try; a second one
    // ends the sync. It therefore takes two prepared answers to see the 401 in the outcome.
    web.cloud.tell('/calendar/v3/users/me/calendarList', cloudAnswers.unauthorized, cloudAnswers.unauthorized)
    expect(await sync('google')).toContain('401')
    web.cloud.google.oauth.revoke()
    expect(await sync('google')).toContain('登录凭证过期')
    expect(await shown('google')).toHaveLength(3)
    await consent(web.page, () => clickButton(web.page, '重新登录'))
    await isTold(web.page, '登录成功')
    expect(await sync('google')).toBe('done')
  })
})

test("Exchange: events are read, and a series' changes go straight to Graph", async () => {
  await goTo('account-index')
  await consent(web.page, () => clickRow(web.page, 'Exchange账号导入'))
  await expect.poll(() => shown('exchange')).toEqual(['Stand-up 4', 'Stand-up 5', 'Stand-up 6', 'Review 6'])
  // That of the new series, which must not be created twice.
  await loseNextReply()
  // The lengths count occurrences: the one changed day gives 1, and the new series with COUNT=2
  // gives 2, though the reply to its creation is lost. The apostrophe in the search text has to
  // pass as an ordinary character; the search finds the renamed day alone, marked as an exception
  // to its series.
  const heard = await web.run(`
    const heard = []
    eventBus.on(['exchangeRecurrenceEventInsert', 'exchangeRecurrenceEventUpdate'], (list) => heard.push(list.length))
    sessionStorage.caldavEventTimePeriod = '2027-01-01T00:00:00Z~2027-02-01T00:00:00Z'
    const calendar = caldavData.calendars.find(({ source }) => source === 'exchange')
    const view = (text) => clientOf('exchange').getCalendarView(calendar, '2027-01-01', '2027-02-01', text)
    const [first] = await view()
    await calendarCache.updateChildEvent({ ...first, title: "Ann's" }, first.dtStart)
    await calendarCache.createEvent({ ...first, title: 'New', rule: 'FREQ=DAILY;COUNT=2' })
    return [...heard, (await view("n's")).map(({ caldavStatus }) => caldavStatus)]`)
  expect(heard).toEqual([1, 2, ['exception']])
  expect([...web.cloud.graph.events.values()].filter(({ subject }) => subject === 'New')).toHaveLength(1)

  const standUp = () => web.cloud.graph.events.get('standup')!
  const { recurrence } = standUp()
  await web.run(`const series = caldavData.events.find(({ title }) => title === 'Stand-up')
    await calendarCache.updateEvent({ ...series, title: 'Sit-down' })`)
  expect(standUp()).toMatchObject({ subject: 'Sit-down', recurrence })
})

// Both titles begin with 'Lost', so the filters below catch the first version as well as the
// changed one, and a leftover copy of either would show.
test.each([
  ['changed', `await caldavData.updateEvent({ ...added, title: 'Lost and found' })`, ['Lost and found']],
  ['deleted', `caldavData.deleteEvent(added)`, []],
])(
  'Exchange: a new event whose reply is lost, and that is then %s, exists at most once',
  async (_, change, expected) => {
    await loseNextReply()
    await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === 'exchange')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'Lost', dtStart: 1e12 }))`)
    await web.page.waitForFunction('isLost')
    await sync('exchange')
    await web.run(change)
    await expect.poll(pending).toEqual([])
    const lostOnes = `return caldavData.events.flatMap(({ title }) => (title?.startsWith('Lost') ? title : []))`
    await expect.poll(() => web.run(lostOnes)).toEqual(expected)
    const { events } = web.cloud.graph
    const found = [...events.values()].filter(({ subject }) => subject?.startsWith('Lost'))
    expect(found.map(({ subject }) => subject)).toEqual(expected)
    for (const { id } of found) events.delete(id)
  },
)

test('Exchange: an event that was deleted there comes back with a change made here', async () => {
  const { events } = web.cloud.graph
  events.delete('review')
  await web.run(
    `await caldavData.updateEvent({ ...caldavData.events.find((e) => e.title === 'Review'), title: 'Kept' })`,
  )
  await expect.poll(pending).toEqual([])
  await sync('exchange')
  expect([...events.values()].filter(({ subject }) => subject === 'Kept')).toHaveLength(1)
  expect(await web.run(`return caldavData.events.filter((e) => e.title === 'Kept').length`)).toBe(1)
})

test('Exchange: an event of ours comes back with each change, however often it is deleted there', async () => {
  const { events } = web.cloud.graph
  const titles = () => [...events.values()].flatMap(({ subject }) => (subject?.startsWith('Phoenix') ? subject : []))
  // `added` isn't replaced by a newer copy, so each round saves from the object of the first
  // creation, whatever has become of the event at Exchange since.
  await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === 'exchange')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'Phoenix', dtStart: 1e12, dtEnd: 1e12 }))`)
  for (const title of ['Phoenix 2', 'Phoenix 3', 'Phoenix 4']) {
    await expect.poll(pending).toEqual([])
    for (const { id, subject } of events.values()) if (subject?.startsWith('Phoenix')) events.delete(id)
    await web.run(`await caldavData.updateEvent({ ...added, title: '${title}' })`)
    await expect.poll(titles).toEqual([title])
  }
  await web.run('caldavData.deleteEvent(added)')
  await expect.poll(titles).toEqual([])
})

// The two providers say "too fast" in different ways: Google with a 403 whose reason is
// `rateLimitExceeded`, Graph with a 429. The body matters, since a 403 without a reason counts as
// a refusal for good in a later test.
test.each([
  ['google', '/calendar/v3/calendars', { status: 403, body: { errors: [{ reason: 'rateLimitExceeded' }] } }],
  ['exchange', '/v1.0/me/calendars', { status: 429, body: '' }],
])('%s: a deletion that comes too fast goes again', async (source, calendars, answer) => {
  await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === '${source}')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'Busy', dtStart: 1e12, dtEnd: 1e12 }))`)
  await expect.poll(pending).toEqual([])
  // `addEvent` has put a `localId` into `added`, and that is the key of the stored row. The row is
  // read before the deletion, while it is sure to be there. Its parts are encoded one by one, so a
  // slash within an id can't split the path.
  const path = await web.run<string>(`const row = await caldavDB.get({ dbName: 'caldavEvent', key: added.localId })
    return [row.accountURL, 'events', row.eventURL].map(encodeURIComponent).join('/')`)
  web.cloud.tell(`${calendars}/${path}`, answer)
  const deletions = () => web.cloud.requests.filter((each) => each.method === 'DELETE')
  web.cloud.requests.length = 0
  await web.run('caldavData.deleteEvent(added)')
  await expect.poll(deletions).toHaveLength(1)
  await sync(source)
  await expect.poll(deletions).toHaveLength(2)
  await expect.poll(pending).toEqual([])
})

test.each(['google', 'exchange'] as const)(
  '%s: a change that arrives after a newer one undoes nothing',
  async (source) => {
    const retitle = (title: string) =>
      web.run(
        `await caldavData.updateEvent({ ...caldavData.events.find(({ id }) => id === added.id), title: '${title}' })`,
      )
    await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === '${source}')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'First', dtStart: 1e12, dtEnd: 1e12 }))`)
    await expect.poll(pending).toEqual([])
    // The first change isn't sent at all: the page is told that the network has failed, and
    // `arriveLate` keeps the request as it was. By the time that is sent, 'Third' has been stored,
    // so its precondition no longer holds and the answer is 412. Both PUT and PATCH are caught, so
    // one wrapper does for both providers.
    await web.run(`await caldavData.setCaldavData()
    added = caldavData.events.find(({ title }) => title === 'First')
    const plain = fetch
    globalThis.fetch = async (url, request) => {
      if (!['PUT', 'PATCH'].includes(request.method)) return plain(url, request)
      Object.assign(globalThis, { fetch: plain, arriveLate: async () => (await plain(url, request)).status })
      throw new TypeError('Failed to fetch')
    }`)
    await retitle('Second')
    await web.page.waitForFunction('globalThis.arriveLate')
    await retitle('Third')
    await expect.poll(pending).toEqual([])
    expect(await web.run('return arriveLate()')).toBe(412)
    // The page lives on into the next row, whose wait for `arriveLate` would otherwise be over at
    // once.
    await web.run('delete globalThis.arriveLate')
    await sync(source)
    const titles = `return caldavData.events.flatMap(({ title }) => (/First|Second|Third/.test(title) ? title : []))`
    expect(await web.run(titles)).toEqual(['Third'])
    await web.run(`caldavData.deleteEvent(caldavData.events.find(({ title }) => title === 'Third'))`)
    await expect.poll(pending).toEqual([])
  },
)

test.each([
  ['google', '/calendar/v3/calendars', 'Google日程保存失败'],
  ['exchange', '/v1.0/me/calendars', 'Exchange日程保存失败'],
])(
  '%s: a change that is refused for good is told once and stays here; one that the server has no time for goes again',
  async (source, calendars, notice) => {
    await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === '${source}')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'Added', dtStart: 1e12, dtEnd: 1e12 }))
    globalThis.notices = []
    globalThis.watcher = new MutationObserver((changes) => {
      for (const { addedNodes } of changes) for (const { textContent } of addedNodes) notices.push(textContent)
    })
    watcher.observe(document.body, { childList: true })`)
    await expect.poll(pending).toEqual([])
    const path = await web.run<string>(`const row = await caldavDB.get({ dbName: 'caldavEvent', key: added.localId })
    return '${calendars}/' + [row.accountURL, 'events', row.eventURL].map(encodeURIComponent).join('/')`)
    const sent = () => web.cloud.requests.filter((each) => each.path === path).length
    // `splice(0)` empties the list as it reads it, so a later call returns only the notices that
    // have come since.
    const notices = () => web.run<string[]>(`return notices.splice(0).filter((text) => text === '${notice}')`)
    const title = () =>
      web.run(`await caldavData.setCaldavData()
      return caldavData.events.find(({ localId }) => localId === added.localId).title`)
    async function change(title: string, ...answers: number[]) {
      web.cloud.requests.length = 0
      web.cloud.tell(path, ...answers.map((status) => ({ status, body: '' })))
      await web.run(`await caldavData.updateEvent({ ...added, title: '${title}' })`)
      await expect.poll(sent).toBeGreaterThan(0)
    }
    // A 400 is final: after two syncs and a push there is still one request and one notice, and
    // the title here stays 'Refused'.
    await change('Refused', 400)
    await expect.poll(pending).toEqual([])
    for (let n = 0; n < 2; n++) await sync(source)
    await push()
    expect([sent(), await title(), await notices()]).toEqual([1, 'Refused', [notice]])

    // After the first sync two requests have been made, which use up the 503 and the 429. The
    // second sync brings two more, and the change gets through. The two failures together give a
    // single notice.
    await change('Taken', 503, 429)
    for (const requests of [2, 4]) {
      await sync(source)
      await expect.poll(sent).toBe(requests)
    }
    await expect.poll(pending).toEqual([])
    await sync(source)
    expect([await title(), await notices()]).toEqual(['Taken', [notice]])
    await web.run('watcher.disconnect(); caldavData.deleteEvent(added)')
    await expect.poll(pending).toEqual([])
  },
)

const FEBRUARY = Date.parse('2027-02-01')
/**
 * Gives an event's `start` and `end`, one hour apart, in a shape that both providers take. For
 * 02:00 UTC on 1 February they are '2027-02-01T02:00:00' and '2027-02-01T03:00:00'; the slice cuts
 * off '.000Z', because the zone stands beside the time.
 */
const hour = (start: number) =>
  Object.fromEntries(
    [start, start + 3_600_000].map((time, at) => [
      at ? 'end' : 'start',
      { dateTime: new Date(time).toISOString().slice(0, 19), timeZone: 'UTC' },
    ]),
  )
const change = (title: string, changes: string) =>
  web.run(`await calendarCache.updateEvent({ ...caldavData.events.find((e) => e.title === '${title}'), ${changes} })`)

describe.each(['google', 'exchange'] as const)('%s: an event that two sides edit', (source) => {
  /** The event as the provider has it, and the provider's way to change it. */
  const there = (title: string) => {
    // `put` builds on the event as it was when `there` was called, so a later change needs a new
    // call, or it would write old values back.
    const { google, graph } = web.cloud
    if (source === 'exchange') {
      const event = [...graph.events.values()].find(({ subject }) => subject === title)!
      return { event, put: (changes: object) => graph.store({ ...event, ...changes }) }
    }
    const event = [...google.events.values()].find(({ summary }) => summary === title)!
    return { event, put: (changes: object) => google.store({ ...event, ...changes }) }
  }
  const create = async (title: string) => {
    await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === '${source}')
      await caldavData.addEvent({ calendarId: id, title: '${title}', dtStart: ${FEBRUARY}, dtEnd: ${FEBRUARY} })`)
    await expect.poll(pending).toEqual([])
    await sync(source)
  }

  test('a change made here leaves alone what has changed there since the event was shown', async () => {
    await create('Meeting')
    // The provider moves the meeting to 02:00 UTC, and the page, which still shows midnight,
    // changes the description alone. Both must last: the old start may not go back along with the
    // description.
    there('Meeting').put(hour(FEBRUARY + 7_200_000))
    await change('Meeting', `description: 'Bring the plans'`)
    await expect.poll(pending).toEqual([])
    await sync(source)
    const shown = `caldavData.events.find(({ title }) => title === 'Meeting')`
    expect(await web.run(`return ${shown}`)).toMatchObject({
      description: 'Bring the plans',
      dtStart: FEBRUARY + 7_200_000,
    })

    // A dialog that has been open since before a sync.
    await web.run(`globalThis.inDialog = { ...${shown} }`)
    there('Meeting').put({ location: source === 'google' ? 'Paris' : { displayName: 'Paris' } })
    await sync(source)
    // The copy is older than 'Paris' and is saved whole. Only its times differ from what the
    // dialog was opened with, so they count as the change, and the lack of a place doesn't.
    await web.run(`await calendarCache.updateEvent({ ...inDialog, dtStart: ${FEBRUARY}, dtEnd: ${FEBRUARY} })`)
    await expect.poll(pending).toEqual([])
    await sync(source)
    expect(await web.run(`return ${shown}`)).toMatchObject({ location: 'Paris', dtStart: FEBRUARY })
  })

  test('a change whose answer is lost undoes nothing that was changed there after it', async () => {
    await create('First')
    await loseNextReply('PUT', 'PATCH')
    await change('First', `title: 'Second'`)
    await web.page.waitForFunction('isLost')
    // `there` finds 'Second' because the update has reached the provider. The page knows nothing
    // of that and still has it to send, but sending it again as it is would undo the newer
    // 'Third'.
    there('Second').put(source === 'google' ? { summary: 'Third' } : { subject: 'Third' })
    await sync(source)
    await expect.poll(pending).toEqual([])
    await sync(source)
    const titles = `return caldavData.events.flatMap(({ title }) => (/First|Second|Third/.test(title) ? title : []))`
    expect(await web.run(titles)).toEqual(['Third'])
    await web.run(`calendarCache.deleteEvent(caldavData.events.find(({ title }) => title === 'Third'))`)
    await expect.poll(pending).toEqual([])
  })

  test("after a refused change the event follows its provider's again, to its end", async () => {
    await create('Theirs')
    const id = there('Theirs').event.id!
    const [calendarId, base] =
      source === 'google' ? ['ann@google.example', '/calendar/v3/calendars'] : ['AAMkAGI2=', '/v1.0/me/calendars']
    // A 403 without a reason is a refusal for good, so nothing stays pending and 'Mine' lives on
    // in this page alone. A sync that finds the provider's event unchanged leaves it so; once that
    // event is moved, its version takes over and 'Theirs' is back.
    web.cloud.tell([base, ...[calendarId, 'events', id].map(encodeURIComponent)].join('/'), { status: 403, body: '' })
    await change('Theirs', `title: 'Mine'`)
    await expect.poll(pending).toEqual([])
    await sync(source)
    const titles = `return caldavData.events.flatMap(({ title }) => (/Mine|Theirs/.test(title) ? title : []))`
    expect(await web.run(titles)).toEqual(['Mine'])
    there('Theirs').put(hour(FEBRUARY + 7_200_000))
    await sync(source)
    expect(await web.run(titles)).toEqual(['Theirs'])

    // The first refusal has used up its answer, so another is prepared. This time the event is
    // deleted there, which must also end the version kept here.
    web.cloud.tell([base, ...[calendarId, 'events', id].map(encodeURIComponent)].join('/'), { status: 403, body: '' })
    await change('Theirs', `title: 'Mine'`)
    await expect.poll(pending).toEqual([])
    web.cloud[source === 'google' ? 'google' : 'graph'].events.delete(id)
    await sync(source)
    expect(await web.run(titles)).toEqual([])
  })
})

test("a tab's sync shows what another tab has stored", async () => {
  const other = await web.browser.newPage()
  await other.goto(web.page.url())
  await other.waitForFunction('globalThis.clientOf')
  await web.page.bringToFront()
  const { id } = web.cloud.google.store({ summary: 'News', ...hour(FEBRUARY) })
  await sync('google')
  // The first tab has already stored the change in the database that the two share, so this tab's
  // sync may find nothing new at Google. It has to load the stored events all the same, or its own
  // list would stay old.
  const isShown = () =>
    other.evaluate(`clientOf('google').syncByAccount().then(() => caldavData.events.some((e) => e.title === 'News'))`)
  expect(await isShown()).toBe(true)
  web.cloud.google.events.delete(id!)
  await sync('google')
  expect(await isShown()).toBe(false)
  await other.close()
})

test.each([
  ['changed', `caldavData.updateEvent({ ...added, title: 'Here' })`],
  ['deleted', `caldavData.deleteEvent(added)`],
])('an event that is %s here while another tab changes it keeps the change of that tab', async (_, change) => {
  await web.run(`const { id } = caldavData.calendars.find(({ source }) => source === 'google')
    await caldavData.addEvent((globalThis.added = { calendarId: id, title: 'First', dtStart: 1e12, dtEnd: 1e12 }))`)
  await expect.poll(pending).toEqual([])
  const other = await web.browser.newPage()
  await other.goto(web.page.url())
  await other.waitForFunction('globalThis.clientOf')
  await web.page.bringToFront()
  // Google carries out the PUT or DELETE, but this tab is kept waiting for the reply. A `release`
  // left by an earlier test is removed first, or the wait below would end too soon.
  await web.run(`const plain = fetch
    delete globalThis.release
    globalThis.fetch = async (url, request) => {
      const reply = await plain(url, request)
      if (!['PUT', 'DELETE'].includes(request.method)) return reply
      globalThis.fetch = plain
      return new Promise((resolve) => (globalThis.release = () => resolve(reply)))
    }
    await ${change}`)
  await web.page.waitForFunction('globalThis.release')
  // It can't send the change by itself.
  await other.evaluate(`globalThis.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
    caldavData.updateEvent({ ...caldavData.events.find(({ title }) => title === 'First'), title: 'There' })`)
  await other.close()
  // The title 'There' now lies only in the shared database, as its tab is closed. The reply that
  // arrives here belongs to the older state, so it must not settle the row: the title has yet to
  // go out, and after a DELETE that takes a new event at Google.
  await web.run('release()')
  await sync('google')
  await expect.poll(pending).toEqual([])
  const found = () => [...web.cloud.google.events.values()].filter(({ summary }) => summary === 'There')
  expect(found()).toHaveLength(1)
  await sync('google')
  await web.run(`caldavData.deleteEvent(caldavData.events.find(({ title }) => title === 'There'))`)
  await expect.poll(found).toEqual([])
})

test('an account that is deleted in another tab stays deleted', async () => {
  const other = await web.browser.newPage()
  await other.goto(web.page.url())
  await other.waitForFunction('globalThis.clientOf')
  await other.evaluate(`caldavDB.deleteAccount(clientOf('exchange').account)`)
  await other.close()
  // This page still holds a client for the deleted account. Its sync has to end in an error,
  // without writing the account or its calendars back. The two calendars left are those of Feishu
  // and Google.
  expect(await sync('exchange')).toContain('deleted')
  expect(await web.run('return (await caldavDB.getAccountList()).map(({ source }) => source)')).not.toContain(
    'exchange',
  )
  expect(await web.run('return (await caldavDB.getCalendarList()).length')).toBe(2)
})

test('a sync is stored whole or not at all', async () => {
  // A function can't be copied into the browser's database, so storing the event fails. The
  // calendar of the same batch must then go too: 'new' leads to no account, and the count is still
  // 2.
  const outcome = await web.run(`
    const none = { calendarEditList: [], calendarDeleteList: [], eventEditList: [], eventDeleteList: [] }
    const changes = { ...none, calendarAddList: [{ accountURL: 'new' }], eventAddList: [{ content: () => {} }] }
    return [await caldavDB.handleMany(changes).catch(String), await caldavDB.getAccountIdByCalendarId('new'), (await caldavDB.getCalendarList()).length]`)
  expect(outcome).toEqual([expect.stringContaining('transaction error: '), null, 2])
})

test('the calendars are there after a reload, and gone for another user', async () => {
  // The same user finds the stored calendars again once the page has loaded anew. For bob both
  // lists are empty: what one user has stored must not be read for another.
  await web.visit('ann')
  expect(await shown('feishu')).toEqual(['Planning 5'])
  await web.visit('bob')
  expect(await web.run('return [await caldavDB.getAccountList(), await caldavDB.getEventListNoCalendar()]')).toEqual([
    [],
    [],
  ])
})
