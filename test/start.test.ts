/*
 * Starts the program under ordinary and broken conditions, and judges each start by its exit code,
 * output, log and files. Starts that should reach a window go through `start`, which lists them
 * for the cleanup. Starts that should end go through `Program.run`, and their tests wait for
 * `exited`. Two starts meet when they get the same data folder. The last test stays with a running
 * program and compares what its own page and a foreign one can ask of the main process.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

/**
 * `splice(0)` empties the list as it hands the programs over, so no later cleanup stops them a
 * second time.
 */
const running: Program[] = []
afterEach(async () => {
  await Promise.all(running.splice(0).map((program) => program.stop()))
})

async function start(options?: Parameters<typeof Program.start>[0]) {
  const program = await Program.start(options)
  running.push(program)
  return program
}

/**
 * Bound to the beginning of the line only: any message may follow. The `[T]` between level and
 * process is optional.
 */
const LOG_LINE = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}:\[(INFO|ERROR)\](\[T\])?\[main\]/

/** Windows keeps other users out by itself. */
const isOpenToOthers = (folder: string) => process.platform !== 'win32' && (statSync(folder).mode & 0o077) > 0

test('a second start hands its switches to the first and ends; log and data folders are as they should', async () => {
  const first = await start()
  // The bits for group and others must all be off: 0o700 & 0o077 gives 0, while 0o755 leaves 0o055
  // and would put the folder's name into the list.
  expect(['halvorn', 'brolane'].filter((name) => isOpenToOthers(join(first.data, name)))).toEqual([])
  // The shared data folder makes this the second start. The space, the quotes, the Chinese
  // characters and the & in the switches would show if they were split or cut on the way.
  const second = Program.run({
    data: first.data,
    switches: ['--n=An "拓澜"', '--questnotifyurl=http://q.example/?a=1&b=2'],
  })
  expect(await second.exited).toBe(0)
  // Polled, because the last output of a process can arrive after its exit.
  await expect.poll(() => second.output).toBe('Tolvane is already running, and has been told of this start.\n')
  await first.logged('[questNotifyUrl] http://q.example/?a=1&b=2')
  await first.logged('App exist:false')
  // Without `trimEnd` the final line break would yield an empty last line, which fails the
  // pattern.
  const lines = first.log().trimEnd().split('\n')
  expect(lines.filter((line) => !LOG_LINE.test(line))).toEqual([])
})

test('a start that comes while the one before it is ending takes its place', async () => {
  const first = Program.run()
  await first.logged('commandLine')
  // The end is not awaited, so the next start overlaps with it. The code 0 at the end shows an
  // orderly exit, as a process that dies of the signal itself has no exit code.
  first.child.kill()
  await start({ data: first.data })
  expect(await first.exited).toBe(0)
})

test('started for a clicked notification while nothing runs, it ends at once without a window', async () => {
  const program = Program.run({ switches: ['--pendingintentid=abc'] })
  expect(await program.exited).toBe(0)
  expect(program.log()).toContain('call App pendingIntentId:abc')
  // The browser's profile would be in this folder, so its absence shows that no browser was
  // started.
  expect(existsSync(join(program.data, 'halvorn', 'browser'))).toBe(false)
})

test('damaged files are put aside, and the program starts with defaults, also on a computer with another name', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'halvorn')
  mkdirSync(join(folder, 'browser'), { recursive: true })
  // Chromium locks a profile with a symbolic link that names the computer and the process. This
  // one names another computer, which Chromium by itself takes for a profile in use elsewhere.
  symlinkSync('earlier-name-4711', join(folder, 'browser', 'SingletonLock'))
  for (const name of ['store.json', 'window-state.json']) writeFileSync(join(folder, name), '{"half')
  writeFileSync(join(folder, 'config.ini'), Buffer.from([0, 255, 254, 10, 91]))
  // A regular file stands where the folder for the logs belongs. It is not among the names
  // expected below.
  writeFileSync(join(folder, 'log'), 'no folder')
  await start({ data })
  // Takes the name in front of '.damaged-'. Files without that mark give an empty array, which
  // `flatMap` drops.
  const aside = readdirSync(folder).flatMap((name) => name.match(/(.*)\.damaged-/)?.[1] ?? [])
  expect(aside.toSorted()).toEqual(['config.ini', 'store.json', 'window-state.json'])
})

test('stored values of the wrong kind count as missing', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  mkdirSync(join(data, 'halvorn'))
  // Valid JSON, so the file is not damaged as a whole: only the values are objects where they
  // should not be. The width below is the one of a start without them.
  writeFileSync(join(data, 'halvorn', 'store.json'), '{"lastDisplay":{},"countryCode":{}}')
  const { page } = await start({ data })
  expect(await page.evaluate('innerWidth')).toBe(872)
})

test('a data folder that is no folder gives one clear line', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  writeFileSync(join(data, 'halvorn'), '')
  const program = Program.run({ data })
  expect(await program.exited).toBe(1)
  // The array has a single element, so a second line of output, such as a stack trace, would fail
  // the test.
  expect(program.output.trim().split('\n')).toEqual([expect.stringContaining("Tolvane can't write to its data folder")])
})

// The first path leads to nothing. The second is Node itself, which can be started but is no
// browser and ends.
test.each([
  ['none was found', '/nowhere'],
  ['it ended at once', process.execPath],
])('a browser that can not be used gives one clear line: %s', async (reason, program) => {
  const start = Program.run({ env: { TOLVANE_BROWSER: program } })
  expect(await start.exited).toBe(1)
  expect(start.output.trim().split('\n').at(-1)).toContain(reason)
  // Lines that begin with 'at' after a space are those of a stack trace.
  expect(start.output).not.toMatch(/^\s+at /m)
})

test.runIf(process.platform === 'linux')("a browser's own reason for not starting is told", async () => {
  const start = Program.run({ env: { DISPLAY: ':4711' } })
  expect(await start.exited).toBe(1)
  expect(start.output).toMatch(/saying "Missing X server or \$DISPLAY.* or DISPLAY \(:4711\) to a screen/)
})

test('the page calls the main process by name, and nobody else can', async () => {
  const { page, browser } = await start()
  const call = (name: string) =>
    page.evaluate((method) => (globalThis as never as Bridge).hybridBridgeAsync(method), name)
  expect(await call('getMainWindowISMaximize')).toEqual({ isMax: false })
  await expect(call('closeSlaveWindow')).rejects.toThrow()

  const site = createServer((_request, response) => response.end('<title>foreign</title>')).listen(0)
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  // `void` keeps `evaluate` from having to hand back the window that `open` returns.
  await page.evaluate(`void open('${address}', '', 'popup')`)
  const foreignPage = async () => (await browser.pages()).find((other) => other.url() === address)
  await until(foreignPage, 'the foreign window')
  const foreign = (await foreignPage())!
  expect(await foreign.evaluate('[typeof __shellLink, typeof hybridBridge]')).toEqual(['undefined', 'undefined'])
  // The browser offers this binding to every page, but the main process ignores foreign ones.
  await until(() => foreign.evaluate('typeof __shellPost === "function"'), 'the binding')
  // Had this message been obeyed, the program would be ending, and the call on the next line would
  // get no answer.
  await foreign.evaluate(`__shellPost('{"channel":"postMessage","args":[{"bridgeName":"exitApp","cid":1}]}')`)
  expect(await call('getMainWindowISMaximize')).toEqual({ isMax: false })
  site.close()
})

interface Bridge {
  hybridBridgeAsync(name: string): Promise<unknown>
}
