/** One visit to the web build, from signing in to signing out. Each test goes on where the one before it ended. */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterEach, expect, test } from 'vitest'
import { cloudAnswers } from '../stand-ins/cloud.ts'
import { PASSWORD } from '../stand-ins/cloud/account.ts'
import { SUITE } from '../tools/web-host.ts'
import { reachFileManager } from './file-manager.ts'
import { testInTurn } from './in-turn.ts'
import { startWebSite, type WebSite } from './web-site.ts'

/**
 * Names such as `getLastestSyncData`, `albumApi` and `eventBus` are called below as globals inside
 * the page. A page that was just opened has to go through `site.reachModules` before such a call,
 * as `signIn` and the test of the lost network do.
 */
const MODULES = [
  'album/album-api',
  'album/album-utils',
  'base/event-bus',
  'calendar/calendar-api',
  'calendar/web/cloud-sync',
  'connection/dialog/connection-modal',
  'notes/sync/pull',
  'notes/store/note-store',
  'shell/router/home-order',
]
const STORED_PICTURE = 'img[src*="/api/file/webdisk/"]'
const NOTE_ROUTE = '/note-api/note/getIncludeItem/v2'
const PHOTO = resolve('test/fixtures/album/south-west.jpg')

let site: WebSite
let page: Page
/** The same account in another browser. */
let other: Page

/**
 * Runs before any page is opened. The settings laid down here are read again much later: the
 * screen window is first told `pixels` 3, and the week start of 3 is what a careless save would
 * write back.
 */
async function start() {
  site = await startWebSite(MODULES)
  site.cloud.account.presumedToken = undefined
  site.cloud.account.config = JSON.stringify({ extData2: 'pixels:3', calendarWeekStartDate: 3 })
}
testInTurn(start, () => site?.stop())
// `splice(0)` empties the list as it hands it over, so an error counts against the test it
// happened in and not against all that follow.
afterEach(() => expect(site.errors.splice(0)).toEqual([]))

/**
 * The default for `on` is worked out at each call, so it is the `page` that the first test
 * assigns. The locator waits for the button to appear.
 */
const click = (text: string, on = page) => on.locator(`button::-p-text(${text})`).click()
/**
 * Changes the hash only, so the document and everything held in its memory stay. It returns before
 * the new screen is drawn, which is why callers wait for a selector afterwards.
 */
const goTo = (route: string, on = page) => on.evaluate(`location.hash = '${route}'`)
const lastNote = () => site.cloud.notes.records.all('notes').at(-1)
const storedSettings = () => JSON.parse(site.cloud.account.config || '{}')

/** Starts as a stranger, who is sent to the web site. */
async function signIn(): Promise<Page> {
  // A context of its own for each visitor keeps the cookies apart, so that two calls give two
  // browsers of one account.
  const visitor = await site.open(SUITE, await site.browser.createBrowserContext())
  await visitor.locator('a::-p-text(Sign in)').click()
  await visitor.locator('[name=password]').fill(PASSWORD)
  await visitor.keyboard.press('Enter')
  await visitor.waitForFunction('globalThis.FileManager?.FileUpload')
  await site.reachModules(visitor)
  return visitor
}

/**
 * The visible toolbar tells that an editor is up, not which note is in it. Callers who need a
 * certain note therefore wait for its text as well. The returned frame holds the text, while keys
 * are still sent through the page's keyboard.
 */
async function openNote(on: Page, query = '') {
  await goTo(`/note/editor${query}`, on)
  await on.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await on.$('.note-editor iframe'))!.contentFrame()
}

/**
 * The point is measured in the page's viewport, not in the editor's frame. The browser itself
 * reads the file from disk, by the absolute path in `PHOTO`.
 */
async function dropPhoto(on: Page) {
  const [blankPaper, drag] = [
    { x: 640, y: 750 },
    { items: [], files: [PHOTO], dragOperationsMask: 1 },
  ]
  await on.mouse.dragEnter(blankPaper, drag)
  await on.mouse.drop(blankPaper, drag)
}

/** From the question that the page asks. */
async function signInAs(openId: string) {
  await page.locator('.message-box button::-p-text(Sign in)').click()
  const frame = (await (await page.waitForSelector('iframe#login'))!.contentFrame())!
  await frame.locator('[name=password]').fill(PASSWORD)
  // Switched only after the login frame has loaded and before the form is sent, so that it is this
  // sign-in that ends in the given account.
  site.cloud.account.openId = openId
  await frame.locator('button').click()
  await page.waitForSelector('iframe#login', { hidden: true })
}

/**
 * Works on whatever has the focus. Control is let go at the end, or the letters typed next would
 * be taken for shortcuts.
 */
async function withCtrl(key: 'a' | 'c' | 'v' | 'z', { keyboard } = page) {
  await keyboard.down('Control')
  await keyboard.press(key)
  await keyboard.up('Control')
}

test('a stranger signs in on the web site, and the page is no secure context', async () => {
  ;[page, other] = await Promise.all([signIn(), signIn()])
  // In such a context the browser withholds `navigator.clipboard`, so the copying and pasting
  // further down has to work without it.
  expect(await page.evaluate('isSecureContext')).toBe(false)
  expect(await page.$('.control--close')).toBeNull()
  // The cookies alone make somebody known.
  await page.waitForSelector('.center__title')
})

test('the first module of the account is shown, and the account does not stay in the address', async () => {
  // A page in the same context shares the cookies and is signed in without a password.
  const second = await site.open(`${SUITE}?openid=ann`, page.browserContext())
  await expect.poll(() => second.url()).toBe(`${site.origin}${SUITE}#/connection/index`)
  await page.evaluate(`saveHomeFunSort(['screenshare'])`)
  // The address has no hash, so the document loads anew and the first screen is chosen again, now
  // from the order just saved.
  await second.goto(site.origin + SUITE)
  await expect.poll(() => second.url()).toBe(`${site.origin}${SUITE}#/screenshare`)
  await second.close()
})

test('what the first screen asks of the server does not wait for the code of the shared dialogs', async () => {
  const second = await site.open(SUITE, page.browserContext())
  const asked: string[] = []
  // Added after the first load and before the reload, so only the requests of the reload are
  // listed, in the order they were sent.
  second.on('request', (request) => asked.push(request.url()))
  await second.reload()
  const placeOf = (part: string) => asked.findIndex((url) => url.includes(part))
  await expect.poll(() => placeOf('SharedDialogs')).toBeGreaterThan(placeOf('/getUserInfo'))
  // `findIndex` gives -1 for a request that was not made, and any position is greater than that.
  // Without this line the check above would also pass if the dialogs' code came first and the
  // user's data had not been asked for yet.
  expect(placeOf('/getUserInfo')).toBeGreaterThan(0)
  await second.close()
})

test('a lost network is told, though no toast has been shown before', async () => {
  const second = await site.open(`${SUITE}#/connection/index`, page.browserContext())
  await second.waitForSelector('.center__title')
  await site.reachModules(second)
  // The first loads have to settle before the network goes, with up to two requests allowed to
  // stay open. Otherwise one of them could fail and bring up the message in place of the call
  // below.
  await second.waitForNetworkIdle({ concurrency: 2 })
  await second.setOfflineMode(true)
  // The rejection is swallowed because it would fail `evaluate`; what counts is the message on the
  // screen.
  await second.evaluate('getLastestSyncData().catch(() => {})')
  await second.waitForSelector('::-p-text(Network error)')
  await second.close()
})

test('a server that fails at the start is told, not taken for a stranger', async () => {
  site.cloud.tell('/account/getUserCookie', cloudAnswers.broken, cloudAnswers.broken)
  const second = await site.open(SUITE, page.browserContext())
  await second.waitForSelector('::-p-text(status code 500)')
  await second.close()
})

test('a window that a sign-in ends in hands the code to the page that opened it, and closes', async () => {
  // The message may come before the window has closed, so the promise looks every 20 ms and
  // resolves only once it has. A window that stays open makes the test time out. The `other` in
  // this script is that window, not the second browser.
  const heard = page.evaluate(`new Promise((resolve) => {
    const other = open('${SUITE}?state=x&code=abc')
    addEventListener('message', async ({ data }) => {
      while (!other.closed) await new Promise((next) => setTimeout(next, 20))
      resolve(data)
    }, { once: true })
  })`)
  expect(await heard).toEqual({ key: 'authCode', value: 'abc' })
})

test('a note is written, copied from, given a picture, saved, and pulled by the other browser', async () => {
  const frame = await openNote(page)
  await page.keyboard.type('milk')
  // The double click selects the word under the pointer, which is then copied from the paragraph
  // and pasted into the title.
  await frame.click('p', { count: 2, offset: { x: 8, y: 8 } })
  await withCtrl('c')
  await frame.click('h1')
  await withCtrl('v')
  await frame.waitForSelector('h1::-p-text(milk)')
  // A tab may be closed without the note being left.
  await expect.poll(() => site.cloud.notes.records.all('notes')).toMatchObject([{ title: 'milk' }])
  await frame.click('p')
  await dropPhoto(page)
  await frame.waitForSelector(STORED_PICTURE)
  await goTo('/note')
  // The stored note has its own element for a picture, where the editor shows an `img`. The other
  // browser has to turn it back, which the wait for `STORED_PICTURE` there proves.
  await expect.poll(() => site.cloud.notes.records.all('notes')[0]!.content).toContain('<qnote-image')

  const { guid } = site.cloud.notes.records.all('notes')[0]!
  await other.evaluate('getLastestSyncData()')
  const pulled = await openNote(other, `?guid=${guid}`)
  await pulled.waitForSelector(STORED_PICTURE)
  expect(await pulled.$eval('h1', (title) => title.textContent)).toBe('milk')
})

test('a note that the network keeps from opening says so, and opens when it is back', async () => {
  const { guid } = site.cloud.notes.write({ guid: 'far', content: '<p>far</p>' })
  site.cloud.tell(NOTE_ROUTE, cloudAnswers['gateway-timeout'], cloudAnswers['gateway-timeout'])
  await goTo(`/note/editor?guid=${guid}`, other)
  await other.waitForSelector('.note-editor ::-p-text(Check your network connection)')
  // This assigns the hash that was already set above, and an unchanged hash fires no event. The
  // note thus has to appear because the page tries again by itself.
  await (await openNote(other, `?guid=${guid}`)).waitForSelector('p::-p-text(far)')
})

test('a note that one comes back to is brought up to date once there is a network, and typing can still be undone', async () => {
  const frame = await openNote(other, '?guid=far')
  const content = () => site.cloud.notes.records.get('notes', 'far')!.content
  await frame.click('p')
  await other.keyboard.press('End')
  await other.keyboard.press('Enter')
  await other.keyboard.type('milk')
  await other.keyboard.press('Enter')
  await expect.poll(content).toContain('<p>far</p><p>milk</p><p>')
  // Stands for an edit made elsewhere: only the first paragraph changes on the server, while this
  // editor still shows "far" and has its caret in the empty last line.
  site.cloud.notes.write({ guid: 'far', content: content()!.replace('far<', 'far away<') })
  // With one timeout laid on the route, the load that the focus sets off can fail, and the
  // `online` event is there to bring the new text.
  site.cloud.tell(NOTE_ROUTE, cloudAnswers['gateway-timeout'])
  await frame.evaluate(`dispatchEvent(new Event('focus'))`)
  await other.evaluate(`dispatchEvent(new Event('online'))`)
  await frame.waitForSelector('p::-p-text(far away)')
  await other.keyboard.type('bread')
  await expect.poll(content).toMatch(/<p>far away<\/p><p>milk<\/p><p>bread<\/p>$/)
  // Each undo takes back one step of typing: first "bread", leaving "milk" and an empty line, then
  // the line break, then "milk" itself. "far away" stays throughout, since the text from the
  // server is no step of its own.
  for (const left of [['milk', ''], ['milk'], ['']]) {
    await withCtrl('z', other)
    await expect
      .poll(() => frame.$$eval('p', (lines) => lines.map((line) => line.innerText.trim())))
      .toEqual(['far away', ...left])
  }

  // What was changed elsewhere too can't be undone, and the caret stays.
  await other.keyboard.type('tea')
  // Has to be saved first, because the next line builds the foreign edit from what the server
  // holds.
  await expect.poll(content).toContain('<p>tea</p>')
  site.cloud.notes.write({ guid: 'far', content: content()!.replace('tea', 'tea, cups') })
  await other.evaluate(`dispatchEvent(new Event('online'))`)
  await frame.waitForSelector('p::-p-text(cups)')
  await withCtrl('z', other)
  await other.keyboard.type(' for two')
  await expect.poll(content).toContain('<p>tea for two, cups</p>')
})

test('however fast one goes back and forth, the note that the address names shows in the end, with all that was typed', async () => {
  site.cloud.notes.write({ guid: 'near', content: '<p>near</p>' })
  // Gives the guid in the address, the first line in the editor and whether the cover still lies
  // over it. All three are read in one go, so they belong to the same moment.
  const shown = () =>
    other.evaluate(`[location.hash.split('=')[1], $editor?.getBody()?.querySelector('p')?.innerText,
    Boolean(document.querySelector('.note-editor__cover'))]`)
  /** Each step comes as soon as the address has changed, while the note is still being left. */
  const walk = (...steps: number[]) =>
    other.evaluate(`(async () => {
      for (const step of ${JSON.stringify(steps)}) {
        history.go(step)
        await new Promise((next) => addEventListener('popstate', next, { once: true }))
      }
    })()`)
  // Lays three entries in the history: the connection screen, "far" and "near". From "near", -1
  // leads to the other note and -2 out of the editor, and the steps of each row add up to 0, so
  // each walk ends on "near".
  await goTo('/connection/index', other)
  await (await openNote(other, '?guid=far')).waitForSelector('p::-p-text(far)')
  await (await openNote(other, '?guid=near')).waitForSelector('p::-p-text(near)')
  // Only the delay is set, as -1 leaves the speed unlimited. With 300 ms for each answer, saving
  // and loading are still under way when the next step comes.
  await other.emulateNetworkConditions({ download: -1, upload: -1, latency: 300 })
  for (const [text, ...steps] of [
    ['a', -1, 1],
    ['b', -2, 2],
    ['c', -1, -1, 1, 1],
  ] as const) {
    await (await openNote(other, '?guid=near')).click('p')
    await other.keyboard.press('Home')
    await other.keyboard.type(text)
    await walk(...steps)
    // Each letter goes in front of the earlier ones, so the line grows from "anear" to "banear"
    // and "cbanear". The pattern asks for the newest letter first and "near" last.
    await expect.poll(shown).toEqual(['near', expect.stringMatching(`^${text}.*near$`), false])
  }
  await other.emulateNetworkConditions(null)
})

test('a file goes up in parts, and comes down again in the other browser', async () => {
  site.cloud.disk.partSize = 4
  const [here, there] = await Promise.all([reachFileManager(page), reachFileManager(other)])
  // The empty default lets a result without entries fail at the checks below, and not here while
  // it is taken apart.
  const [{ metaId } = {}] = await here.finish('FileUpload', `{ files: [new File(['0123456789'], 'a.txt')] }`)
  // Ten bytes in parts of 4 make three requests, of 4, 4 and 2 bytes. The count covers the whole
  // visit, so it also relies on no earlier test having used this route.
  expect(site.cloud.requests.filter(({ path }) => path.endsWith('/rangeUpload.do'))).toHaveLength(3)
  const download = { metaInfos: [{ metaId, filename: 'a.txt' }], saveType: 2 }
  expect(await there.finish('DownloadFile', download)).toMatchObject([{ status: 'success', dataSize: 10 }])
})

test('an event is pushed, and pulled by the other browser', async () => {
  await page.evaluate(`(async () => {
    const [{ id: calendarId }] = (await api.queryCalendars()).data
    await api.createEvent({ title: 'Lunch', dtStart: Date.now(), dtEnd: Date.now() + 60000, calendarId })
  })()`)
  // Nothing is polled here: the event must have reached the server by the time `createEvent` has
  // resolved.
  await other.evaluate('calendarCloudSync.setAllDataSync()')
  expect(await other.evaluate('api.getEvents()')).toMatchObject([{ title: 'Lunch' }])
})

test('a photo is uploaded', async () => {
  // A page can't open a path on the disk, so the photo is put into a file input, from which
  // `pick()` takes it.
  await (await page.$('input#pick'))!.uploadFile(PHOTO)
  await page.evaluate(`(async ([file]) => {
    const record = await getPreUploadParams(file)
    await simpleFileUpload(record, await albumApi.preUpload(record), file)
  })(pick())`)
  expect([...site.cloud.album.items.values()]).toMatchObject([{ content: readFileSync(PHOTO) }])
})

test("the screen window is told the account's settings, and only it is listened to", async () => {
  async function openWindow() {
    // Listens before the click, or the window could open unheard.
    const opened = new Promise<Page | null>((resolve) => page.once('popup', resolve))
    await click('Open in a separate window')
    const child = (await opened)!
    // The list shows what the window has been told. Its second entry is the picture quality, so
    // both opening messages have arrived by then.
    await child.waitForSelector('li:nth-child(2)')
    return child
  }
  await goTo('/screenshare')
  const first = await openWindow()
  // Opening an empty address under a name that is in use gives the window that already bears it.
  // The handle is kept as a global so that its closing can be watched from the page.
  await page.evaluate(`void (globalThis.firstWindow = open('', 'name'))`)
  await first.close()
  // Until the page has heard of it, the button would only focus the old window.
  await expect.poll(() => page.evaluate('firstWindow.closed')).toBe(true)
  const child = await openWindow()
  const heard = () => child.$$eval('li', (items) => items.map((item) => item.textContent))

  // The page posts this to itself, so it doesn't come from the screen window and must change
  // nothing: the hint that a phone has to be connected still shows.
  await page.evaluate(`postMessage({ msgEvent: { type: 2, data: { versionCode: 48 } } })
    eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, { name: '', key: 'webScreen' })`)
  await page.waitForSelector('::-p-text(手机投屏后可设置)')
  // As another browser would.
  site.cloud.account.config = JSON.stringify({ ...storedSettings(), calendarWeekStartDate: 5 })
  // Chosen before the window has reported a connection, this quality is not passed on; the list
  // checked below has only `pixels` 3 and 0.
  await page.locator('.quality__choices li:nth-child(2) .radio').click()
  await click('Connected', child)
  await page.waitForSelector('.quality__notice', { hidden: true })
  await page.bringToFront()
  await page.locator('.quality__choices li:nth-child(1) .radio').click()
  // The page loaded a week start of 3, and the other browser has since stored 5. Saving the
  // quality must keep the 5 and not write back the old settings whole.
  await expect.poll(storedSettings).toMatchObject({ extData2: 'pixels:0', calendarWeekStartDate: 5 })
  await page.keyboard.press('Escape')

  await goTo('/connection/index')
  // The two ways out of the dialog send different messages: the button gives the 9 at the end of
  // the list, and the other link the 8.
  for (const control of ['.button', '::-p-text(another)']) {
    await page.evaluate('ConnectionModal.show_phone_busy_modal({})')
    await page.bringToFront()
    await page.locator(`.connection-dialog ${control}`).click()
    await page.waitForSelector('.connection-dialog', { hidden: true })
  }
  await expect.poll(heard).toEqual(['6 {"openId":"ann"}', '11 {"pixels":"3"}', '11 {"pixels":"0"}', '9 {}', '8 {}'])

  await page.reload()
  await expect.poll(() => child.isClosed()).toBe(true)
})

test('the browser asks before it closes a page whose picture is still on its way', async () => {
  // `dispatchEvent` gives false once a handler has prevented the default, which is how a page asks
  // for the question. Being made by a script, the event opens no real dialog.
  const isAsked = () => other.evaluate(`!dispatchEvent(new Event('beforeunload', { cancelable: true }))`)
  await other.bringToFront()
  await openNote(other)
  expect(await isAsked()).toBe(false)
  // The upload gets no answer, so the picture stays on its way for as long as the test looks.
  site.cloud.tell('/api/file/webdisk/upload.do', cloudAnswers.silence)
  await dropPhoto(other)
  await expect.poll(isAsked).toBe(true)
  await page.bringToFront()
})

test('a picture that is dropped while another account is signed in waits for its own', async () => {
  const frame = await openNote(page)
  // Changes the account on the server only; the page still believes that "ann" is signed in and
  // has to notice by itself.
  site.cloud.account.openId = 'ben'
  // Copies the number of files as it is now, to compare with after the drop.
  const { size } = site.cloud.disk.files
  await dropPhoto(page)
  await page.waitForSelector('.message-box ::-p-text(another account)')
  expect(site.cloud.disk.files.size).toBe(size)
  await signInAs('ann')
  await frame.waitForSelector(STORED_PICTURE)
  await goTo('/note')
})

test('after a login that expires while one writes, one signs in again on the same page, with the same account, and the note opens that was asked for', async () => {
  await openNote(page)
  site.cloud.account.expire()
  await page.keyboard.type('expired')
  await page.waitForSelector('.message-box')
  // Asks for another note while the unsaved one still waits for a sign-in. This is the note that
  // has to open in the end.
  await goTo('/note/editor?guid=far')
  await page.waitForSelector('.note-editor__cover ::-p-text(Your sign-in has expired)')
  await signInAs('ben')
  await page.waitForSelector('.message-box ::-p-text(another account)')
  // Ben's sign-in works, but Ann's words must not be uploaded under it. They are saved only after
  // the next sign-in, as "ann".
  expect(JSON.stringify(site.cloud.notes.records.all('notes'))).not.toContain('expired')
  await signInAs('ann')
  await expect.poll(lastNote).toMatchObject({ content: expect.stringContaining('expired') })
  await (await openNote(page, '?guid=far')).waitForSelector('p::-p-text(far)')
  // Leaves the page on the note with the word "expired", which the next test goes on typing in.
  await openNote(page, `?guid=${lastNote()!.guid}`)
})

test('signing out, from any screen, uploads the last words, leads to the web site and keeps one there; one that fails is told', async () => {
  await page.click('.note-editor iframe')
  await page.keyboard.type(', last words')
  await page.locator('.web-bar__account').click()
  // The settings open again where they were left, but not for this button.
  await click('Feedback')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.settings-dialog', { hidden: true })
  await page.locator('.web-bar__account').click()
  // Makes the first attempt fail, which has to be told and leave the button usable for the second.
  site.cloud.tell('/account/logout', cloudAnswers.broken)
  await click('退出账号')
  await click('确定')
  await page.waitForSelector(`::-p-text(Couldn't sign out)`)
  await click('退出账号')
  await click('确定')
  await expect.poll(() => page.url()).toBe(`${site.origin}/`)
  // Read without polling: the words must be on the server before the page leaves.
  expect(lastNote()!.content).toContain('expired, last words')
  const again = await site.open(SUITE, page.browserContext())
  await expect.poll(() => again.url()).toBe(`${site.origin}/`)
})
