/*
 * Checks packing and removal against real files in a temporary folder, which a stubbed environment
 * variable names anew before each test. `write` lays out module folders with chosen sizes and
 * ages, the functions under test pack or remove them, and `unpacked` or a directory listing shows
 * the result. Archives are read back with another zip library, so a mistake shared by writer and
 * reader can't hide.
 */
import { strFromU8, unzipSync } from 'fflate'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { appPaths } from '@/platform/main/app-paths'
import { getLogZip, getTxtFileZip, removeLogsBut, removeLogZip } from './log-archive'

/**
 * Passed as the folder limit in place of the default 300 MiB, so files of a thousand bytes are
 * enough to cross it.
 */
const LIMIT = 1000
const HOUR = 3_600_000
const log = vi.fn()

beforeEach(() => {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(os.tmpdir(), 'tolvane-test-')))
  vi.stubGlobal('__log', { info: log, error: log })
})

/**
 * The file starts with "text" and is then cut or padded with zero bytes to `size`. The time is set
 * last, because writing and truncating would both renew it.
 */
function write(path: string, size: number, hoursAgo = 0) {
  const file = join(appPaths.userData, 'log', path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, 'text')
  truncateSync(file, size)
  const time = new Date(Date.now() - hoursAgo * HOUR)
  utimesSync(file, time, time)
}

const unpacked = (archive: string) =>
  Object.fromEntries(Object.entries(unzipSync(readFileSync(archive))).map(([name, bytes]) => [name, strFromU8(bytes)]))

// `exact` holds 1000 bytes, which still counts as within the limit. `grown` holds 2000, of which
// the 47.9-hour-old half fits. `busy` has 1001 recent bytes, so a tip replaces them.
test('modules are packed whole up to the limit, above it their last two days, and a tip when those are too large', async () => {
  write('exact/a/é.log', LIMIT)
  write('grown/old.log', LIMIT, 49)
  write('grown/sub/new.log', LIMIT, 47.9)
  write('busy/1.log', LIMIT)
  write('busy/2.log', 1)
  write('grown_5_cut/left.log', 5)
  const archive = await getLogZip('17', LIMIT)
  const files = unpacked(archive)
  expect(Object.keys(files).toSorted()).toEqual(
    ['busy_17_cut/tip.txt', 'exact/a/é.log', 'grown_17_cut/new.log', 'overSizeLogInfo.txt'].toSorted(),
  )
  expect(files['exact/a/é.log']).toBe(`text${'\0'.repeat(LIMIT - 4)}`)
  expect(files['busy_17_cut/tip.txt']).toBe('该模块最近2天的日志大小为0.1M,超过100M，不打包该模块日志')
  const report = files['overSizeLogInfo.txt']!
  expect(report).toMatch(/^Number of Oversize Module Logs:2\n\n/)
  expect(report).toMatch(
    /ModuleLogPath: .*[\\/]grown, {2}TotalSize: 0.1M\nFileName: .*, Size:1KB, LastModifiedTime:\d{4}-\d\d-\d\d\nFileName/,
  )

  // The folder cut under stamp 5 must survive, since removal matches the ending `_17_cut`.
  await removeLogZip('17', 0)
  expect(readdirSync(appPaths.userData)).toEqual(['log'])
  expect(readdirSync(join(appPaths.userData, 'log')).toSorted()).toEqual(['busy', 'exact', 'grown', 'grown_5_cut'])
})

test('of all that was packed only what is wanted stays', async () => {
  write('busy/1.log', LIMIT + 1)
  for (const timeStamp of ['1', '2', '3']) await getLogZip(timeStamp, LIMIT)
  // Adds an `err-log-1.zip`, which goes only because removal runs with both error codes.
  await getTxtFileZip('1')
  await removeLogsBut('2')
  expect(readdirSync(appPaths.userData).toSorted()).toEqual(['log', 'log-2.zip', 'overSizeLogInfo-2.txt'])
  expect(readdirSync(join(appPaths.userData, 'log'))).toEqual(['busy', 'busy_2_cut'])
})

test('without an over-sized module the report says so, and can be sent alone', async () => {
  write('main/a.log', 4)
  await getLogZip('18')
  expect(unpacked(await getTxtFileZip('18'))).toEqual({ 'overSizeLogInfo.txt': 'Number of Oversize Module Logs:0\n\n' })
})

test.each(['', '../../x', 'undefined'])('no time stamp: %j', async (timeStamp) => {
  write('main/a.log', 4)
  await expect(getLogZip(timeStamp)).rejects.toThrow('no time stamp')
  await expect(removeLogZip(timeStamp, 0)).rejects.toThrow('no time stamp')
})
