/** Tries what a browser would allow and a program's window must not. All tests share one running program. */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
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
  site = createServer((_request, response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<p>'))
  await new Promise<void>((listening) => site.listen(0, '127.0.0.1', listening))
  foreign = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  program = await Program.start()
  page = program.page
  await program.logged('launchTime:')
})

afterAll(async () => {
  await program?.stop()
  site.close()
})

async function windowAt(address: string): Promise<Page> {
  const target = await program.browser.waitForTarget((each) => each.type() === 'page' && each.url().includes(address))
  return (await target.page())!
}

const send = (channel: string, ...args: unknown[]) =>
  page.evaluate(`__shellLink.post(${JSON.stringify(JSON.stringify({ channel, args }))})`)

test('no link, history step or foreign window takes the page away, and foreign pages go where they like', async () => {
  await page.evaluate('globalThis.stayed = true')
  await page.evaluate(`Object.assign(document.createElement('a'), { href: '${foreign}' }).click()`)
  await page.evaluate('history.go(1 - history.length - (history.length === 1))')
  await page.evaluate(`void open('${foreign}')`)
  const popUp = await windowAt(foreign)
  await popUp.evaluate(`opener.location = '${foreign}taken'`)
  await wait(LEAVE_MS)
  await popUp.evaluate(`opener.location = 'about:blank'`)
  await wait(LEAVE_MS)
  expect(await page.evaluate('globalThis.stayed')).toBe(true)
  expect(program.log()).not.toContain('尝试关闭窗体')
  await Promise.all([popUp.waitForNavigation(), popUp.evaluate(`location = '${foreign}next'`)])
  await popUp.close()
})

test("in a frame the browser's keys and menu are refused after its own handlers, and editing works", async () => {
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
  const isRefused = () => page.evaluate('last.wasUntouched ? last.event.defaultPrevented : "touched"')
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
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys) await page.keyboard.up(key)
    expect([element, keys, await isRefused()]).toEqual([element, keys, expected])
  }
  expect(await page.evaluate('inner.adoptedStyleSheets.length')).toBe(0)
})

test('the prompt has its size each time it is shown, also after the system has closed it', async () => {
  async function prompt(title: string) {
    await send('NOTIFICATION_RECEIVE_MESSAGE', 'disconnectprompt', { title, isClearTask: true })
    const window = await windowAt('disconnectprompt')
    const seen = `document.visibilityState === 'visible' && document.body.innerText.includes('${title}')`
    await until(() => window.evaluate(`${seen} && innerWidth + 'x' + innerHeight === '402x395'`), `the prompt ${title}`)
    return window
  }
  for (const title of ['first', 'second', 'third']) {
    const window = await prompt(title)
    await window.close({ runBeforeUnload: true })
    await until(() => window.evaluate(`document.hidden && !document.querySelector('.prompt')`), 'the hidden prompt')
  }
  await (await prompt('before the forced close')).close()
  await wait(LEAVE_MS)
  await prompt('after it')
})
