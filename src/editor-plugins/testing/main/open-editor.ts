/** One editor in Chromium, or in Firefox, for all tests of a file, driven with real keys, mouse and clipboard. */
import type { Editor } from 'hugerte'
import { readFileSync } from 'node:fs'
import type { Frame, KeyInput, Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest'
import { findFirefox } from '../../../../test/firefox'
import type { EditorProbe, FileProbe } from '../common/probe'
import { serveEditor, type BrowserName } from './serve-editor'

declare global {
  /** These exist in the page, that is inside `page.evaluate`. */
  var editor: Editor
  var probe: EditorProbe
  var files: FileProbe
}

export let page: Page
/** The editing document. */
export let frame: Frame

export const HEAD = '<qnote-title guid="g">T</qnote-title><qnote-config data-image-mode="0"></qnote-config>'

/** A note with every element, one to a line of the file. */
export const ALL_ELEMENTS = readFileSync(new URL('../all-elements.xml', import.meta.url), 'utf8').replaceAll('\n', '')

interface Setup {
  browser?: BrowserName
  options?: Record<string, unknown>
  /** Plug-ins that the page doesn't load. */
  morePlugins?: string[]
  /** Events for `heard`, besides messages, analytics and log lines. */
  events?: string[]
  /** Gives the page a `FileManager` that `files` steers. */
  fakeFiles?: boolean
  /** Gets the page before the editor is loaded. */
  prepare?: (page: Page) => Promise<unknown>
}

/** For the tests that don't name one. */
const CHOSEN = process.env.EDITOR_BROWSER as BrowserName | undefined

/** Called once by a test file, or in each `describe`. An exception in the page fails the test that it was thrown in. */
export function openEditor({ browser = CHOSEN, prepare, ...testSetup }: Setup = {}) {
  const isMissing = browser === 'Firefox' && !findFirefox()
  let close: (() => Promise<void>) | undefined
  const errors: string[] = []

  beforeAll(async () => {
    if (isMissing) return
    const served = await serveEditor(browser)
    close = served.close
    page = await served.browser.newPage()
    page.on('pageerror', (error) => errors.push((error as Error).stack ?? String(error)))
    await page.evaluateOnNewDocument((testSetup) => Object.assign(globalThis, { testSetup }), testSetup)
    await prepare?.(page)
    await page.goto(served.address)
    while (!errors.length && !(await page.evaluate(() => 'probe' in globalThis))) await pause(50)
    expect(errors).toEqual([])
    frame = await (await page.$('iframe'))!.contentFrame()
  })
  beforeEach(({ skip }) => skip(isMissing, `${browser} is not installed`))
  afterEach(() => expect(errors.splice(0)).toEqual([]))
  afterAll(() => close?.())
}

/** Lets the page's own timers of up to this length run. */
export const pause = (ms = 0) => page.evaluate((ms) => new Promise((done) => setTimeout(done, ms)), ms)

/** Loads a note with this content. "[" and "]" are the ends of the selection, "^" is the caret. */
export async function load(content: string, head = HEAD) {
  await page.evaluate((xml) => probe.load(xml), head + content)
  await pause()
}

/** What is saved, without title and configuration. */
export const content = () => page.evaluate(() => editor.getContent())
export const savedNote = () => page.evaluate(() => probe.read())
export const heard = (name: string) => page.evaluate((name) => probe.heard(name), name)
export const messages = async () => (await heard('ShowMessage')).map(({ message }) => message)

export const run = (command: string, value?: unknown) =>
  page.evaluate((command, value) => void editor.execCommand(command, false, value), command, value)

/** Fires an editor event, and gives the field that its listener answers in. */
export const fire = (name: string, args: object = {}, answer = '') =>
  page.evaluate((name, args, answer) => Reflect.get(editor.dispatch(name, args), answer) as unknown, name, args, answer)

export const type = (text: string) => page.keyboard.type(text)

/** Such as `press('Enter', 'Control+z')`. */
export async function press(...chords: string[]) {
  for (const chord of chords) {
    const keys = chord.split('+') as KeyInput[]
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys.toReversed()) await page.keyboard.up(key)
    await pause()
  }
}

/** Types a word through an input method, which shows its own caret at the start of the word. */
export async function compose(text: string) {
  const session = await pressInputMethodKey()
  for (const letters of ['p', 'pinyin'])
    await session.send('Input.imeSetComposition', { text: letters, selectionStart: 0, selectionEnd: 0 })
  await session.send('Input.insertText', { text })
  await session.detach()
}

/** Full-width punctuation comes so. */
export async function typeThroughInputMethod(character: string) {
  const session = await pressInputMethodKey()
  await session.send('Input.insertText', { text: character })
  await session.detach()
}

/** A change of text or selection between this key and the word would start a real input method anew. */
async function pressInputMethodKey() {
  const look = () =>
    page.evaluateHandle(() => {
      const { anchorNode, anchorOffset, focusNode, focusOffset } = editor.selection.getSel()!
      return [editor.getBody().textContent, anchorNode, anchorOffset, focusNode, focusOffset]
    })
  await pause()
  const before = await look()
  const session = await page.createCDPSession()
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Process', windowsVirtualKeyCode: 229 })
  const isSame = (before: unknown[], now: unknown[]) => before.every((each, index) => each === now[index])
  expect(await page.evaluate(isSame, before, await look())).toBe(true)
  return session
}

/** Puts the text, and the HTML when given, on the real clipboard and presses the paste keys. */
export async function paste({ text = '', html }: { text?: string; html?: string }) {
  const forms = JSON.stringify({ 'text/plain': text, ...(html && { 'text/html': html }) })
  await page.evaluate(`navigator.clipboard.write([new ClipboardItem(${forms})])`)
  await press('Control+v')
}

export const clipboardText = () => page.evaluate('navigator.clipboard.readText()')
