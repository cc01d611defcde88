/** Outside calendars on the desktop: the sign-in window, the tables, the sync service, and changes sent to Google. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { PORTS } from '../src/base/common/ports'
import { cloudAnswers } from '../stand-ins/cloud'
import { CALDAV_PASSWORD } from '../stand-ins/cloud/caldav'
import { makeDatabases } from '../stand-ins/databases'
import { startSyncService, type StandInSyncService } from '../stand-ins/sync-service'
import { shows, startAmongStandIns, type World } from './connected-program'
import { testInTurn } from './in-turn'
import { clickButton, clickRow, consent, daysOf, isTold, january, logInToCaldav } from './outside-steps'

/**
 * Relative to the working directory, so the tests must run from the project's root, after a build.
 */
const ASSETS = 'dist/pages/assets'

// Exchange series are expanded in the computer's zone.
vi.stubEnv('TZ', 'Asia/Shanghai')

let world: World
let service: StandInSyncService

/** No screen shows events, so the test plays the views: it finds the events and the bus among the built modules. */
async function expose(name: string, marker: string, member: string) {
  // The marker must be a text that stands in the built code. A chunk that merely mentions it
  // matches too, which is why several files may be imported.
  const files = readdirSync(ASSETS).filter(
    (file) => file.endsWith('.js') && readFileSync(join(ASSETS, file), 'utf8').includes(marker),
  )
  // Importing an address that the page has already loaded gives the running module, so the test
  // shares its state instead of getting a second copy. The first exported value with the member
  // wins; without one the global is undefined, and only a later `run` fails. `void` keeps the
  // value from being sent back to the test.
  await world.page.evaluate(`Promise.all(${JSON.stringify(files)}.map((file) => import('/assets/' + file)))
    .then((modules) => void (globalThis.${name} = modules.flatMap(Object.values).find((value) => value?.${member})))`)
}

/**
 * The order matters: the data folder is known only once the program runs, the service starts on
 * the databases made there, and it has the cloud's address before the calendars open.
 */
async function start() {
  world = await startAmongStandIns()
  const folder = join(world.program.data, 'brolane', 'database')
  makeDatabases(folder)
  service = await startSyncService(PORTS.syncService, folder)
  service.outsideAccounts.cloud = world.cloud.url
  await openCalendars()
}
// Either may be unset if `start` failed halfway. The tests build on what earlier ones left: the
// 'Lunch 7' of one test is still expected in the next.
testInTurn(start, () => Promise.all([world?.stop(), service?.stop()]))

/**
 * A reload takes the exposed globals with it, so a test that reloads has to expose them anew, here
 * or by itself. The bus must be there before the `emit`, and the dialog must be open before its
 * page is switched.
 */
async function openCalendars() {
  await expose('caldavData', 'updateCalendarVisible', 'setCaldavData')
  await expose('eventBus', 'callsLeft', 'emit')
  await world.click('Settings')
  await world.page.waitForSelector('.settings-dialog')
  await run(`eventBus.emit('switch_menu_page', { name: '日历', key: 'calendar' })`)
  await clickRow(world.page, '日程导入与管理')
}

/**
 * The body becomes that of an async function: it may await, and needs a `return` to give a value,
 * which must be serializable.
 */
const run = <T>(body: string) => world.page.evaluate(`(async () => { ${body} })()`) as Promise<T>
const shown = (source: string) => daysOf(world.page, source)
/**
 * JSON is valid source, so the text can be pasted into a `run` body and spread there. The index
 * follows the order of starts: among 'Team 4', 'Lunch 5', 'Weekly, moved 19' and 'Team 25', index
 * 2 is the moved one.
 */
const occurrence = async (at: number) => JSON.stringify((await january(world.page, 'google'))[at])
const back = (label: string) => world.page.locator(`.breadcrumb ::-p-text(${label})`).click()
/**
 * An event without a summary is listed by its status. Sorting goes by character code, so
 * 'cancelled' comes after the capitalised titles.
 */
const atGoogle = () =>
  [...world.cloud.google.events.values()].map(({ summary, status }) => summary ?? status).toSorted()

test('accounts are signed in to in a window of their own, once each, and the sync service reads them', async () => {
  const { page } = world
  // Neither a closed window nor a refusal may stand in the way of a new attempt: the third consent
  // still has to bring the events.
  await consent(page, () => clickRow(page, 'Exchange账号导入'), 'close')
  await consent(page, () => clickRow(page, 'Exchange账号导入'), 'Decline')
  await consent(page, () => clickRow(page, 'Exchange账号导入'))
  await expect.poll(() => shown('exchange')).toHaveLength(4)
  await consent(page, () => clickRow(page, 'Exchange账号导入'))
  await isTold(page, '该账号已添加')

  await consent(page, () => clickRow(page, '钉钉账号导入'))
  await expect.poll(() => shown('dingtalk')).toEqual(['Planning 5'])
  await clickRow(page, '邮箱账号导入')
  await consent(page, () => page.locator('::-p-xpath(//h4[.="Google"])').click())
  await expect.poll(() => shown('google')).toEqual(['Weekly 4', 'Lunch 5', 'Weekly, moved 19', 'Weekly 25'])
  // Only the program's own page is left, so each sign-in window has closed.
  await expect.poll(async () => (await page.browser().pages()).length).toBe(1)
})

test("a series and its changed occurrence share a row, yet neither's change harms the other at Google", async () => {
  // The change starts from the occurrence on the 4th and renames the 25th as well, while the moved
  // one on the 19th keeps its own title.
  await run(`await caldavData.updateEvent({ ...${await occurrence(0)}, title: 'Team' })`)
  await expect.poll(atGoogle).toEqual(['Lunch', 'Team', 'Weekly, moved', 'cancelled'])
  await run('await caldavData.setCaldavData()')
  expect(await shown('google')).toEqual(['Team 4', 'Lunch 5', 'Weekly, moved 19', 'Team 25'])

  await run(`await caldavData.updateEvent({ ...${await occurrence(2)}, title: 'Special' })`)
  // Index 3 is still the 25th, since the change before it altered a title and no start.
  await run(`caldavData.deleteChildEvent(${await occurrence(3)}, Date.parse('2027-01-25T02:00Z'))`)
  await expect.poll(atGoogle).toEqual(['Lunch', 'Special', 'Team', 'cancelled', 'cancelled', 'cancelled'])

  await clickRow(world.page, 'ann@google.example')
  await clickButton(world.page, '立即同步')
  await isTold(world.page, '同步成功')
  await expect.poll(() => shown('google')).toEqual(['Team 4', 'Lunch 5', 'Special 19'])
})

test('of a change that has waited for the next start, only the changed field is sent', async () => {
  const { page, cloud } = world
  // Hides the outer function of the same name: here it is the stored event itself, looked up at
  // each call because `store` may replace it.
  const atGoogle = () => cloud.google.events.get('lunch')!
  // `changes` is source text that follows the spread, so its fields win. The event is found by its
  // title and must still be called 'Lunch'.
  const change = (changes: string) =>
    run(`await caldavData.updateEvent({ ...caldavData.events.find(({ title }) => title === 'Lunch'), ${changes} })`)
  const path = '/calendar/v3/calendars/ann%40google.example/events/lunch'
  cloud.tell(path, cloudAnswers.broken)
  await change(`description: 'Bring the plans'`)
  await isTold(page, 'google服务器内部错误')
  // Google's event moves to the 7th while the copy here still says the 5th. Sending the whole copy
  // would move it back; sending the description alone leaves the 7th.
  cloud.google.store({ ...atGoogle(), start: { date: '2027-01-07' }, end: { date: '2027-01-08' } })
  // The reload drops what the page held in memory, so the waiting change has to come from storage.
  await page.reload()
  await openCalendars()
  await clickRow(page, 'ann@google.example')
  await clickButton(page, '立即同步')
  await expect.poll(atGoogle).toMatchObject({ description: 'Bring the plans', start: { date: '2027-01-07' } })

  // A refused change gives way to the provider's event.
  cloud.tell(path, { status: 403, body: '' })
  await change(`title: 'Refused'`)
  await isTold(page, 'Google日程保存失败')
  await clickButton(page, '立即同步')
  // 'Refused' is gone again, and the day is Google's.
  await expect.poll(() => shown('google')).toEqual(['Team 4', 'Lunch 7', 'Special 19'])
})

test('a new event that was on its way when the program ended stands here once', async () => {
  const { page } = world
  // The request reaches Google, but its reply never gets to the page, which thus can't learn that
  // the event was stored. The adding isn't awaited, as it may never finish. The reload below also
  // removes this `fetch`.
  await run(`const plain = fetch
    globalThis.fetch = (...request) => plain(...request).then((reply) => (reply.url.includes('/events') ? new Promise(() => {}) : reply))
    const { id } = caldavData.calendars.find(({ source }) => source === 'google')
    const dtStart = Date.parse('2027-01-08')
    void caldavData.addEvent({ calendarId: id, title: 'New', dtStart, dtEnd: dtStart, allDay: true })`)
  // Reloading earlier could cut off the request before Google has the event.
  await expect.poll(atGoogle).toContain('New')
  await page.reload()
  await openCalendars()
  await clickRow(page, 'ann@google.example')
  await clickButton(page, '立即同步')
  await isTold(page, '同步成功')
  await run('await caldavData.setCaldavData()')
  expect(await shown('google')).toEqual(['Team 4', 'Lunch 7', 'New 8', 'Special 19'])
  await run(`caldavData.deleteEvent(caldavData.events.find(({ title }) => title === 'New'))`)
  await expect.poll(atGoogle).not.toContain('New')
})

test("a Google calendar's colour and visibility reach Google", async () => {
  const { page, cloud } = world
  await clickRow(page, '同步的日程类型')
  await page.locator('.calendars__edit').click()
  await page.locator('.type-form__color').click()
  await clickButton(page, '完成')
  await expect.poll(() => cloud.google.calendar.backgroundColor).toBe('#ac725e')
  await clickRow(page, 'ann@google.example')
  await expect.poll(() => cloud.google.calendar.selected).toBe(false)
  // The reminders are still there, so changing colour and visibility hasn't overwritten the
  // calendar's other fields.
  expect(cloud.google.calendar.defaultReminders).toHaveLength(1)
  await expect.poll(() => shown('google')).toEqual([])
})

test("a sync waits for its own account's report; a revoked token asks for a login; a deleted account's events go", async () => {
  const { page, cloud } = world
  await back('日程导入与管理')
  await clickRow(page, 'ann@exchange.example')
  const { receive } = service.outsideAccounts
  // Each incoming frame first sets off an end report for another account, which the waiting sync
  // must not take for its own. Its 'Basic leaked' also serves the last test, which would find it
  // in a log or database.
  service.outsideAccounts.receive = (frame) => {
    service.send(
      1,
      'SYNC_ACCOUNT_END',
      JSON.stringify({ account: { _id: 2, authorization: 'Basic leaked' }, result: 1 }),
    )
    // Taken out of its object, the function has lost its `this`, so it is passed here.
    return receive.call(service.outsideAccounts, frame)
  }
  cloud.graph.oauth.revoke()
  await clickButton(page, '立即同步')
  await isTold(page, '服务器异常，同步失败')
  // A failed sync leaves the events that were read before.
  expect(await shown('exchange')).toHaveLength(4)
  await consent(page, () => clickButton(page, '重新登录'))
  await isTold(page, '登录成功')
  await clickButton(page, '立即同步')
  await isTold(page, '同步成功')

  await clickButton(page, '删除账号')
  await clickButton(page, '删除')
  await expect.poll(() => shown('exchange')).toEqual([])
  await shows(page, '.accounts .list-item:has(bdi) h4', ['钉钉日程（u_ann）', 'ann@google.example'])
})

test('a CalDAV account that must log in again opens its form, also while the settings are closed', async () => {
  const { page } = world
  await clickRow(page, 'CalDAV账号导入')
  await logInToCaldav(page, 'ann', CALDAV_PASSWORD, 'https://dav.example')
  await expect.poll(() => shown('caldav')).toEqual(['Planning 5'])
  // The account added last stands at the end of the list.
  const { _id } = await run<{ _id: number }>('return caldavData.syncList.accounts.at(-1)')
  await page.reload()
  // `openCalendars` isn't called here, because the settings must stay closed; only the events are
  // exposed.
  await expose('caldavData', 'updateCalendarVisible', 'setCaldavData')
  await expect.poll(() => shown('caldav')).toEqual(['Planning 5'])
  service.send(1, 'THIRDPARTY_TOKEN_EXPIRE', JSON.stringify({ account: { _id } }))
  await clickButton(page, '重新登录')
  // Without an address the helper leaves that field of the form as it is.
  await logInToCaldav(page, 'ann', CALDAV_PASSWORD)
  await isTold(page, '登录成功')
})

test('nothing waits for a sync service that is down', async () => {
  const { page } = world
  await service.stop()
  await clickRow(page, 'CalDAV账号导入')
  await logInToCaldav(page, 'bob', CALDAV_PASSWORD, 'https://dav.example')
  await clickRow(page, 'CalDAV账号（bob）')
  await clickButton(page, '立即同步')
  await isTold(page, '服务器异常，同步失败')
  // The next test clicks an import row, which is on this page.
  await back('日程导入与管理')
})

test("a sign-in page that can't be reached says so", async () => {
  await world.cloud.stop()
  await clickRow(world.page, 'Exchange账号导入')
  await isTold(world.page, '添加失败')
})

// Has to run last, since it searches what all the other tests have written.
test('no log and no database holds a token or a password', () => {
  const files = [join('halvorn', 'log'), 'brolane']
    .flatMap((folder) => readdirSync(join(world.program.data, folder), { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
  // Latin-1 gives one character for each byte, so binary databases can be searched like text.
  const holdsSecret = (text: string) => /(?:access|refresh)-[\da-f]{8}|Basic \w/.test(text)
  // Guards against passing merely because hardly any files were found.
  expect(files.length).toBeGreaterThan(2)
  expect(files.filter(({ parentPath, name }) => holdsSecret(readFileSync(join(parentPath, name), 'latin1')))).toEqual(
    [],
  )
})
