/** Signs in on the stand-in's account site inside the built program. The tests share one program, and build on each other. */
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Frame } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { PORTS } from '../src/base/common/ports'
import { cloudAnswers } from '../stand-ins/cloud'
import { ACCOUNT_ID, PASSWORD } from '../stand-ins/cloud/account'
import { redirectPage } from '../stand-ins/cloud/account-site'
import { startSyncService, type StandInSyncService } from '../stand-ins/sync-service'
import { shows, startAmongStandIns, type World } from './connected-program'
import { testInTurn } from './in-turn'
import { until } from './program'

let world: World
let sync: StandInSyncService

async function start() {
  // The sync service listens before the rest is started, and the tests read its commands and facts
  // through `sync`.
  sync = await startSyncService(PORTS.syncService)
  world = await startAmongStandIns()
}
async function stop() {
  // Either variable is still undefined when `start` failed halfway, hence the optional calls.
  await world?.stop()
  await sync?.stop()
}
testInTurn(start, stop)

async function site(): Promise<Frame> {
  // Three waits, since each thing can lag behind the one before: the dialog stops waiting, a frame
  // reaches the login route, and the device field gets a value. A field that is missing or empty
  // keeps the last wait going.
  await world.page.waitForSelector('.login-main:not(.login-main--waiting)')
  const frame = await world.page.waitForFrame((each) => each.url().includes('#/login'))
  await frame.waitForFunction(`document.getElementById('kelvarosSuite_device_info')?.value`)
  return frame
}

async function signIn(password = PASSWORD) {
  const frame = await site()
  // The password is pasted between single quotes into a script, so it must hold no quote,
  // backslash or line break. `requestSubmit` fires the submit event, which a plain `submit()`
  // would skip.
  await frame.evaluate(`form.password.value = '${password}'; form.requestSubmit()`)
  return frame
}

/**
 * Sends a real mouse click, which the browser counts as the user's own, unlike a `click()` called
 * by a script in the page. As it goes through `site()`, it works on the login route only.
 */
const clickInSite = async (selector: string) => (await (await site()).$(selector))!.click()
const dialogClosed = () => world.page.waitForSelector('.login-dialog', { hidden: true })
const openLogin = () => world.page.locator('.center__sign-in').click()

function storedAccounts() {
  // The running program may hold a lock on the file, so the query waits up to five seconds for it.
  // The connection is closed again after each look.
  const database = new DatabaseSync(join(world.program.data, 'brolane', 'database', 'Config.db'), { timeout: 5000 })
  const rows = database.prepare('SELECT openId FROM User').all()
  database.close()
  return rows
}

/**
 * Used below as a stored value, a key and a database name, so whichever file the browser keeps for
 * them would contain these words.
 */
const STORED_BY_SITE = 'stored by the site'

/** The browser writes some of its files in UTF-16. */
function filesWithSecrets(): string[] {
  const { account, requests } = world.cloud
  // Tickets are gathered from the queries of the requests made so far, and requests without one
  // add nothing. The list therefore grows with each sign-in, and the check means most after one.
  const secrets = [STORED_BY_SITE, ...account.tokens, ...requests.flatMap(({ query }) => query.ticket ?? [])]
  const spellings = secrets.flatMap((secret) => [Buffer.from(secret), Buffer.from(secret, 'utf16le')])
  return globSync('**', { cwd: world.program.data }).filter((name) => {
    const bytes = readOrNothing(join(world.program.data, name))
    return spellings.some((secret) => bytes.includes(secret))
  })
}

/** Nothing for a folder, and for a file that the running browser has removed meanwhile. */
function readOrNothing(file: string): Buffer {
  try {
    return readFileSync(file)
  } catch {
    // An empty buffer contains none of the searched words, so such an entry simply does not count
    // as a find.
    return Buffer.alloc(0)
  }
}

test('a site that is unreachable or sends no page is told, and can be tried again', async () => {
  // Two answers are queued for the start page, one for each round of the loop: first no
  // connection, then a 502 without a body. The third request gets the usual page, which `site()`
  // at the end needs.
  world.cloud.tell('/', cloudAnswers.gone, { status: 502, body: '' })
  await openLogin()
  for (const tries of [1, 2]) {
    await until(() => world.cloud.requests.filter(({ path }) => path === '/').length === tries, 'the request')
    await shows(world.page, '.site--failed button', ['Refresh'])
    // The wait begins before the click, because the waiting state may be over by the time the
    // click returns.
    const waits = world.page.waitForSelector('.login-main--waiting')
    await world.click('Refresh', '.login-dialog')
    await waits
  }
  await site()
})

test("the site's own scripts reach nothing of the program", async () => {
  // A frame of another site has a process of its own, and so has the next page in it.
  const post = `fetch('http://127.0.0.1:${PORTS.connectService}', { method: 'POST', mode: 'no-cors' })`
  // The innermost page reports to its parent whether its request went out. The parent is the
  // site's own page, where `nestedFrame` below listens for the message.
  const nested = `<script>${post}.then(() => parent.postMessage(true, '*'), () => parent.postMessage(false, '*'))</script>`
  world.cloud.tell('/nested', { body: `<script>location = 'https://third.example/next'</script>` })
  world.cloud.tell('/next', { body: nested })
  world.cloud.tell('/huge', { body: Buffer.alloc(40 * 1024 * 1024) })
  // An attempt counts as reached if it yields something truthy; one that throws, is rejected or
  // yields nothing does not. With `no-cors` a fetch resolves even when its reply may not be read,
  // so resolving already proves that the request got through.
  const reached = await (
    await site()
  ).evaluate(`(async () => {
    const tries = {
      globals: () => Object.getOwnPropertyNames(window).some((name) => /^__(shell|view|meta)/.test(name)),
      parent: () => parent.__shellLink,
      popUp: () => open('about:blank'),
      lookUp: () => fetch('http://tolvane.localhost/.ask', { method: 'POST', mode: 'no-cors' }),
      localServer: () => fetch('http://127.0.0.1:${PORTS.localServer}/checkServerStatus', { mode: 'no-cors' }),
      socket: () => new Promise((done) => {
        const socket = new WebSocket('ws://127.0.0.1:${PORTS.syncService}')
        socket.onopen = () => done(true)
        socket.onerror = () => done(false)
      }),
      nestedFrame: () => new Promise((done) => {
        onmessage = ({ data }) => done(data)
        document.body.append(Object.assign(document.createElement('iframe'), { src: 'https://other.example/nested' }))
      }),
      memory: () => fetch('/huge').then((reply) => reply.blob()),
      file: () => Object.assign(new Image(), { src: 'localapp://${process.cwd()}/docs/start-screen.png' }).decode().then(() => true),
    }
    const reached = []
    for (const [name, attempt] of Object.entries(tries)) try { if (await attempt()) reached.push(name) } catch {}
    return reached
  })()`)
  expect(reached).toEqual([])
})

test('the site finds again what it has stored, until its view closes', async () => {
  await (
    await site()
  ).evaluate(`{
    localStorage.user = '${STORED_BY_SITE}'
    sessionStorage.setItem('${STORED_BY_SITE}', 1)
    globalThis.indexedDB?.open('${STORED_BY_SITE}')
    location.reload()
  }`)
  // Flattens both storages into one text: the pairs user → words and words → 1 become `user,stored
  // by the site,stored by the site,1`. Two empty storages give an empty text.
  const stored = `Object.entries(localStorage).concat(Object.entries(sessionStorage)).join()`
  // Polled, because the reload asked for above may still be under way, and the frame is looked up
  // anew on each try.
  await until(
    async () => (await (await site()).evaluate(stored)) === `user,${STORED_BY_SITE},${STORED_BY_SITE},1`,
    'it',
  )
  await world.page.locator('.login-dialog .corner--end').click()
  await dialogClosed()
  await openLogin()
  expect(await (await site()).evaluate(stored)).toBe('')
})

test("a click opens one web link in the system's browser; the way back and a page that closes itself work", async () => {
  const frame = await site()
  // Clicks the link by script and then posts the messages from within the page, so nothing in here
  // is a user's click. That has to come from `clickInSite` beforehand.
  const ask = (...links: string[]) =>
    frame.evaluate(`{
      document.getElementById('privacyUrl').click()
      for (const link of ${JSON.stringify(links)}) postMessage({ type: 'openLink', data: { link } })
    }`)
  // No real click came before this one, so the link must not be opened.
  await ask('https://unasked.example/')
  for (const link of ['file:///etc', 'http://127.0.0.1:19199/relayClose', 'https://help.example/']) {
    // A click on the heading does nothing by itself but is the user's. It serves one message: the
    // second link is never opened, not even when the first was a file or a local address and was
    // refused.
    await clickInSite('h1')
    await ask(link, 'https://second.example/')
  }
  await expect.poll(() => world.program.shown('opened')).toEqual(['https://help.example/'])

  await clickInSite('a[href$=register]')
  await world.page.locator('.login-dialog [aria-label=Back]').click()
  // The frame's address changes within the same document, so it is polled rather than awaited as a
  // page load.
  await until(() => frame.url().includes('#/login'), 'the login route')

  // The mark lives in the document and the cookie outside it. When the mark is gone and the cookie
  // is still there, the site was loaded anew with its cookies kept.
  await frame.evaluate(`globalThis.isOld = true; document.cookie = 'own=1'; close()`)
  await frame.waitForFunction(`!globalThis.isOld && document.cookie === 'own=1'`)
})

test('a wrong password and a redirect page without its values sign nobody in; skipping asks about synced data', async () => {
  await (await signIn('wrong')).waitForSelector('::-p-text(Wrong account or password)')
  // Takes effect for one request, so the sign-in after the refresh would work again.
  world.cloud.tell('/account/cookie/getHtml', { body: redirectPage([]) })
  await signIn()
  await shows(world.page, '.site--failed p', ['Sign-in failed. Try again'])
  await world.click('Refresh', '.login-dialog')

  // Set just before skipping, because the question about synced data is expected only when there
  // is some. Answering "Not" must put the fact back to false.
  sync.common.facts.synced = true
  await clickInSite('.no-step')
  await world.click('Not', '.message-box')
  await dialogClosed()
  expect(sync.common.facts.synced).toBe(false)
})

test("a login shows the account and its phone, and ends with the token's expiry", async () => {
  const phone = await world.bringPhone({ mobileDeviceName: "Ann's phone" })
  // The phone is signed in to the same account as the one used below, which ties it to the login.
  Object.assign(phone.facts.baseInfo, { isLogin: true, openid: ACCOUNT_ID })
  // As when remote control asks for a login.
  await world.page.evaluate(`__shellReceive('{"channel":"OPEN_LOGIN_DIALOG"}', true)`)
  await signIn()
  await dialogClosed()
  await world.page.waitForSelector('img.account-picture[src^=localapp]')
  await world.page.waitForSelector('.center__devices ::-p-text(s phone)')
  // Kept to compare with the request after the reload: its token must turn up again there.
  const { headers } = world.cloud.requests.findLast(({ path }) => path === '/account/getUserInfo')!
  // The online check's reply holds the token.
  await until(
    () => world.cloud.requests.some((each) => each.path.endsWith('/getUserCookie') && each.headers.token),
    'the online check',
  )
  // Looked for only after the online check, when the token has been handed out and used. A check
  // made earlier could pass because there was nothing to find yet.
  expect(filesWithSecrets()).toEqual([])
  expect(await world.program.browser.cookies()).toEqual([])
  await world.page.reload()
  await world.page.waitForSelector('img.account-picture[src^=localapp]')
  const afterReload = world.cloud.requests.findLast(({ path }) => path === '/account/getUserInfo')!
  // The browser itself holds no cookie, yet the request after the reload carries the same token,
  // so the login outlives the page without being stored by the browser.
  expect(afterReload.headers.cookie).toContain(`quor_account_cookie_pexo_quortoken=${headers.token}`)

  // Leaves the expiry message open; the next test begins by answering it.
  world.cloud.account.expire()
  await shows(world.page, '.message-box__title', ['Sign-in expired'])
})

test('after the expiry one can sign in again, also when the dialog is closed meanwhile, and sign out', async () => {
  const { routes } = world.cloud.account
  const detail = routes['/account/getUserInfo']!
  // Closes the dialog while the account's details are still on their way, and replies only once it
  // is gone. The usual route is put back first, or a later request would look for a dialog that is
  // no longer there and hang.
  routes['/account/getUserInfo'] = async (...request) => {
    routes['/account/getUserInfo'] = detail
    await world.page.locator('.login-dialog .corner--end').click()
    await dialogClosed()
    return detail(...request)
  }
  await world.click('Sign in', '.message-box')
  await signIn()
  await dialogClosed()
  await world.click('Ann', '.home__header')
  await world.click('Sign out', '.account-panel')
  await world.click('Sign out', '.message-box')
  await world.page.waitForSelector('.center__sign-in')
  // An ordinary sign-out must not have told the sync service to clear the local data.
  expect(sync.commands.map(({ msg }) => msg.cmd)).not.toContain('CLEAR_ALL_LOCAL_DATA_COMMON')
  await expect.poll(storedAccounts).toEqual([])
})

test('an expired login that is given up ends as a logout does: the phone of the account leaves', async () => {
  await openLogin()
  await signIn()
  await dialogClosed()
  await world.page.locator('.device-row button').click()
  // The button's new text shows that the phone is connected, so its leaving at the end is a real
  // change.
  await world.page.waitForSelector('.device-row ::-p-text(Disconnect)')
  world.cloud.account.expire()
  await world.click('Sign in', '.message-box')
  // The login has to be fully there before it is closed, as giving it up is what brings the
  // question about clearing data.
  await site()
  await world.page.locator('.login-dialog .corner--end').click()
  await world.click('Clear data', '.message-box')
  await shows(world.page, '.device-row', [])
  await expect.poll(() => world.service.phones.account).toBe('')
  expect(storedAccounts()).toEqual([])
})

test('no token, ticket or word of the site stands in any file, and the browser has kept no cookie', async () => {
  expect(await world.program.browser.cookies()).toEqual([])
  // The cookies are asked for before this, while there is a browser to ask. Ending the program
  // first lets the search see what it writes on its way out. No test can follow, since the shared
  // program is gone.
  await world.program.end()
  expect(filesWithSecrets()).toEqual([])
})
