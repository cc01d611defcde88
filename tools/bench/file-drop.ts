/** How fast a file goes that is dropped on the phone's picture in the web build, and what memory it takes. */
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import type { StandInPhone } from '../../stand-ins/phone.ts'
import { until } from '../../test/program.ts'
import { dropOnPicture } from '../../test/screen-share.ts'
import { inTurns, medianOf, timed } from '../bench-rounds.ts'
import type { BenchRow } from './database.ts'
import { withSharedScreen } from './screen-share.ts'

const run = promisify(execFile)

const ROUNDS = 5
const FILE_BYTES = 1024 ** 3
const MEMORY_LOOK_MS = 500
const GIVE_UP_MS = 5 * 60_000

export const benchFileDrop = () => withSharedScreen(dropLargeFile)

async function dropLargeFile(page: Page, phone: StandInPhone): Promise<BenchRow[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tolvane-bench-'))
  const file = join(folder, 'large.bin')
  writeFileSync(file, '')
  truncateSync(file, FILE_BYTES)
  const url = `http://${phone.host}:${phone.mirrorPort}/upload/web_drop_file_to_phone`
  const curl = () => timed(() => run('curl', ['-sS', '-X', 'POST', '-T', file, url]))
  async function drop() {
    phone.requests.length = 0
    await dropOnPicture(page, [file])
    await until(
      () => phone.requests.some(({ method, query }) => method === 'POST' && query.index),
      'the file',
      GIVE_UP_MS,
    )
    await page.waitForSelector('.upload', { hidden: true })
  }
  try {
    // The first reading fills the system's cache.
    await curl()
    const memory = [await browserMemory(page)]
    const times = await inTurns(ROUNDS, { curl, drop: () => timed(drop), bare: () => bareUpload(page, file, url) })
    const bareMs = medianOf(times.bare)
    // In a drop of its own: starting `ps` holds up this process, and with it the stand-in phone.
    const looks = setInterval(async () => memory.push(await browserMemory(page)), MEMORY_LOOK_MS)
    await drop().finally(() => clearInterval(looks))
    return [
      { name: 'curl: 1 GB (ms)', value: medianOf(times.curl), target: Number.NaN },
      { name: 'Bare page: one request with the same file (ms)', value: bareMs, target: Number.NaN },
      { name: 'File drop: the same file (ms)', value: medianOf(times.drop), target: bareMs * 1.15 },
      { name: "File drop: the browser's growth meanwhile (MB)", value: Math.max(...memory) - memory[0]!, target: 100 },
    ]
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** The fastest that a page can send a file: the browser writes a request's body 16 kB at a time, whoever sends it. */
async function bareUpload(beside: Page, file: string, url: string): Promise<number> {
  const page = await beside.browser().newPage()
  await page.goto(new URL('/', beside.url()).href)
  await page.setContent('<input type="file">')
  await (await page.$('input'))!.uploadFile(file)
  const body = `document.querySelector('input').files[0].slice()`
  return timed(() => page.evaluate(`fetch('${url}', { method: 'POST', body: ${body} })`)).finally(() => page.close())
}

/** In MB. The browser's processes form a group of their own. */
async function browserMemory(page: Page): Promise<number> {
  const { stdout } = await run('ps', ['-A', '-o', 'pgid=,rss='])
  const rows = stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number))
  return rows.reduce((sum, [group, kB]) => (group === page.browser().process()!.pid ? sum + kB! / 1024 : sum), 0)
}
