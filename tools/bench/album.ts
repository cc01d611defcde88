/**
 * The album's list pages beside their bare statement, and its MD5 beside `md5sum`. The bridge is bundled as the program
 * has it, and works on files in the system's temporary folder.
 */
import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { databaseFolder } from '../../stand-ins/databases.ts'
import { openAlbumDatabase } from '../../stand-ins/sync-service/album-tables.ts'
import { median, type BenchRow } from './database.ts'

const STORED_ROWS = 100_000
/**
 * The seeded rows must fill every requested page, because expectPage rejects a reply with fewer
 * rows than this.
 */
const PAGE_ROWS = 100
const MIB = 1024 * 1024
const FILE_MIB = 1024
const BUNDLE = 'dist/bench/album'

const run = promisify(execFile)

/**
 * Type only: the source supplies the signatures, while the module that runs is the bundled one,
 * which a dynamic import by path leaves untyped.
 */
type Bridge = Awaited<ReturnType<typeof import('../../src/album/main/bridge.ts').startAlbum>>

/** In a process of its own: collecting the bundler's garbage here would count as a standstill. */
async function bundle() {
  // Two entries, so that the bench can import the list statements by themselves and run the same
  // SQL without the bridge.
  const input = { bridge: 'src/album/main/bridge.ts', statements: 'src/album/main/dao/list-statements.ts' }
  const options = { configFile: 'vite.main.config.ts', build: { outDir: BUNDLE, rolldownOptions: { input } } }
  // The options travel as JSON inside the script's text, so they may hold only plain data. A child
  // that exits with an error rejects here, and nothing is measured.
  await run(process.execPath, ['-e', `import('vite').then(({ build }) => build(${JSON.stringify(options)}))`])
}

const bundled = (name: string) => import(pathToFileURL(resolve(BUNDLE, `${name}.js`)).href)

export async function benchAlbum(): Promise<BenchRow[]> {
  await bundle()
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  process.env.TOLVANE_DATA = folder
  globalThis.__log = { info() {}, error: console.error }
  try {
    mkdirSync(databaseFolder(), { recursive: true })
    openAlbumDatabase(databaseFolder()).close()
    const bridge: Bridge = await (await bundled('bridge')).startAlbum(async () => {})
    // The elements are awaited in order: MD5 comes first, so its memory reading starts before the
    // 100,000 rows are inserted.
    return [...(await measureMd5(bridge, join(folder, 'video.mp4'))), ...(await measurePages(bridge))]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

async function measurePages(bridge: Bridge): Promise<BenchRow[]> {
  // Row 203 gets group 203 / 100 + 1 = 3 and index 3; row 205 gets group 0. As 7919 shares no
  // factor with 100,000, the remainders give each row a different clientCreateTime, in an order
  // unlike that of insertion.
  const database = openAlbumDatabase(databaseFolder())
  // One photo in twenty belongs to a burst of five; each row carries an upload record of the usual length.
  database.exec(`
    WITH RECURSIVE photo(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM photo LIMIT ${STORED_ROWS})
    INSERT INTO AlbumFront (metaId, fileName, mediaType, groupId, indexInGroup, clientCreateTime, createTime, original_media)
    SELECT n, n || '.jpg', 1, IIF(n % 100 < 5, n / 100 + 1, 0), n % 100, n * 7919 % ${STORED_ROWS}, n, hex(zeroblob(400))
    FROM photo`)
  const { LISTS, pageStatement } = await bundled('statements')
  const bare = database.prepare(pageStatement(LISTS.all))
  // Of every 100 rows five are one burst. Counted as a single entry, it leaves 96, so 96,000
  // entries make 960 full pages.
  const lastPage = (STORED_ROWS * 0.96) / PAGE_ROWS

  const rows: BenchRow[] = []
  for (const pageNum of [1, lastPage]) {
    const call = { methodName: 'getAlbumList', data: JSON.stringify({ navType: 1, pageNum, pageSize: PAGE_ROWS }) }
    // The parameters end with limit and offset: page 960 skips 95,900 entries.
    const bareTime = await median(async () => bare.all(null, PAGE_ROWS, (pageNum - 1) * PAGE_ROWS), 11)
    const value = await median(() => bridge.runDataBaseMethod(call, expectPage), 11)
    rows.push({
      name: `Album: page ${pageNum} of ${PAGE_ROWS} rows out of ${STORED_ROWS}`,
      value,
      target: 1.5 * bareTime + 3,
    })
  }
  database.close()
  return rows
}

/**
 * The cast to number is for the compiler, which would refuse to compare the length 0 of the type
 * [] with the constant 100. A missing reply or list throws too.
 */
function expectPage(reply: unknown) {
  if ((reply as { fileList?: [] })?.fileList?.length !== (PAGE_ROWS as number)) throw new Error('The page is not full')
}

async function measureMd5(bridge: Bridge, path: string): Promise<BenchRow[]> {
  // One random block is repeated 1024 times, so the file needs 1 MiB of memory here and not 1 GiB.
  await writeFile(path, Array(FILE_MIB).fill(randomBytes(MIB)))
  // Where md5sum cannot run, the time is NaN, and so is the target made from it: the table then
  // shows the row without a verdict.
  const bare = await median(() => run('md5sum', [path]), 3).catch(() => NaN)

  const before = process.memoryUsage.rss()
  let most = before
  // Memory is read only when the bridge calls this, so a peak between two calls goes unnoticed.
  const watchMemory = () => void (most = Math.max(most, process.memoryUsage.rss()))
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  // The delay monitor covers all three runs. Its maximum is in nanoseconds, hence the division by
  // 1e6 below.
  const value = await median(() => bridge.getLocalFileMd5({ path }, watchMemory), 3)
  delay.disable()

  return [
    { name: 'Album: MD5 of 1 GB', value, target: 1.3 * bare },
    { name: 'Album: longest standstill of the main process meanwhile', value: delay.max / 1e6, target: 10 },
    { name: 'Album: its growth meanwhile, in MB', value: (most - before) / MIB, target: 50 },
  ]
}
