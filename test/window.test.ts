/** Uses the main window as the system shows it: on another screen, and after its page has crashed. */
import { globSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

let program: Program
// Each test has its own program, unlike those that share one. The `?.` covers a start that failed
// before there was anything to stop.
afterEach(() => program?.stop())

/**
 * Tells the program of a screen that need not exist, so the tests can change its height at will.
 */
const reportScreen = (height: number) =>
  program.ask(['displays', 'report'], { workArea: { x: 0, y: 0, width: 1440, height }, scaleFactor: 1 })

test('a lower screen makes the page smaller, a higher one larger again, and the window stays where it is', async () => {
  program = await Program.start()
  const { page } = program
  await program.logged('电脑品牌')
  const session = await page.createCDPSession()
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { left: 60, top: 40 } })
  const zoom = () => page.evaluate('getComputedStyle(document.documentElement).zoom')
  // The wrapper is reached by its id, which browsers offer as a global. Its height is rounded
  // because zooming can leave a fraction of a pixel.
  const isFilled = () =>
    page.evaluate('Math.round(main_content_wrapper.getBoundingClientRect().height) === innerHeight')

  await reportScreen(648)
  await until(async () => (await zoom()) === '0.8', 'the smaller page')
  // After the reload the zoom is read at once, without `until`: the page has to come up at 0.8 and
  // fill the window, not shrink afterwards.
  await page.reload()
  expect([await zoom(), await isFilled()]).toEqual(['0.8', true])
  await reportScreen(900)
  await until(async () => (await zoom()) === '1', 'the larger page')
  expect(await page.evaluate('[screenX, screenY]')).toEqual([60, 40])
})

test('the page hears that the user has come back from the lock screen', async () => {
  program = await Program.start()
  const session = await program.page.createCDPSession()
  // Locks and unlocks again on each try, because a change that comes before the program listens
  // would be lost.
  const lockAndUnlock = async () => {
    for (const isScreenUnlocked of [false, true])
      await session.send('Emulation.setIdleOverride', { isUserActive: true, isScreenUnlocked })
    return program.log().includes('unlock-screen isVisible: true')
  }
  await until(lockAndUnlock, 'the word to the page')
})

const prompt = JSON.stringify({ channel: 'NOTIFICATION_RECEIVE_MESSAGE', args: ['disconnectprompt', {}] })

test('a message that comes while a prompt opens can ask the program back', async () => {
  program = await Program.start()
  const { browser, page } = program
  // Wraps the function that receives messages, so that each one first asks the program back from
  // inside its own delivery. A refusal is noted rather than thrown, and the message still goes on.
  // The interval keeps messages coming while the window opens.
  await page.evaluate(`{
    const receive = __shellReceive
    globalThis.refused = []
    __shellReceive = (...message) => {
      try {
        __shellLink.ask('{}')
      } catch (error) {
        refused.push(String(error))
      }
      receive(...message)
    }
    __shellPost(${JSON.stringify(prompt)})
    // Each is answered with a message.
    setInterval(() => __shellPost('{"channel":"none","request":-1}'))
  }`)
  await browser.waitForTarget((target) => target.url().includes('disconnectprompt'))
  expect(await page.evaluate('refused')).toEqual([])
})

test('a prompt that closes as it appears leaves the main page working', async () => {
  program = await Program.start()
  // Taken before Puppeteer lets go, as the rest of the test talks to the browser's debugging port
  // directly.
  const { host } = new URL(program.browser.wsEndpoint())
  const devtools = async (path: string) => (await fetch(`http://${host}/json/${path}`)).text()
  type Listed = { id: string; url: string; webSocketDebuggerUrl: string }
  const list = async () => JSON.parse(await devtools('list')) as Listed[]
  // Puppeteer would let new windows run by itself.
  await program.browser.disconnect()
  const [main] = await list()
  const socket = new WebSocket(main!.webSocketDebuggerUrl)
  await new Promise((opened) => (socket.onopen = opened))
  const evaluate = (expression: string) =>
    new Promise((resolve) => {
      // Takes the next message for the answer. That holds because the calls run one at a time and
      // no events have been switched on over this socket.
      socket.onmessage = resolve
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression, awaitPromise: true } }))
    })
  const ask = () => evaluate(`__shellPost(${JSON.stringify(prompt)})`)
  for (let times = 0; times < 5; times++) {
    let opened: { id: string } | undefined
    // Asked again, since the window before may still be closing. Without an address it still waits for the program, and only
    // a debugger could close it so early: the main page would then stand still for good.
    const isPrompt = ({ id, url }: Listed) => id !== main!.id && url !== ''
    // The comma runs the request first, then gives the entry found in a fresh list, or undefined,
    // which makes `until` try again.
    await until(async () => (await ask(), (opened = (await list()).find(isPrompt))), 'the prompt')
    await devtools(`close/${opened!.id}`)
    // Needs a timer to run in the main page. If closing the prompt had stopped that page, no
    // answer would come and the test would time out.
    await evaluate('new Promise((resolve) => setTimeout(resolve))')
  }
  socket.close()
})

test('the browser saves nothing of what the window shows, and leaves the disk alone at rest', async () => {
  program = await Program.start()
  const folder = join(program.data, 'halvorn', 'browser', 'Default')
  // Looks the files up again at each call, since the browser may add or replace some in between.
  const files = () => globSync('Sessions*/*', { cwd: folder }).map((name) => join(folder, name))
  const saved = () => files().map((name) => `${name} ${statSync(name).size}`)
  await until(async () => {
    const before = saved().join()
    // The browser saves 2.5 s after a change.
    await wait(6000)
    // An empty list counts as not ready, so the check can't pass before the browser has written
    // anything. After that, names and sizes must stay the same for the full 6 s.
    return before && before === saved().join()
  }, 'a quiet disk')
  // The names of the offending files are compared with an empty list, so a failure shows which
  // ones mention the page.
  expect(files().filter((name) => readFileSync(name).includes('index.html'))).toEqual([])
})
