/** Uses the settings dialog as its user does, with a mirrored phone and the feedback server behind it. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { cloudAnswers } from '../stand-ins/cloud'
import type { StandInPhone } from '../stand-ins/phone'
import { shows, startAmongStandIns, textsOf, type World } from './connected-program'
import { HELPER_STAND_INS, tellHelper } from './helper-programs'
import { testInTurn } from './in-turn'
import { until } from './program'

/**
 * Lookups that start with this selector stay inside the dialog, so a like-named control of the
 * main window behind it can't be hit.
 */
const DIALOG = '.settings-dialog'

let world: World
let phone: StandInPhone
/**
 * The phone has to be connected before the dialog opens, because the tests read from `phone.facts`
 * what a switch in the dialog has caused there.
 */
async function start() {
  // With the word 'no' stored for the protection, the first test still expects the phone to have
  // been told `true`, so the word must not pass for a switch that is off.
  const stored = { mirrorPrivacyProtect: 'no', no_audioStorage: 7 }
  world = await startAmongStandIns({ signedIn: true, stored, env: HELPER_STAND_INS })
  phone = await world.bringPhone()
  await world.page.locator('.device-row button').click()
  // The fact is undefined until the phone has been told a value. `false` would end the wait too,
  // as it shows a working connection just as well.
  await until(() => phone.facts.privacyProtect !== undefined, 'the connection')
  await shows(world.page, '.connection-dialog', [])
  await world.click('Settings')
}
// The `?.` covers a start that failed before `world` was set.
testInTurn(start, () => world?.stop())

/**
 * The path is worked out at each call, so it follows the `world` of the moment.
 */
const inData = (...path: string[]) => join(world.program.data, ...path)
const stored = () => JSON.parse(readFileSync(inData('halvorn', 'store.json'), 'utf8'))
/**
 * Matches the beginning of the label only, so a label may go on after it. The text stands in
 * quotes within the selector, which lets 'Q&A #1' through but would break on a double quote.
 */
const labelled = (label: string) => world.page.locator(`${DIALOG} [aria-label^="${label}"]`)
/**
 * Clicks the switch around the labelled element, not that element itself.
 */
const flip = (label: string) => world.page.locator(`.el-switch:has([aria-label^="${label}"])`).click()
const isTold = (text: string) => world.page.waitForSelector(`.el-message ::-p-text(${text})`)

/**
 * Waits for the breadcrumb and then for the leaving page to be gone. While the old page fades,
 * both are in the document, and a lookup by label could still find a control of the old one.
 */
async function open(row: string) {
  await world.click(row, `${DIALOG} nav`)
  await shows(world.page, `${DIALOG} .breadcrumb`, [row])
  await until(async () => (await world.page.$$('.settings-page-leave-active')).length === 0, 'the old page to fade')
}

/**
 * The options are looked up in the whole page, not below DIALOG as the field is.
 */
async function choose(label: string, option: string) {
  await labelled(label).click()
  await world.page.locator(`[role=option]::-p-text(${option})`).click()
}

/** The payload of the last such message to the mirroring program. */
async function toldMirror(name: string) {
  const { frames } = await tellHelper<{ frames: string[] }>('lumaro', 'state')
  // The same message may have been sent several times, so the last one counts. The search is on
  // raw text and relies on JSON written without a space after the colon.
  const frame = frames.findLast((text) => text.startsWith('msg:') && text.includes(`"name":"${name}"`))
  // There are two layers of JSON: the text after 'msg:' is an object, and its `payload` is JSON
  // text again. Without a matching frame the result is undefined, which lets a poll go on.
  return frame && JSON.parse(JSON.parse(frame.slice('msg:'.length)).payload)
}

test('the general settings reach the phone and config.ini', async () => {
  expect(phone.facts.privacyProtect).toBe(true)
  await flip('Mobile mirroring protection')
  await until(() => phone.facts.privacyProtect === false, 'the phone to hear of it')

  const ini = inData('halvorn', 'config.ini')
  // The language line is there to show that the switch rewrites its own key only: the whole text
  // is compared, and just the last 1 may turn into 0.
  writeFileSync(ini, '[halvorn]\nLanguageID=1033\nBuriedPointConfigure=1\n')
  await flip('Join')
  await expect.poll(() => readFileSync(ini, 'utf8')).toBe('[halvorn]\nLanguageID=1033\nBuriedPointConfigure=0\n')
})

test('the running mirroring program hears of changes, and its next start has the others', async () => {
  await world.program.logged('addWs: moduleName=QUORSCREEN')
  await flip('Show network information')
  await expect.poll(() => toldMirror('send_internet_info')).toEqual({ showInternetInfo: 0 })
  // This setting gives the user a notice that it takes effect later, so it is looked for in the
  // arguments of the next start and not among the messages.
  await choose('Coding mode', 'Compatibility mode')
  await isTold('after screen mirroring restarts')
  await open('Audio settings')
  await choose('Mirrored audio output', 'Computer & phone')
  await expect.poll(() => toldMirror('no_audio')).toBe(2)
  await open('Screen mirroring settings')
  await world.click('Soft', DIALOG)
  await expect.poll(() => toldMirror('on_update_filters_info')).toMatchObject({ commonFilters: { name: 'soft' } })

  // The mirroring program itself reports this value. It has to come back as 'pixels:1' when the
  // program is started again, beside the settings chosen in the dialog.
  await tellHelper('lumaro', 'send', 'pixels', '1')
  await tellHelper('lumaro', 'send', 'screen_restart')
  await expect
    .poll(() => tellHelper('lumaro', 'arguments'))
    .toEqual(expect.arrayContaining(['pixels:1', 'no_audio:2', 'encodingMode:1', 'showInternetInfo:0']))
})

test('an app is muted, and cleaning keeps the locked apps', async () => {
  const [music] = phone.facts.audioApps
  // The name is changed before the audio page opens. Its & and # must reach the label unaltered
  // for the lookup below to succeed.
  music!.appName = 'Q&A #1'
  await open('Audio settings')
  await flip('Audio routing')
  await labelled('Q&A #1').click()
  await until(() => music!.mute && phone.facts.audioSplitter, 'the app to be muted')

  await open('Background cleanup')
  await labelled('com.example.mail').click()
  await world.click('Clean up', '.cleaning')
  // Only the mail app is clicked above, yet three stay: the other two are kept without any click.
  const left = ['com.example.game', 'com.quor.tessfin', 'com.example.mail']
  await expect.poll(() => phone.facts.tasks.map((task) => task.package)).toEqual(left)
})

test('only a folder that can be written takes the recordings', async () => {
  // Each call goes through the chooser anew and answers the dialog at index 0, so one offer must
  // be settled before the next is made.
  async function offer(folder: string) {
    await world.click('Change', DIALOG)
    await until(() => world.program.shown('dialogs', 0), 'the chooser')
    await world.program.ask(['shown', 'dialogs', 0, 'answer'], [folder])
  }
  await open('Screen recording')
  await offer(inData('100%'))
  await isTold('invalid characters')
  // The path leads below a regular file, so no folder can be made there, whatever rights the user
  // has.
  await offer(inData('halvorn', 'store.json', 'below-a-file'))
  await isTold('Change failed')

  const folder = inData('my videos')
  mkdirSync(folder)
  await offer(folder)
  await expect.poll(() => stored().screenRecordDir).toBe(folder)
  // Finding out whether the folder can be written must leave nothing behind in it.
  expect(readdirSync(folder)).toEqual([])
  await world.click('Browse', DIALOG)
  await expect.poll(() => world.program.shown('opened')).toContain(folder)
})

test('a feedback outlives another page and a failing server, and arrives with its attachment and the logs', async () => {
  const { page, cloud, click } = world
  await open('Feedback')
  await until(() => cloud.requests.filter(({ path }) => path === '/dict/single').length === 2, 'the types')
  await choose('Type', 'Connection')
  // The spaces at both ends and the angle brackets are deliberate: the report below must arrive
  // trimmed and with `&lt;` and `&gt;`.
  await labelled('Description').fill(' It <script>stops ')
  // 2048 bytes are 2 KB, which gives both the '(2kb)' on the page and the `size: 2` in the report.
  writeFileSync(inData('shot.png'), Buffer.alloc(2048))
  // The wait for the chooser has to be under way before the click, or its event could pass
  // unnoticed.
  const [chooser] = await Promise.all([page.waitForFileChooser(), click('Upload attachment')])
  await chooser.accept([inData('shot.png')])
  await until(async () => (await textsOf(page, '.attachment')).join().includes('(2kb)'), 'the attachment')
  // Going to another page and back must not cost what was filled in. Nothing is entered again
  // before the form is submitted.
  await open('Version info')
  await open('Feedback')

  cloud.tell('/feedback/add/new', cloudAnswers['gateway-timeout'])
  await click('Submit', DIALOG)
  await isTold('Server error')
  await click('Submit', DIALOG)
  await until(() => cloud.feedback.reports[0]?.log, 'the logs')
  const { form, code } = cloud.feedback.reports[0]!
  expect(form).toMatchObject({ type: 7, description: 'It &lt;script&gt;stops', attachment: [{ size: 2 }] })
  await shows(page, '.message-box .code__text', [code])
  await page.click('.message-box .code__copy')
  await isTold('Copied')
  await click('Got it')
  await page.waitForSelector('.fade-mask', { hidden: true })
  // Once a report has arrived, the form must be empty again, unlike after the failed attempt.
  await shows(page, '.attachment, .feedback__count', [])
  // The button that had the focus is disabled now.
  await page.keyboard.press('Tab')
  expect(await page.$(`${DIALOG}:focus-within`)).not.toBeNull()
})

test('the language changes at once and for the next start, and Escape closes the dialog', async () => {
  await open('General settings')
  await choose('Language', '简体中文')
  await shows(world.page, `${DIALOG} .breadcrumb`, ['通用设置'])
  await expect.poll(() => stored().currentLanguage).toBe('zh_CN')
  await world.page.keyboard.press('Escape')
  await shows(world.page, DIALOG, [])
})
