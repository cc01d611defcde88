/** Uses the calendar's settings as their user does, with the database and the sync service behind them. */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { PORTS } from '@/base/common/ports'
import { makeDatabases } from '../stand-ins/databases'
import { startSyncService, type StandInSyncService } from '../stand-ins/sync-service'
import { startCloud, type StandInCloud } from '../stand-ins/cloud'
import { shows } from './connected-program'
import { testInTurn } from './in-turn'
import { Program } from './program'

const DIALOG = '.settings-dialog'
let folder: string
let program: Program
let service: StandInSyncService
let cloud: StandInCloud

/**
 * The databases come first, since the service and the program both open that folder. The cloud
 * must be running before the program, which gets its address through the environment.
 */
async function start() {
  const data = mkdtempSync(join(tmpdir(), 'tolvane-test-'))
  folder = join(data, 'brolane', 'database')
  makeDatabases(folder)
  service = await startSyncService(PORTS.syncService, folder)
  cloud = await startCloud()
  program = await Program.start({ data, env: { TOLVANE_CLOUD_STAND_IN: cloud.url } })
  // The calendar's settings are reached by a double click on the name with Shift held. The key is
  // released at once, or the later clicks would carry it too.
  await program.page.keyboard.down('Shift')
  await program.page.locator('.home__name').click({ count: 2 })
  await program.page.keyboard.up('Shift')
  await program.page.locator('::-p-text(设置：日历)').click()
}
async function stop() {
  await program?.stop()
  await Promise.all([service?.stop(), cloud?.stop()])
}
testInTurn(start, stop)

/**
 * Looks inside the dialog's page only, so that the same words in the breadcrumb are not hit.
 * `goBackTo` is the counterpart for those.
 */
const click = (text: string) => program.page.locator(`${DIALOG} .settings__page ::-p-text("${text}")`).click()
const goBackTo = (text: string) => program.page.locator(`.breadcrumb__name::-p-text("${text}")`).click()
/**
 * The label sits on an element within the switch, so the switch is found by what it contains.
 */
const flip = (label: string) => program.page.locator(`.el-switch:has([aria-label="${label}"])`).click()

function readRow(file: string, sql: string) {
  // Waits up to five seconds for a lock held by the program or the service. The statement need not
  // be a query: a test below runs an update through it.
  const database = new DatabaseSync(join(folder, file), { timeout: 5000 })
  const row = database.prepare(sql).get()
  database.close()
  return row
}
const storedSettings = () => readRow('Config.db', 'SELECT * FROM SoftwareSet')

test('settings changed in quick succession are all stored, the last one as its page is left', async () => {
  await program.page.waitForSelector('[aria-label="显示周数"]')
  // The three clicks happen within one script, leaving no pause in which one change could be
  // stored before the next.
  await program.page.evaluate(`for (const label of ['显示天气信息', '智能解析日程', '显示周数'])
    document.querySelector('[aria-label="' + label + '"]').click()`)
  await click('时区优先')
  await flip('时区优先')
  await program.page.locator('[aria-label="时区"]').click()
  await program.page.locator(`${DIALOG} input:not([type=checkbox])`).fill('东京')
  await program.page.locator('[role=option]::-p-text(东京)').click()
  // Leaves the page right after the choice, so the time zone must be stored although its page is
  // gone.
  await goBackTo('日历')
  await shows(program.page, '.link-row__summary', ['东京标准(GMT+09:00)'])
  await expect.poll(storedSettings).toMatchObject({ calendarWeekOn: 1, timeZoneOn: 1, timeZoneType: 'Asia/Tokyo' })
  // These two switches are kept as JSON text in a single column, and have to survive the changes
  // made beside them.
  expect(JSON.parse(String(storedSettings()!.extData4))).toMatchObject({ weatherOn: true, analysisOn: false })
})

test('a default reminder is saved by its row, and by the way back', async () => {
  await click('默认提醒时间')
  await click('生日')
  await shows(program.page, '.breadcrumb__name', ['日历', '默认提醒时间', '生日'])
  // Choosing a row saves it and leads back to the list, where the next reminder is picked straight
  // away.
  await click('1天前/09:00')
  await click('倒数日')
  // Nothing was chosen on this page. Going back must still store the reminder it shows, which the
  // check of `countdownDay` below confirms.
  await goBackTo('默认提醒时间')
  await shows(program.page, '.link-row__summary', ['当天/09:00', '1天前/09:00', '2天前/09:00', '2天前/09:00'])
  // One day ahead is stored as 1440, its minutes: 24 × 60.
  await expect.poll(storedSettings).toMatchObject({
    birthday: '{"label":"1天前","value":1440,"calendarLabel":"生日","time":"09:00","desc":"1天前09:00"}',
    countdownDay: expect.stringContaining('2天前09:00'),
  })
  // Each test ends on the page from which the next one starts.
  await goBackTo('日历')
})

test('a help topic opens in a frame', async () => {
  await click('日程导入与管理')
  await click('使用帮助')
  await click('导入飞书日程')
  await shows(program.page, '.breadcrumb__name', ['日历', '日程导入与管理', '使用帮助', '飞书日程'])
  const frame = await program.page.waitForSelector('.help-page iframe', { visible: true })
  // The frame's page shows its own route as text, which proves that the right topic was loaded.
  await (await frame!.contentFrame())!.waitForSelector('::-p-text(#/calendar/lark)')
  await goBackTo('日程导入与管理')
})

test('schedule types that are renamed or deleted before they could be stored stay so', async () => {
  await click('本地日程类型')
  const nameField = program.page.locator('[placeholder="类型名称"]')
  const other = new DatabaseSync(join(folder, 'CalendarSync.db'), { timeout: 5000 })
  // Takes the database's write lock and keeps it until the commit below. Meanwhile the program
  // cannot store anything, so the list must show the changes from memory.
  other.exec('BEGIN IMMEDIATE')
  const names = ['个人', '工作', '生日', '纪念日', '倒数日', '笔记']
  const listed = (...added: string[]) => shows(program.page, '.types h4', [...names, ...added])
  // Ends with the new type's form open, ready to be renamed or deleted. In the list a new type
  // stands before the earlier ones: after Brief come Brief, Long.
  async function add(name: string, ...earlier: string[]) {
    await click('添加类型')
    await nameField.fill(name)
    await click('完成')
    await listed(name, ...earlier)
    await click(name)
  }
  await add('Short')
  await nameField.fill('Long')
  await click('完成')
  await listed('Long')
  await add('Brief', 'Long')
  await click('删除')
  await listed('Long')
  // Lets the waiting changes through. Of the three names only Long may reach the table: Short was
  // renamed and Brief deleted before either could be stored.
  other.exec('COMMIT')
  other.close()
  const stored = `SELECT json_group_array(displayName) AS names FROM Calendar WHERE accountName = 'Quor custom'`
  await expect.poll(() => readRow('CalendarSync.db', stored)).toEqual({ names: '["Long"]' })
  await listed('Long')
  await click('Long')
  await click('删除')
  await listed()
  await goBackTo('日程导入与管理')
})

test('a schedule type is added, renamed and deleted, and the cloud follows', async () => {
  const inCloud = () => [...service.calendar.cloud.values()].map(({ displayName }) => displayName)
  const nameField = program.page.locator('[placeholder="类型名称"]')
  await click('本地日程类型')
  await click('添加类型')
  // Finishing without a name must show the message and keep the form open.
  await click('完成')
  await shows(program.page, '.type-form__error', ['请输入日程类型'])
  await nameField.fill('  Sport ')
  await click('完成')
  // The spaces around the name are trimmed before it is stored.
  await expect.poll(() => [...service.calendar.cloud.values()]).toMatchObject([{ displayName: 'Sport', colorIndex: 2 }])

  // An event from the phone lands in the new type.
  const id = service.calendar.addEvent('Swim', Date.now())
  // The type just added has the highest id, so the event moves into it. Renaming the event
  // afterwards makes the service deal with it in its new type.
  readRow('CalendarSync.db', `UPDATE Events SET calendar_id = (SELECT MAX(_id) FROM Calendar) WHERE _id = ${id}`)
  service.calendar.renameEvent(id, 'Swimming')

  await click('Sport')
  await nameField.fill('Outdoors')
  await click('完成')
  // Two entries, the type and its event, and both bear the type's new name.
  await expect.poll(inCloud).toEqual(['Outdoors', 'Outdoors'])

  await click('Outdoors')
  await click('删除')
  await program.page.locator('::-p-text(所有与此类型关联的日程都将被删除。)').wait()
  // Enter confirms the warning. The event has to leave the cloud together with its type, hence the
  // empty list.
  await program.page.keyboard.press('Enter')
  await expect.poll(inCloud).toEqual([])
  await shows(program.page, '.types h4', ['个人', '工作', '生日', '纪念日', '倒数日', '笔记'])
})
