import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

let program: Program
afterEach(() => program?.stop())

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
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('[app lifecycle] will-quit')
})

test('closing the main window ends the program', async () => {
  program = await Program.start()
  await program.page.close({ runBeforeUnload: true })
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('[window close] closewindow complete')
})

test('a page that the user has loaded anew stays, and its keys still reach the menu', async () => {
  program = await Program.start()
  await program.page.reload()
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
  const question = async () => {
    const pages = await program.browser.pages()
    const titles = await Promise.all(pages.map((page) => page.title().catch(() => '')))
    return pages[titles.indexOf('Quor汀岚坊')]
  }
  await until(question, 'the crash dialog')
  await (await question())!.locator('button::-p-text(退出)').click()
  expect(await program.exited).toBe(0)
})

test.each(['SIGKILL', 'SIGTERM'] as const)(
  'after %s nothing is left running, and a new start works',
  async (signal) => {
    const first = await Program.start()
    const browserProcess = first.browser
    first.child.kill(signal)
    await first.exited
    await until(() => !browserProcess.connected, 'the end of the browser')
    program = await Program.start({ data: first.data })
  },
)
