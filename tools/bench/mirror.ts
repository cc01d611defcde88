/** How soon the mirroring program starts after a click, and how smoothly a long list of transfer records scrolls. */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { PORTS } from '../../src/base/common/ports.ts'
import { startPhone } from '../../stand-ins/phone.ts'
import { HELPER_STAND_INS, tellHelper } from '../../test/helper-programs.ts'
import { Program, until } from '../../test/program.ts'
import type { BenchRow } from './database.ts'

const STARTS = 5
const RECORDS = 10_000
const FRAMES = 600
/** The phone is asked for its picture once a second at most. */
const PAUSE_MS = 1000
/**
 * Matches only while the button is not busy, so a wait on it also waits for the previous switch to
 * finish.
 */
const MIRROR_BUTTON = '.mirror-card .feature-button[aria-busy=false]'

export async function benchMirror(): Promise<BenchRow[]> {
  const phone = await startPhone({ port: PORTS.phoneConnection })
  const program = await Program.start({ switches: ['--h=127.0.0.1', '--n=T1'], env: HELPER_STAND_INS })
  try {
    await program.logged('addWs: moduleName=QUORSCREEN')
    await program.page.waitForSelector('.connection-dialog', { hidden: true })
    await program.page.locator('.device-row--connected [role=link]').click()
    const times: number[] = []
    // One after the other: each restart leaves mirroring on, which the next one needs in order to
    // turn it off.
    for (let at = 0; at < STARTS; at++) times.push(await restartMirroring(program))
    const start = times.toSorted((a, b) => a - b)[Math.floor(STARTS / 2)]!
    const longestFrame = await scrollRecords(program.page)
    return [
      { name: "Mirroring: click to its program's start, with the 500 ms it must wait (ms)", value: start, target: 600 },
      { name: 'Transfer records: longest frame while 10,000 are scrolled (ms)', value: longestFrame, target: 50 },
    ]
  } finally {
    await program.stop()
    await phone.close()
  }
}

/**
 * Mirroring must be on when this is called, since it first clicks the button that reads "Turn
 * off".
 */
async function restartMirroring(program: Program): Promise<number> {
  // The lookahead checks the rest of the line, but only the leading time stamp is returned. Its
  // first 23 characters reach to the milliseconds, as in "2024-01-01 12:00:00.250". Without a
  // match the list is empty.
  const starts = () => program.log().match(/^[\d: .-]+(?=.*appName = QUORSCREEN.*Alive:true)/gm) ?? []
  await program.page.locator(`${MIRROR_BUTTON}::-p-text(Turn off)`).click()
  const button = await program.page.waitForSelector(`${MIRROR_BUTTON}::-p-text(Turn on)`)
  await wait(PAUSE_MS)
  // Starts of earlier rounds are still in the log, so only a growing count shows the new one.
  const before = starts().length
  // The point is worked out before the clock starts. A locator's click would add its own waiting
  // and checks to the measured time.
  const { x, y } = await button!.clickablePoint()
  const clickedAt = Date.now()
  await program.page.mouse.click(x, y)
  await until(() => starts().length > before, 'the mirroring program')
  // The log has the moment itself: this process only looks every now and then.
  return Date.parse(starts().at(-1)!.slice(0, 23)) - clickedAt
}

async function scrollRecords(page: Page): Promise<number> {
  await tellHelper('xdfs', 'flood', String(RECORDS))
  await page.locator('button::-p-text(File transfer history)').click()
  await page.waitForSelector('.record', { visible: true })
  await wait(PAUSE_MS)
  // Runs in the page and takes the gaps between animation frames. 10,000 records over 600 frames
  // are about 17 records a frame. The longest gap counts, not a median, because a single hitch is
  // what a user sees.
  return page.evaluate(`(async () => {
    const list = document.querySelector('.records')
    let last = await new Promise(requestAnimationFrame)
    let longest = 0
    for (let frame = 1; frame <= ${FRAMES}; frame++) {
      list.scrollTop = (list.scrollHeight * frame) / ${FRAMES}
      const now = await new Promise(requestAnimationFrame)
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  })()`) as Promise<number>
}
