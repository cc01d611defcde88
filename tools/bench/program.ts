/** How fast the whole program starts and answers, and what it costs at rest, beside the bare browser on this machine. */
import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { findBrowser } from '../../src/platform/main/chromium/find-browser.ts'
import { Program } from '../../test/program.ts'
import { inTurns, medianOf } from '../bench-rounds.ts'
import type { BenchRow } from './database.ts'

const STARTS = 9
/**
 * With an even count the median is the upper of the middle two: index 100 of the sorted times.
 */
const CALLS = 200
/** The start ends with V8 giving back the memory that it took, 8 to 11 s later. */
const SETTLE_MS = 15_000
const REST_MS = 10_000
const BYTES_PER_MB = 1024 * 1024

export async function benchProgram(): Promise<BenchRow[]> {
  const data = mkdtempSync(join(tmpdir(), 'bench-'))
  // All starts of the program share one data folder, so only the first has to set it up.
  const sides = { bare: startBareBrowser, program: () => startProgram(data) }
  // The first start fills the disk cache and makes the profile.
  await inTurns(1, sides)
  const starts = await inTurns(STARTS, sides)
  const [bare, start] = [medianOf(starts.bare), medianOf(starts.program)]

  const program = await Program.start({ data })
  const roundTrip = await program.page.evaluate(timeCalls, CALLS)
  await wait(SETTLE_MS)
  const before = await processorTime(program)
  await wait(REST_MS)
  // The counter runs from the start of the process, so the difference of two readings is what
  // counts: 50 ms within 10,000 ms is 0.5 %.
  const busy = (((await processorTime(program)) - before) / REST_MS) * 100
  const memory = (await program.ask<number>(['memory'])) / BYTES_PER_MB
  await program.stop()

  // The bare browser has no target of its own, but sets the program's: 500 ms here allows the
  // program 800 ms.
  return [
    { name: 'Bare browser: process start to a page that answers (ms)', value: bare, target: Number.NaN },
    { name: 'Program: process start to mounted page (ms)', value: start, target: bare * 1.6 },
    { name: 'Bridge: round trip of a call (ms)', value: roundTrip, target: 2 },
    { name: 'Main process: memory at rest (MB)', value: memory, target: 120 },
    { name: 'Main process: processor time at rest (%)', value: busy, target: 1 },
  ]
}

async function startBareBrowser(): Promise<number> {
  const profile = join(tmpdir(), 'bench-bare-browser')
  const flags = ['--headless=new', '--remote-debugging-pipe', '--no-first-run', `--user-data-dir=${profile}`]
  // Chromium refuses to run as root with its sandbox. Windows has no `getuid`, hence the optional
  // call.
  if (process.getuid?.() === 0) flags.push('--no-sandbox')
  const start = performance.now()
  // With the debugging pipe, the browser reads commands from descriptor 3 and writes its answers
  // to descriptor 4, so the two pipes must stay in these places.
  const browser = spawn(findBrowser()!, [...flags, 'data:text/html,ready'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const [, , , to, from] = browser.stdio as unknown as [unknown, unknown, unknown, NodeJS.WritableStream, Readable]
  // Keeps everything received, since an answer may arrive in several chunks and is searched for as
  // text.
  let answers = ''
  from.on('data', (chunk) => (answers += chunk))
  // A zero byte ends each message in the pipe.
  const ask = (message: object) => to.write(`${JSON.stringify(message)}\0`)
  const answered = async (text: string) => {
    while (!answers.includes(text)) await wait(1)
  }
  // Attaches to the page as soon as it exists. `flatten` lets later messages name its session by
  // `sessionId` on this same pipe.
  ask({
    id: 1,
    method: 'Target.setAutoAttach',
    params: { autoAttach: true, waitForDebuggerOnStart: false, flatten: true },
  })
  await answered('"sessionId"')
  const sessionId = /"sessionId":"(\w+)"/.exec(answers)![1]
  ask({ id: 2, sessionId, method: 'Runtime.evaluate', params: { expression: 'document.body.textContent' } })
  await answered('"id":2')
  // Taken before the browser is killed, so that its shutdown doesn't count.
  const time = performance.now() - start
  browser.kill()
  // The next start uses the same profile folder, so this browser has to be gone first.
  await new Promise((done) => browser.once('exit', done))
  return time
}

async function startProgram(data: string): Promise<number> {
  // Wall-clock time, because it is compared with a moment written in the log; `performance.now()`
  // counts from another origin.
  const start = Date.now()
  const program = Program.run({ data })
  await program.mounted()
  // Take the time from the log, since this process only polls.
  const [moment = ''] = program
    .log()
    .match(/^[\d: .-]+(?=.*WINDOW_MOUNTED)/gm)!
    .slice(-1)
  await program.end()
  // The first 23 characters have room for a date and a time down to the millisecond.
  return Date.parse(moment.slice(0, 23)) - start
}

/** What the main process has used so far, in milliseconds. */
async function processorTime(program: Program): Promise<number> {
  const { user, system } = await program.ask<NodeJS.CpuUsage>(['processorTime'])
  // Node counts processor time in microseconds: 40,000 of user and 10,000 of system time make 50
  // ms.
  return (user + system) / 1000
}

/** Runs in the page. */
async function timeCalls(calls: number): Promise<number> {
  const bridge = globalThis as never as { hybridBridgeAsync(name: string): Promise<unknown> }
  const times: number[] = []
  for (let at = 0; at < calls; at++) {
    const start = performance.now()
    await bridge.hybridBridgeAsync('getMainWindowISMaximize')
    times.push(performance.now() - start)
  }
  return times.toSorted((a, b) => a - b)[Math.floor(calls / 2)]!
}
