/** Uses the main window as its user does: its title bar, its languages, its questions and tips. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HTTPRequest } from 'puppeteer-core'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

/**
 * Each test starts its own program and puts it here for the cleanup, which also copes with a start
 * that never got that far.
 */
let program: Program
afterEach(() => program?.stop())

/**
 * Joins the texts of all visible matches with '|', so two messages at once never equal one.
 * Without a visible match the result is '', which the tests use as the sign that something has
 * gone.
 */
const shownText = (selector: string) =>
  program.page.$$eval(selector, (found) =>
    found
      .filter((element) => element.checkVisibility({ visibilityProperty: true }))
      .map((element) => element.textContent.trim())
      .join('|'),
  )
const click = (text: string) => program.page.locator(`button::-p-text(${text})`).click()
/**
 * Plays a message from the main process. The inner `stringify` makes the message text, and the
 * outer one turns that text into a string literal for the evaluated script.
 */
const told = (channel: string, ...args: unknown[]) =>
  program.page.evaluate(`__shellReceive(${JSON.stringify(JSON.stringify({ channel, args }))}, true)`)

const QUIT_QUESTION = 'Content not saved. Exit the app?'
const NETWORK_TIP = 'Network error. Check your network connection'

test('the close button asks what closing means, does it, and remembers the answer', async () => {
  program = await Program.start()
  await program.page.locator('.control--close').click()
  await program.page.locator('label::-p-text(Close app)').click()
  await click('OK')
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('当前关闭窗口的方式:1')
  // The file is read only after the program has exited, so the answer must have been stored by
  // then.
  const stored: unknown = JSON.parse(readFileSync(join(program.data, 'halvorn', 'store.json'), 'utf8'))
  expect(stored).toMatchObject({ closeMode: '1', rememberCloseMode: true })
})

test('a route that no screen is there for ends in an empty window', async () => {
  program = await Program.start()
  const { page } = program
  const route = () => new URL(page.url()).hash
  // The first screen must have been reached before the hash is changed, or the program's own first
  // navigation could replace '#/calendar'.
  await until(() => route() === '#/connection/index', 'the first screen')
  await page.evaluate(`location.hash = '#/calendar'`)
  await until(() => route() === '#/note', 'the last resort')
  await until(async () => (await shownText('main')) === '', 'the empty window')
})

test('the texts are in the language of the system, until a switch turns them and the direction without a reload', async () => {
  program = await Program.start({ env: { LC_ALL: 'zh_CN.UTF-8' } })
  const { page } = program
  // The question stays open during the switch of language, so that a text already on the screen
  // has to change, not just one shown later.
  await page.locator('.control--close').click()
  await until(async () => (await shownText('.message-box__title')) === '关闭主面板', 'the Chinese question')
  // The position tells the direction: written left to right, the button stands far from the left
  // edge (over 100), and right to left it stands at 0.
  const closeButtonAt = () => page.$eval('.control--close', (button) => button.getBoundingClientRect().x)
  expect(await closeButtonAt()).toBeGreaterThan(100)
  // A reload would wipe this mark from the page. It is looked for again at the end.
  await page.evaluate('globalThis.isSamePage = true')

  await told('TEST_SWICTH_LANG', 'ar_EG')
  await until(
    async () => (await shownText('.message-box__title')) === 'عند إغلاق اللوحة الرئيسية',
    'the Arabic question',
  )
  expect(await closeButtonAt()).toBe(0)
  // The tray icon may come later than the window, so its menu is read only once it has a tooltip.
  await until(async () => (await program.shown('tray', 'tooltip')) !== undefined, 'the tray icon')
  expect(await program.shown('tray', 'menu', 1, 'label')).toBe('إغلاق التطبيق')
  expect(await page.evaluate('globalThis.isSamePage')).toBe(true)
})

/** Queues work that ends when the page's `finish` is called. No screen queues any yet, so the test finds the page's own queue. */
const addWork = (detail: object) =>
  program.page.evaluate(`(async () => {
    const parts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
    const members = await Promise.all(parts.map(async ({ name }) => Object.values(await import(name))))
    const tasks = members.flat().find((member) => member?.stopAllTask)
    const task = () => new Promise((resolve) => (globalThis.finish = resolve))
    globalThis.work = tasks.enqueue({ name: 'save', task, ...${JSON.stringify(detail)} })
  })()`)

/**
 * Quits through entry 1 of the tray menu, the one whose label closes the app. It first waits for
 * the log to mention the quit flag and for the icon, so the click doesn't come before the program
 * is ready for it.
 */
async function quit() {
  await program.logged('[QUIT_FLAG_CHANGE]')
  await until(() => program.shown('tray'), 'the tray icon')
  await program.shown('tray', 'menu', 1, 'click')
}

test('running tasks hold the quit back one after the other, and their end lets the program go', async () => {
  program = await Program.start()
  await addWork({ desc: 'Saving the note' })
  // `void` drops the promise. Otherwise `evaluate` would wait for work that ends only when
  // `finish` is called further down.
  await program.page.evaluate('void work.start()')
  // Each task that starts overwrites `finish`, so the one belonging to the note is kept under a
  // name of its own.
  await program.page.evaluate('globalThis.finishNote = finish')
  await addWork({ type: 'confim_dialog' })
  await quit()
  await until(async () => (await shownText('.busy')) === 'Saving the note', 'the notice')
  // The exit code is null as long as the process lives.
  expect(program.child.exitCode).toBeNull()
  // Only the end of the first task brings up the question of the second, which was queued but not
  // started.
  await program.page.evaluate('finishNote()')
  await until(async () => (await shownText('.message-box__title')) === QUIT_QUESTION, 'the question')
  // The second task's `finish` is never called here: leaving without saving must not wait for it.
  await click('Exit without saving')
  expect(await program.exited).toBe(0)
})

test('the user can call a quit off, or have the work finished first', async () => {
  program = await Program.start()
  // Without a `title` the question has its general text. The work queued later in this test brings
  // its own.
  await addWork({ type: 'confim_dialog' })
  await quit()
  await until(async () => (await shownText('.message-box__title')) === QUIT_QUESTION, 'the question')
  await click('Cancel')
  await until(async () => (await shownText('.message-box__title')) === '', 'the end of the question')
  expect(program.child.exitCode).toBeNull()

  await addWork({ type: 'confim_dialog', title: 'The picture is not saved' })
  await quit()
  await until(async () => (await shownText('.message-box__title')) === 'The picture is not saved', 'the next question')
  await click('Save and exit')
  // `finish` comes into being when a task runs, and none has run so far in this test. Its presence
  // shows that the button has started the work.
  await until(() => program.page.evaluate('typeof finish === "function"'), 'the work')
  await program.page.evaluate('finish()')
  expect(await program.exited).toBe(0)
})

test('a lost network is told once for each outage, and the tip goes again', async () => {
  program = await Program.start()
  const { page } = program
  // The check is sent to another origin with credentials. For such a request a browser accepts no
  // '*', so the page's exact origin is named.
  const allowed = {
    'access-control-allow-origin': new URL(page.url()).origin,
    'access-control-allow-credentials': 'true',
  }
  // The page looks for the network every 5 s. Here it does so more often.
  await page.evaluateOnNewDocument(`{
    const { setInterval } = globalThis
    globalThis.setInterval = (run, ms) => setInterval(run, ms === 5000 ? 300 : ms)
  }`)
  // The shortened interval applies only to documents loaded after it was registered, hence the
  // reload.
  await page.reload()
  let isOnline = true
  let answers = 0
  // Interception holds every request until it is continued, aborted or answered, so each path here
  // does one of these. A preflight is no GET and goes on to the server. `answers` grows only after
  // a reply was handed over.
  async function answer(request: HTTPRequest) {
    const isCheck = request.method() === 'GET' && request.url().endsWith('/account/getUserCookie')
    if (!isCheck) return request.continue()
    if (!isOnline) return request.abort('internetdisconnected')
    await request.respond({ contentType: 'application/json', headers: allowed, body: '{"code":0,"data":{}}' })
    answers++
  }
  await page.setRequestInterception(true)
  page.on('request', (request) => void answer(request).catch(() => {}))
  // Needs exactly one tip: two at once would be joined by '|' and not match.
  const isTold = async () => (await shownText('.el-message')) === NETWORK_TIP

  for (const outage of ['first', 'second']) {
    isOnline = true
    answers = 0
    // Two answered checks since the count was reset show that the page has seen the network again.
    // Without that, the second outage could count as a part of the first.
    await until(() => answers >= 2, `the network before the ${outage} outage`)
    isOnline = false
    await until(isTold, `the tip of the ${outage} outage`)
    // The network is still away here, so the tip must go by itself and not because the connection
    // came back.
    await until(async () => !(await isTold()), 'the end of the tip')
  }
})
