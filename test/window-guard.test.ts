/** Tries what a browser would allow and a program's window must not. All tests share one running program. */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program, until } from './program'

/** Long enough for a navigation that isn't refused. */
const LEAVE_MS = 700

let program: Program
let page: Page
let site: Server
let foreign: string

beforeAll(async () => {
  // Gives the same small page for every path, so "taken" and "next" would load as well if nothing
  // stopped them.
  site = createServer((_request, response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<p>'))
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((listening) => site.listen(0, '127.0.0.1', listening))
  foreign = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  const data = mkdtempSync(join(tmpdir(), 'tolvane-test-'))
  const profile = join(data, 'halvorn', 'browser', 'Default')
  mkdirSync(profile, { recursive: true })
  // The browser's own zoom, as an earlier run may have left it.
  const zoom = { x: { 'tolvane.localhost': { last_modified: '13442791995418712', zoom_level: 2.2 } } }
  // Has to be written before the program starts, since the browser reads its profile then. The
  // zoom test expects a pixel ratio of 1 in spite of it.
  writeFileSync(join(profile, 'Preferences'), JSON.stringify({ partition: { per_host_zoom_levels: zoom } }))
  program = await Program.start({ data })
  page = program.page
  await program.logged('launchTime:')
})

afterAll(async () => {
  await program?.stop()
  site.close()
})

/**
 * Also finds a window that is open already, so it may be called after the step that opens one.
 */
async function windowAt(address: string): Promise<Page> {
  const target = await program.browser.waitForTarget((each) => each.type() === 'page' && each.url().includes(address))
  return (await target.page())!
}

/**
 * Encoded twice: the inner call makes the text of the message, the outer one turns that text into
 * a string literal for the script.
 */
const send = (channel: string, ...args: unknown[]) =>
  page.evaluate(`__shellLink.post(${JSON.stringify(JSON.stringify({ channel, args }))})`)

test('no link, history step or foreign window takes the page away, and foreign pages go where they like', async () => {
  // A mark that only this document has. Any navigation, even back to the same address, would lose
  // it.
  await page.evaluate('globalThis.stayed = true')
  await page.evaluate(`Object.assign(document.createElement('a'), { href: '${foreign}' }).click()`)
  // Goes to the oldest entry: with a length of 3 this is -2. With a length of 1 the last term
  // makes it -1, as 0 would reload the page.
  await page.evaluate('history.go(1 - history.length - (history.length === 1))')
  await page.evaluate(`void open('${foreign}')`)
  const popUp = await windowAt(foreign)
  await popUp.evaluate(`opener.location = '${foreign}taken'`)
  // A refused navigation gives no sign, so the test can only wait as long as a real one would
  // take.
  await wait(LEAVE_MS)
  await popUp.evaluate(`opener.location = 'about:blank'`)
  await wait(LEAVE_MS)
  expect(await page.evaluate('globalThis.stayed')).toBe(true)
  expect(program.log()).not.toContain('尝试关闭窗体')
  await Promise.all([popUp.waitForNavigation(), popUp.evaluate(`location = '${foreign}next'`)])
  await popUp.close()
})

test("in a frame the browser's keys and menu are refused after its own handlers, and editing works", async () => {
  // The frame's own handlers note whether the event reached them untouched, then stop it from
  // bubbling on. The refusal must therefore come after them without relying on the event to bubble
  // further.
  await page.evaluate(`{
    const frame = document.body.appendChild(document.createElement('iframe'))
    const inner = frame.contentDocument
    inner.write('<input><p contenteditable>a</p><button>b</button>')
    inner.close()
    globalThis.inner = inner
    for (const type of ['keydown', 'contextmenu'])
      inner.addEventListener(type, (event) => {
        globalThis.last = { event, wasUntouched: !event.defaultPrevented }
        event.stopPropagation()
      })
  }`)
  // Reads the kept event after its dispatch is over, so a refusal by a later handler counts too.
  // "touched" means that it was already refused before the frame's handler ran.
  const isRefused = () => page.evaluate('last.wasUntouched ? last.event.defaultPrevented : "touched"')
  // The same keys may differ by element: Ctrl+U is refused in an input but left alone in editable
  // text. Pasting and the menu of a field stay allowed.
  const cases: [element: string, keys: KeyInput[], isRefused: boolean][] = [
    ['input', ['Control', 'u'], true],
    ['input', ['Control', 'Shift', 'I'], true],
    ['p', ['Control', 'p'], true],
    ['button', ['F5'], true],
    ['button', ['ContextMenu'], true],
    ['input', ['Control', 'v'], false],
    ['p', ['Control', 'u'], false],
    ['p', ['Control', 'Shift', 'Z'], false],
    ['input', ['ContextMenu'], false],
  ]
  for (const [element, keys, expected] of cases) {
    await page.evaluate(`inner.querySelector('${element}').focus()`)
    // The keys go down in order and stay down, so the last keydown carries the whole chord.
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys) await page.keyboard.up(key)
    expect([element, keys, await isRefused()]).toEqual([element, keys, expected])
  }
  expect(await page.evaluate('inner.adoptedStyleSheets.length')).toBe(0)
})

test('the browser zooms nothing, and opens no file or link that is dropped on the page', async () => {
  // Script-made events show what the handlers refuse: `dispatchEvent` gives false for a prevented
  // one, which `isRefused` turns into true.
  const refused = await page.evaluate(`{
    const field = document.body.appendChild(document.createElement('textarea'))
    const isRefused = (element, Kind, type, more) =>
      !element.dispatchEvent(new Kind(type, { bubbles: true, cancelable: true, ...more }))
    const drag = (element, add) => {
      const dataTransfer = new DataTransfer()
      add(dataTransfer.items)
      return isRefused(element, DragEvent, 'dragover', { dataTransfer })
    }
    const addFile = (items) => items.add(new File(['a'], 'a.txt'))
    const addText = (items) => items.add('a', 'text/plain')
    ;[
      isRefused(document.body, WheelEvent, 'wheel', { ctrlKey: true }),
      isRefused(document.body, WheelEvent, 'wheel', {}),
      drag(document.body, addFile),
      drag(document.body, addText),
      drag(field, addFile),
      drag(field, addText),
    ]
  }`)
  // In order: the wheel is refused only with Ctrl; on the body both a file and text are refused; a
  // text field refuses the file but takes the text.
  expect(refused).toEqual([true, false, true, true, true, false])
  expect(await page.evaluate('devicePixelRatio')).toBe(1)
})

test('to hide a prompt that was never shown opens no window', async () => {
  for (let times = 0; times < 2; times++) await send('HIDE_DISCONNECT_PROMPT_NOTIFICATION')
  await send('NOTIFICATION_RECEIVE_MESSAGE', 'hideDisconnectprompt', {})
  await wait(LEAVE_MS)
  // The main window alone is left. The wait before it gives a wrongly opened window time to
  // appear.
  expect(await program.browser.pages()).toHaveLength(1)
})

test('the prompt has its size each time it is shown, also after the system has closed it', async () => {
  // Waits for visibility, the title and the size together, since a reused window could still show
  // the earlier title or have another size.
  async function prompt(title: string) {
    await send('NOTIFICATION_RECEIVE_MESSAGE', 'disconnectprompt', { title, isClearTask: true })
    const window = await windowAt('disconnectprompt')
    const seen = `document.visibilityState === 'visible' && document.body.innerText.includes('${title}')`
    await until(() => window.evaluate(`${seen} && innerWidth + 'x' + innerHeight === '402x395'`), `the prompt ${title}`)
    return window
  }
  for (const title of ['first', 'second', 'third']) {
    const window = await prompt(title)
    // Closes the window the way a user does, and returns without waiting for the end, so the end
    // is awaited separately.
    await window.close({ runBeforeUnload: true })
    // A hidden window would stay in the task bar.
    await until(() => window.isClosed(), 'the end of the prompt')
  }
  // Here the window is closed by force, without its page being asked. The next prompt must appear
  // all the same.
  await (await prompt('before the forced close')).close()
  await wait(LEAVE_MS)
  await prompt('after it')
})
