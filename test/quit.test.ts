/*
 * Ends the built program in several ways, from a click in the tray to a dead browser or a signal,
 * and checks its exit code, its log and what is left running. The tests keep their program in one
 * shared variable, from which the hook after each test stops it and deletes its data folder. Tray
 * and dialogs are reached over the child process's message channel, the page through Puppeteer.
 */
import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

let program: Program
afterEach(() => program?.stop())

/**
 * Posts a message as the page's own code would. The callback runs inside the page and can't see
 * variables from here, so the text is handed over as an argument: `send('QUIT_FLAG_CHANGE')` posts
 * `{"channel":"QUIT_FLAG_CHANGE","args":[]}`.
 */
const send = (channel: string, ...args: unknown[]) =>
  program.page.evaluate(
    (text) => (globalThis as never as Page).__shellLink.post(text),
    JSON.stringify({ channel, args }),
  )

interface Page {
  __shellLink: { post(text: string): void }
}

test('the tray quits a program that has nothing to finish', async () => {
  program = await Program.start()
  await until(() => program.shown('tray'), 'the tray icon')
  await program.shown('tray', 'menu', 1, 'click')
  // A program ended by a signal gives null here, so 0 also proves that it went by itself.
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('[app lifecycle] will-quit')
})

test("the system's close button asks as the page's does, and the answer ends the program", async () => {
  program = await Program.start()
  // With `runBeforeUnload` Puppeteer doesn't wait for the page to close, which leaves the page
  // usable for the answer.
  await program.page.close({ runBeforeUnload: true })
  await program.page.locator('::-p-text(Close app)').click()
  await program.page.locator('button::-p-text(OK)').click()
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('[window close] closewindow complete')
})

test('a window whose first screen fails can be closed too', async () => {
  program = await Program.start()
  const { page } = program
  const session = await page.createCDPSession()
  await session.send('Network.enable')
  await session.send('Network.setBlockedURLs', { urls: ['*NoteEditorPage*'] })
  // `replaceState` fires no `hashchange`, so the new address counts from the reload on, when the
  // block is already in place.
  await page.evaluate(`history.replaceState(null, '', '#/note/editor')`)
  await page.reload()
  await page.waitForSelector('::-p-text(has a problem)')
  await page.close({ runBeforeUnload: true })
  await page.locator('::-p-text(Close app)').click()
  await page.locator('button::-p-text(OK)').click()
  expect(await program.exited).toBe(0)
})

test('a page that the user has loaded anew stays, and its keys still reach the menu', async () => {
  program = await Program.start()
  await program.page.reload()
  // The text means "trying to close the window". A reload fires `beforeunload` just as a close
  // does, and must not be taken for one.
  expect(program.log()).not.toContain('尝试关闭窗体')
  await program.page.keyboard.down('Control')
  await program.page.keyboard.press('q').catch(() => {})
  expect(await program.exited).toBe(0)
})

test('a page that has stopped working does not hold the quit back for good', async () => {
  program = await Program.start()
  await until(() => program.shown('tray'), 'the tray icon')
  await send('QUIT_FLAG_CHANGE')
  await program.logged('[QUIT_FLAG_CHANGE]')
  // Not awaited, as the loop never returns. The rejection that comes when the page goes is caught,
  // or it would count as an unhandled error.
  program.page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {})
  await program.shown('tray', 'menu', 1, 'click')
  expect(await program.exited).toBe(0)
})

test('a dead page is told to the user, and no longer holds the quit back', async () => {
  program = await Program.start()
  await send('QUIT_FLAG_CHANGE')
  await program.page.goto('chrome://crash').catch(() => {})
  // On a busy computer the question comes in a browser of its own.
  await until(() => program.shown('dialogs', 0), 'the crash dialog')
  expect(await program.shown('dialogs', 0, 'buttons')).toEqual(['Quit', 'Reload'])
  expect(await program.shown('dialogs', 'length'), 'asked once').toBe(1)
  // 0 is the place of "Quit" in the list of buttons. `shown` passes on no arguments, hence the
  // direct `ask`.
  await program.ask(['shown', 'dialogs', 0, 'answer'], 0)
  expect(await program.exited).toBe(0)
})

test('a dead browser ends a program that nobody could be asked about', async () => {
  program = await Program.start()
  const session = await program.browser.target().createCDPSession()
  // The browser dies before it can reply, so the call may fail and only the program's exit is
  // awaited.
  session.send('Browser.crash').catch(() => {})
  expect(await program.exited).toBe(1)
  expect(program.output).toContain('has ended unexpectedly')
})

test.each(['SIGKILL', 'SIGTERM'] as const)(
  'after %s nothing is left running once the program has been started anew',
  async (signal) => {
    // A helper program that never gets to its connection can't notice that it is gone, nor can a browser that hangs.
    const env = { TOLVANE_HELPER_STAND_IN: resolve('stand-ins/helper-program.ts'), TOLVANE_HELPER_DELAY: '60000' }
    program = await Program.start({ env })
    const { child, data, exited } = program
    const running = (): { pid: number; mark: string }[] =>
      JSON.parse(readFileSync(join(data, 'halvorn', 'running-programs.json'), 'utf8'))
    await send('APP_PROCESS_COMMUNICATION', { appHashId: 'h', type: 'OPEN', payload: { appName: 'EXAMPLE' } })
    await until(() => running().some(({ mark }) => mark.includes('helper-program')), 'the helper program')
    // Noted before the kill, because the second run shares the data folder and with it this list.
    const left = running()
    // A stopped process can't react to a closed connection, and even SIGTERM stays pending; only
    // SIGKILL still ends it.
    process.kill(left.find(({ mark }) => mark.endsWith('browser'))!.pid, 'SIGSTOP')
    child.kill(signal)
    await exited
    program = await Program.start({ data })
    await until(() => !left.some(({ pid }) => isRunning(pid)), 'the end of all programs of the first run')
  },
)

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only checks the process, throwing if there is none.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
