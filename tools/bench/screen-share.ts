/** The web build's screen share: how far its picture is behind the phone. */
import { execFile } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { startPhone, type StandInPhone } from '../../stand-ins/phone.ts'
import { shareScreen } from '../../test/screen-share.ts'
import { startWebSite } from '../../test/web-site.ts'
import { SUITE } from '../web-host.ts'
import type { BenchRow } from './database.ts'

const LATER_MS = 5 * 60_000
const SAMPLE_FRAMES = 75
/** What the player gives each frame on the video's own time line. */
const FRAME_SECONDS = 0.016

/** Notes when each frame arrives, before the program's own listener has it. */
const NOTE_ARRIVALS = `
  globalThis.arrivals = []
  WebSocket = class extends WebSocket {
    constructor(url) {
      super(url)
      this.addEventListener('message', ({ data }) => typeof data === 'string' || arrivals.push(performance.now()))
    }
  }`

export const benchScreenShare = () =>
  withSharedScreen(async (page) => {
    const first = await delayOfPicture(page)
    await wait(LATER_MS)
    return [
      { name: 'Screen share: picture behind the phone (ms)', value: first, target: 200 },
      { name: 'Screen share: the same after five minutes (ms)', value: await delayOfPicture(page), target: 200 },
    ]
  })

/** Measures while the web build's page shows the stand-in phone's screen. */
export async function withSharedScreen(measure: (page: Page, phone: StandInPhone) => Promise<BenchRow[]>) {
  await promisify(execFile)(process.execPath, ['tools/build.ts', '--web'])
  const [site, phone] = await Promise.all([startWebSite(), startPhone({ servesBrowsers: true })])
  try {
    const page = await site.open(`${SUITE}#/screenshare`)
    await page.evaluate(NOTE_ARRIVALS)
    await shareScreen(page, phone.host)
    return await measure(page, phone)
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
