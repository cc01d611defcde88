/** The web build's screen share: how far its picture is behind the phone, and how fast a dropped file goes. */
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { startPhone, type StandInPhone } from '../../stand-ins/phone.ts'
import { until } from '../../test/program.ts'
import { dropOnPicture, shareScreen } from '../../test/screen-share.ts'
import { startWebSite } from '../../test/web-site.ts'
import { SUITE } from '../web-host.ts'
import type { BenchRow } from './database.ts'

const run = promisify(execFile)

const LATER_MS = 5 * 60_000
const SAMPLE_FRAMES = 75
/** What the player gives each frame on the video's own time line. */
const FRAME_SECONDS = 0.016
const FILE_BYTES = 1024 ** 3
const SHARE_OF_CURL = 0.7
const MEMORY_LOOK_MS = 500

/** Notes when each frame arrives, before the program's own listener has it. */
const NOTE_ARRIVALS = `
  globalThis.arrivals = []
  WebSocket = class extends WebSocket {
    constructor(url) {
      super(url)
      this.addEventListener('message', ({ data }) => typeof data === 'string' || arrivals.push(performance.now()))
    }
  }`

export async function benchScreenShare(): Promise<BenchRow[]> {
  await run(process.execPath, ['tools/build.ts', '--web'])
  const [site, phone] = await Promise.all([startWebSite(), startPhone({ servesBrowsers: true })])
  try {
    const page = await site.open(`${SUITE}#/screenshare`)
    await page.evaluate(NOTE_ARRIVALS)
    await shareScreen(page, phone.host)
    const later = wait(LATER_MS)
    const first = await delayOfPicture(page)
    const drop = await dropLargeFile(page, phone)
    await later
    return [
      { name: 'Screen share: picture behind the phone (ms)', value: first, target: 200 },
      { name: 'Screen share: the same after five minutes (ms)', value: await delayOfPicture(page), target: 200 },
      ...drop,
    ]
  } finally {
    await Promise.all([site.stop(), phone.close()])
  }
}

/** The median, from a frame's arrival to its display. */
const delayOfPicture = (page: Page) =>
  page.evaluate(`(async () => {
    const video = document.querySelector('video')
    const delays = []
    while (delays.length < ${SAMPLE_FRAMES}) {
      const frame = await new Promise((next) => video.requestVideoFrameCallback((_, facts) => next(facts)))
      delays.push(frame.expectedDisplayTime - arrivals[Math.round(frame.mediaTime / ${FRAME_SECONDS})])
    }
    return delays.sort((a, b) => a - b)[delays.length >> 1]
  })()`) as Promise<number>

async function dropLargeFile(page: Page, phone: StandInPhone): Promise<BenchRow[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tolvane-bench-'))
  const file = join(folder, 'large.bin')
  writeFileSync(file, '')
  truncateSync(file, FILE_BYTES)
  const url = `http://${phone.host}:${phone.mirrorPort}/upload/web_drop_file_to_phone`
  const curl = () => timed(() => run('curl', ['-sS', '-X', 'POST', '-T', file, url]))
  try {
    // The first reading fills the system's cache.
    await curl()
    const curlMs = await curl()
    const memory = [await browserMemory(page)]
    const looks = setInterval(async () => memory.push(await browserMemory(page)), MEMORY_LOOK_MS)
    const dropMs = await timed(async () => {
      await dropOnPicture(page, [file])
      await until(
        () => phone.requests.some(({ method, query }) => method === 'POST' && query.index),
        'the file',
        LATER_MS,
      )
    }).finally(() => clearInterval(looks))
    return [
      { name: 'File drop: 1 GB, against 0.7 of the speed of curl (ms)', value: dropMs, target: curlMs / SHARE_OF_CURL },
      { name: "File drop: the browser's growth meanwhile (MB)", value: Math.max(...memory) - memory[0]!, target: 100 },
    ]
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** In MB. The browser's processes form a group of their own. */
async function browserMemory(page: Page): Promise<number> {
  const { stdout } = await run('ps', ['-A', '-o', 'pgid=,rss='])
  const rows = stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number))
  return rows.reduce((sum, [group, kB]) => (group === page.browser().process()!.pid ? sum + kB! / 1024 : sum), 0)
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
