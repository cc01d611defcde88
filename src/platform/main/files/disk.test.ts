/*
 * Runs the disk functions on real files in a fresh temporary folder, and downloads from a local
 * HTTP server. Each test starts with `source` as the folder's only entry, so listing a folder
 * afterwards reveals leftovers. A server closes when its test ends.
 */
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import * as fs from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { copy, md5, walk } from './disk'
import { download } from './transfers'

/**
 * At 1 MiB a chunk this takes three reads, so a copy can be cancelled midway.
 */
const BYTES = randomBytes(3_000_000)
let root: string
let source: string

beforeEach(() => {
  root = fs.mkdtempSync(join(tmpdir(), 'files-'))
  source = join(root, 'source')
  fs.writeFileSync(source, BYTES)
  return () => fs.rmSync(root, { recursive: true })
})

async function serve(answer: RequestListener) {
  const server = createServer(answer)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  // `close` alone would wait for the connection of an answer that never ends.
  onTestFinished(() => server.close().closeAllConnections())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
}

test('a walk gives all files, and ends at a link that leads back or nowhere', async () => {
  fs.mkdirSync(join(root, 'may'))
  fs.writeFileSync(join(root, 'may/1.jpg'), 'one')
  // Its real path is that of `root`, which is already being walked, so `walk` returns nothing for
  // it.
  fs.symlinkSync(root, join(root, 'may/again'))
  fs.symlinkSync(join(root, 'gone'), join(root, 'may/broken'))
  expect((await walk(root)).map(({ path }) => path)).toEqual([`${root}/may/1.jpg`, `${root}/source`])
})

test('the MD5 of a range ends with the file', async () => {
  const expected = createHash('md5').update(BYTES.subarray(5)).digest('hex')
  // The end is cut to the file's size, 3,000,000, which leaves 2,999,995 bytes to hash.
  expect(await md5(source, { start: 5, end: 9e9 })).toBe(expected)
})

test('a copy makes its folders; a cancelled or refused one leaves the target as it was', async () => {
  const target = join(root, 'new/deep/copy')
  await copy(source, target)
  expect(fs.readFileSync(target).equals(BYTES)).toBe(true)

  fs.writeFileSync(target, 'old')
  const control = new AbortController()
  // Progress is first told after one chunk; the abort then makes `readChunks` throw before it
  // reads the second.
  await expect(
    copy(source, target, {}, { signal: control.signal, onProgress: () => control.abort() }),
  ).rejects.toThrow()
  // `keepExisting` is checked only after the temporary file is written, so this refusal has one to
  // clean up too.
  await expect(copy(source, target, { keepExisting: true })).rejects.toMatchObject({ code: 'EEXIST' })
  expect(fs.readFileSync(target, 'utf8')).toBe('old')
  expect(fs.readdirSync(join(root, 'new/deep'))).toEqual(['copy'])
})

test.each<[string, RequestListener]>([
  ['HTTP_404', (_, response) => response.writeHead(404).end('Not Found')],
  ['ETIMEDOUT', (_, response) => response.write('half')],
  ['ECONNRESET', (_, response) => response.write('half', () => response.destroy())],
])('a download that ends in %s leaves no file', async (code, answer) => {
  await expect(download(await serve(answer), join(root, 'new'), { idleMs: 1000 })).rejects.toMatchObject({ code })
  expect(fs.readdirSync(root)).toEqual(['source'])
})

test('a download that flows may take longer than its time-out', async () => {
  const url = await serve((_, response) => {
    let left = 30
    // Thirty writes 50 ms apart take about 1.5 s, longer than `idleMs`, but each chunk that
    // arrives restarts the timer.
    const drip = setInterval(() => (left-- ? response.write('x') : response.end()), 50)
    response.on('close', () => clearInterval(drip))
  })
  expect(await download(url, join(root, 'new'), { idleMs: 1000 })).toMatchObject({ size: 30 })
})
