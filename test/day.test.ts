/**
 * A day with the program: every feature in turn, in one run, from the first start to the quit and the next start. The
 * features' own tests go into the details; this one shows that they are one program.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, globSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Page } from 'puppeteer-core'
import { afterEach, expect, test } from 'vitest'
import { PORTS } from '../src/base/common/ports'
import { Note_DB } from '../src/data/main/database-names'
import { PASSWORD } from '../stand-ins/cloud/account'
import { CALDAV_PASSWORD } from '../stand-ins/cloud/caldav'
import { makeDatabases } from '../stand-ins/databases'
import type { StandInPhone } from '../stand-ins/phone'
import { startSyncService, type StandInSyncService } from '../stand-ins/sync-service'
import { shows, startAmongStandIns, type World } from './connected-program'
import { HELPER_STAND_INS, isRunning, tellHelper } from './helper-programs'
import { clickRow, logInToCaldav } from './outside-steps'
import { Program, until, WAIT_MS } from './program'

const DAY_MS = 600_000
const NOTE = 'Take the early train'
const PICTURE = resolve('src/data/files/fixtures/orientation-1.jpg')
const CONNECTED = 'Stand-in T1 Wi-Fi connection 2.4G Disconnect'
const PROTECTION = '[aria-label^="Mobile mirroring protection"]'

/** These two are written at the error level in every run, and report no failure (null: the quit ended the tool). */
const ROUTINE_LINES = /connect syncService init$|\[Tamberlin reset and code\]:(0|null) /

let world: World
/**
 * Points to the page of the program that runs now. The helpers read it when they are called, so
 * they go on working after the restart.
 */
let page: Page
let sync: StandInSyncService
let phone: StandInPhone
let nextRun: Program | undefined

// After each try: the next one needs the same ports.
afterEach(async () => {
  await nextRun?.end()
  nextRun = undefined
  await Promise.all([world?.stop(), sync?.stop()])
})

test('a day with the program', { timeout: DAY_MS }, async () => {
  // The steps build on one another: a step begins on the screen where the one before it ended, and
  // the download has to precede the quit, because the next start installs what lies ready.
  await startForTheFirstTime()
  await signIn()
  await connectAndMirror()
  await changeSetting()
  await coordinate()
  const received = await receiveFile()
  const note = await writeNote()
  await addCaldavAccount()
  await loseAndRegainPhone()
  await downloadUpdate()
  await signOut()
  await quit()
  await installUpdate()

  await findEverythingAgain(note, received)
  const log = allLogs()
  expect(log.filter((line) => line.includes('[ERROR]') && !ROUTINE_LINES.test(line))).toEqual([])
  for (const secret of secrets()) expect(log.filter((line) => line.includes(secret))).toEqual([])
})

async function startForTheFirstTime() {
  // The undefined LoginDevice overwrites the default false, and JSON leaves undefined keys out, so
  // the store file is written without it.
  world = await startAmongStandIns({
    ownPhones: true,
    // Without the switch that other tests set: automatic connection is on, as it is for a new user.
    stored: { LoginDevice: undefined },
    env: HELPER_STAND_INS,
    // Runs before the program starts, which therefore finds its databases and the sync service in
    // place.
    async prepare(data) {
      const folder = join(data, 'brolane', 'database')
      makeDatabases(folder)
      sync = await startSyncService(PORTS.syncService, folder)
    },
  })
  sync.outsideAccounts.cloud = world.cloud.url
  usePageOf(world.program)
}

async function signIn() {
  await press('.center__sign-in')
  await page.waitForSelector('.login-main:not(.login-main--waiting)')
  const site = await page.waitForFrame((frame) => frame.url().includes('#/login'))
  // The password is sent only after the page has filled in this field. requestSubmit, unlike
  // submit, sets off the form's submit handlers.
  await site.waitForFunction(`document.getElementById('kelvarosSuite_device_info')?.value`)
  await site.evaluate(`form.password.value = '${PASSWORD}'; form.requestSubmit()`)
  await page.waitForSelector('.login-dialog', { hidden: true })
  await page.waitForSelector('.home__header ::-p-text(Ann)')
}

async function connectAndMirror() {
  phone = await world.bringPhone()
  await isConnectedAndMirrored()
}

/** The account's phone needs no click for either. */
async function isConnectedAndMirrored() {
  await shows(page, '.device-row', [CONNECTED])
  await until(() => isRunning('lumaro'), 'the mirroring program')
}

async function changeSetting() {
  // The first value has to be there and true before the switch is used. Otherwise the false
  // awaited below might not come from the click.
  await until(() => phone.facts.privacyProtect, 'the first setting')
  await world.click('Settings')
  await press(`.el-switch:has(${PROTECTION})`)
  await until(() => phone.facts.privacyProtect === false, 'the phone to hear of the change')
  await closeSettings()
}

async function coordinate() {
  await press('.device-row [role=link]')
  await shows(page, '.feature-button', ['Turn off Screen Mirroring', 'Turn on collaboration'])
  // By keyboard: the card may still move as the phone's facts arrive.
  await page.focus('.coordination-card .feature-button')
  await page.keyboard.press('Enter')
  await world.click('开启键鼠协同', '.coordination-box')
  await world.click('Got it', '.guide')
  await shows(page, '.guide', [])
  await press('.connection-dialog__close')
  await shows(page, '.connection-dialog', [])
  // Both labels have turned round: collaboration takes the place of mirroring instead of running
  // beside it.
  await shows(page, '.feature-button', ['Turn on Screen Mirroring', 'Turn off collaboration'])
  expect(await tellHelper('vuzuvedod', 'coordination')).toMatchObject({ layout: { length: 2 } })
}

async function receiveFile() {
  const path = await tellHelper<string>('xdfs', 'receive', 'report.txt')
  await world.click('File transfer history')
  await shows(page, '.record__details', ['1.50KB | From Stand-in T1'])
  await press('.el-dialog:has(.records) .el-dialog__headerbtn')
  await shows(page, '.records', [])
  await world.click('Back', '.device-card')
  return path
}

/** Returns the note's guid. */
async function writeNote() {
  await openFromTestPage('笔记编辑器')
  const paper = await editorFrame()
  // Nothing is clicked first, so the editor must have taken the keyboard focus by the time its
  // toolbar is visible.
  await page.keyboard.type(NOTE)
  // The wait for the file chooser starts before the click, or its opening could be missed.
  const [chooser] = await Promise.all([page.waitForFileChooser(), press('[role=toolbar] [aria-label="Picture"]')])
  await chooser.accept([PICTURE])
  await paper.waitForSelector('.plugin-image:not(.prehide, .load-error)')
  await press('[role=toolbar] [aria-label="Reminder"]')
  await world.click('OK', '.el-popover')
  await page.waitForSelector('.el-popover', { hidden: true })
  await world.click('Back', '.note-editor')
  await page.waitForSelector('.note-editor', { hidden: true })

  const notes = () => rows(Note_DB, 'SELECT guid, alarmTime FROM Note WHERE alarmTime > 0')
  await expect.poll(notes).toHaveLength(1)
  const [note] = notes()
  // The reminder lives in two databases: the start in the calendar's events has to equal the
  // note's alarmTime.
  await expect.poll(reminders).toEqual([{ noteGuid: note!.guid, dtStart: note!.alarmTime }])
  return String(note!.guid)
}

async function addCaldavAccount() {
  await openCalendarAccounts()
  await clickRow(page, 'CalDAV账号导入')
  await logInToCaldav(page, 'ann', CALDAV_PASSWORD, 'https://dav.example')
  await page.waitForSelector('.accounts ::-p-text(上次同步时间)')
  await closeSettings()
}

async function loseAndRegainPhone() {
  await phone.close()
  await shows(page, '.device-row', [])
  await phone.joinNetwork()
  await isConnectedAndMirrored()
}

/** The installation is put off until the next start. */
async function downloadUpdate() {
  world.cloud.updates.offer = 'optional'
  await world.click('Settings')
  await world.click('Version info', '.settings-dialog nav')
  // Until the page's own check has answered, a click only checks again.
  await press('.renew__button:has(.renew__dot)')
  await world.click('Update', '.update')
  await shows(page, '.update h2', ['v2.0.0 download complete'])
  await world.click('Not now', '.update')
  await shows(page, '.update h2', [])
  await closeSettings()
}

async function signOut() {
  await world.click('Ann', '.home__header')
  await world.click('Sign out', '.account-panel')
  await world.click('Sign out', '.message-box')
  await page.waitForSelector('.center__sign-in')
  await until(() => phone.sockets.size === 0, 'the phone to be let go')
}

async function quit() {
  const { program } = world
  // Listed before the quit: once the program is gone, its children have another parent and can no
  // longer be found from its pid.
  const started = descendantsOf(program.child.pid!)
  // An empty list would let the check after the quit pass without proving anything.
  expect(started.map(({ command }) => command).join()).toContain('helper-program')
  await program.shown('tray', 'menu', 1, 'click')
  expect(await program.exited).toBe(0)
  await expect.poll(() => processes().filter(({ pid }) => started.some((each) => each.pid === pid))).toEqual([])
}

/** This start only hands over to the installer, which a script plays. */
async function installUpdate() {
  const [installer, record] = [inData('installer.cjs'), inData('installed')]
  // Plays the installer: it adds its command line to the record file. JSON.stringify makes a valid
  // string literal of the path, even with backslashes.
  writeFileSync(installer, `require('fs').appendFileSync(${JSON.stringify(record)}, process.argv.join(' '))`)
  const env = { TOLVANE_CLOUD_STAND_IN: world.cloud.url, TOLVANE_HELPER_STAND_IN: installer }
  expect(await Program.run({ data: inData(), env }).exited).toBe(0)
  // Polled, because the installer is a process of its own and may write after the program has
  // exited.
  await expect.poll(() => readFileSync(record, 'utf8')).toContain('Tolvane-Setup-2.0.0.exe')
  world.cloud.updates.offer = 'none'
}

async function findEverythingAgain(note: string, received: string) {
  const env = { TOLVANE_CLOUD_STAND_IN: world.cloud.url, ...HELPER_STAND_INS }
  nextRun = await Program.start({ data: inData(), env })
  usePageOf(nextRun)
  await page.waitForSelector('.center__sign-in')
  expect(existsSync(received)).toBe(true)

  await press('button::-p-text(Settings)')
  await page.waitForSelector(`${PROTECTION}[aria-checked=false]`)
  await closeSettings()
  await openCalendarAccounts()
  await shows(page, '.accounts .list-item:has(bdi) h4', ['CalDAV账号（ann）'])
  await closeSettings()

  await page.evaluate(`location.hash = '/note/editor?guid=${note}'`)
  const paper = await editorFrame()
  await paper.waitForSelector(`::-p-text(${NOTE})`)
  // naturalWidth stays 0 until the picture has loaded, and for a broken one, so a mere img element
  // is not enough.
  await paper.waitForFunction(`document.querySelector('.plugin-image img')?.naturalWidth`)
  await expect.poll(reminders).toMatchObject([{ noteGuid: note }])
  // Ended here and not just after the test, so that the logs are finished when they are read.
  await nextRun.end()
}

/** Every secret of the day, as its other holder knows it. */
function secrets(): string[] {
  const { account, requests } = world.cloud
  const tickets = requests.flatMap(({ query }) => query.ticket ?? [])
  const startMessage = phone.frames.find((frame) => frame.includes('"pcInfo"'))!
  // The frame may have a word in front of its JSON, so it is parsed from the first brace on.
  const { key, iv } = JSON.parse(startMessage.slice(startMessage.indexOf('{'))).data.pcInfo
  // The two passwords are words that logs hold anyway: the program's name, and part of the phone's id.
  const passwords = [`"${PASSWORD}"`, `"${CALDAV_PASSWORD}"`, btoa(`ann:${CALDAV_PASSWORD}`)]
  // The base64 of user and password is the form in which basic authorization sends them, so it
  // would give the password away just as well.
  return [...account.tokens, ...tickets, key, iv, ...passwords]
}

function allLogs(): string[] {
  const files = globSync(inData('halvorn', 'log', '**', '*.log'))
  // Logs of both kinds must have been found, in either order. Without files, the searches for
  // errors and secrets would pass on nothing.
  expect(files.join()).toMatch(/main-.*render-|render-.*main-/)
  return files.flatMap((file) => readFileSync(file, 'utf8').split(/\r?\n/))
}

function usePageOf(program: Program) {
  page = program.page
  page.setDefaultTimeout(WAIT_MS)
}

const press = (selector: string) => page.locator(selector).click()
const inData = (...path: string[]) => join(world.program.data, ...path)
const reminders = () => rows('CalendarSync.db', 'SELECT noteGuid, dtStart FROM Events WHERE noteGuid IS NOT NULL')

function rows(file: string, sql: string) {
  // The using declaration closes the database when the function returns or throws. The timeout
  // waits for a lock, as the program may be writing to the same file.
  using database = new DatabaseSync(inData('brolane', 'database', file), { timeout: WAIT_MS })
  return database.prepare(sql).all()
}

async function closeSettings() {
  await press('.settings-dialog .settings__close')
  await shows(page, '.settings-dialog', [])
}

/** The editor and the calendar's settings have no entry on the start screen. */
async function openFromTestPage(link: string) {
  // Holding Shift during a double click on the name opens the list of test pages. Shift is
  // released before the link is pressed, which would otherwise count as a click with Shift.
  await page.keyboard.down('Shift')
  await page.locator('.home__name').click({ count: 2 })
  await page.keyboard.up('Shift')
  await press(`.test-pages ::-p-text(${link})`)
}

async function openCalendarAccounts() {
  await openFromTestPage('设置：日历')
  await clickRow(page, '日程导入与管理')
}

async function editorFrame() {
  await page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await page.$('.note-editor iframe'))!.contentFrame()
}

/** Without those that have ended and only wait to be collected. */
function processes() {
  // The equals signs leave out the headings. The args column comes last because it may contain
  // spaces, and the unlimited buffer keeps long command lines from ending the call with an error.
  const table = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,stat=,args='], { encoding: 'utf8', maxBuffer: Infinity })
  // A state beginning with Z is passed over: '412 1 Ss node a.js' gives pid 412, parent 1 and
  // command 'node a.js', while '413 412 Z node' gives nothing.
  return [...table.matchAll(/^ *(\d+) +(\d+) +[^Z\s]\S* +(.*)$/gm)].map(([, pid, parent, command]) => ({
    pid: Number(pid),
    parent: Number(parent),
    command,
  }))
}

/**
 * The table is taken once and handed down, so the levels agree on one moment. With 10 the parent
 * of 11 and 11 of 12, the result for 10 is 11 and 12, without 10 itself.
 */
function descendantsOf(pid: number, all = processes()): ReturnType<typeof processes> {
  return all.filter(({ parent }) => parent === pid).flatMap((child) => [child, ...descendantsOf(child.pid, all)])
}
