/** Storing the largest attachment, beside a plain copy with its MD5. */
import { createHash, randomBytes } from 'node:crypto'
import { createReadStream, mkdtempSync } from 'node:fs'
import { copyFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { makeDatabases } from '../../stand-ins/databases.ts'
import { reachFileManager } from '../../test/file-manager.ts'
import { Program } from '../../test/program.ts'
import type { BenchRow } from './database.ts'

const MB = 1024 * 1024
const SIZE_MB = 200
const SAMPLE_MS = 20

/** Notes the longest time between two frames of the page. */
const WATCH_FRAMES = `{
  globalThis.longestFrame = 0
  let last = performance.now()
  const frame = () => {
    longestFrame = Math.max(longestFrame, performance.now() - last)
    last = performance.now()
    requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}`

export async function benchNoteFiles(): Promise<BenchRow[]> {
  const data = mkdtempSync(join(tmpdir(), 'bench-'))
  const source = join(data, 'large.bin')
  // The same random block 200 times, so this process holds only 1 MiB of it.
  await writeFile(source, Array<Buffer>(SIZE_MB).fill(randomBytes(MB)))
  makeDatabases(join(data, 'brolane', 'database'))
  const program = await Program.start({ data })
  const manager = await reachFileManager(program.page)
  // The first file opens the database.
  await manager.finish('FileUpload', `{ files: [new File(['x'], 'first.txt')] }`)
  await manager.choose(source)

  // The copy and the hash run one after the other, so the file is read twice. The digest itself is
  // not needed, only the time to feed it.
  const plain = await time(async () => {
    await copyFile(source, join(data, 'copy.bin'))
    await pipeline(createReadStream(source), createHash('md5'))
  })

  // Read after the first small upload, so that what opening the database takes is not counted as
  // growth.
  const before = await program.ask<number>(['memory'])
  let peak = before
  // Requests may overlap when an answer takes longer than 20 ms. As peak is read only after the
  // await, a late, lower answer cannot overwrite a higher one.
  const sampling = setInterval(async () => (peak = Math.max(await program.ask<number>(['memory']), peak)), SAMPLE_MS)
  // Starts the frame watch just before storing, so that the frames of the preparation stay out of
  // the maximum.
  await program.page.evaluate(WATCH_FRAMES)
  const stored = await time(async () => {
    // A failed upload may end early and would look fast, so any status but success throws instead
    // of giving a time.
    const [record] = await manager.finish('FileUpload', '{ files: pick() }')
    if (record!.status !== 'success') throw new Error(`The file ended as "${record!.status}"`)
  })
  clearInterval(sampling)
  // Must be read before the program stops, since the value lives in its page.
  const longestFrame = (await program.page.evaluate('longestFrame')) as number
  await program.stop()

  return [
    { name: 'Plain copy of 200 MB with its MD5 (ms)', value: plain, target: Number.NaN },
    { name: 'Note files: storing 200 MB (ms)', value: stored, target: plain * 2 },
    { name: 'Note files: longest frame meanwhile (ms)', value: longestFrame, target: 100 },
    { name: 'Note files: growth of the main process (MB)', value: (peak - before) / MB, target: 50 },
  ]
}

async function time(work: () => Promise<void>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
