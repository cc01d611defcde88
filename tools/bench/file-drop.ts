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
import type { BenchRow } from './database.ts'
import { withSharedScreen } from './screen-share.ts'

const run = promisify(execFile)

const FILE_BYTES = 1024 ** 3
const SHARE_OF_CURL = 0.7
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
    const curlMs = await curl()
    const memory = [await browserMemory(page)]
    const dropMs = await timed(drop)
    // In a drop of its own: starting `ps` holds up this process, and with it the stand-in phone.
    const looks = setInterval(async () => memory.push(await browserMemory(page)), MEMORY_LOOK_MS)
    await drop().finally(() => clearInterval(looks))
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
