import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { AES } from '../common/cipher'
import { createLogger, flushLogs } from './logger'
import { RotatingFile } from './rotating-file'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(os.tmpdir(), 'tolvane-log-'))
})

const LINE = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}:\[(INFO|ERROR)\]/

test('lines have one form, in the order of the calls, and the encrypted twin shares the file', async () => {
  const log = createLogger({ name: 'main', logDir: folder })
  const secret = createLogger({ name: 'main', logDir: folder, encrypt: true })
  log.info('startInstall pathToApk %s', '/a b.apk', 'left out')
  log.error('LOG_FILE_ARCHIVE_ERROR: ', new Error('disk\r\nfull'))
  secret.info('拓澜')
  log.info('')
  await flushLogs()
  // At midnight there are two files.
  const files = readdirSync(join(folder, 'main')).toSorted()
  const lines = files.flatMap((name) =>
    readFileSync(join(folder, 'main', name), 'utf8')
      .split('\n')
      .slice(0, -1),
  )
  expect(lines.every((line) => LINE.test(line))).toBe(true)
  expect(lines.map((line) => line.replace(/^.{24}/, ''))).toEqual([
    '[INFO][main]startInstall pathToApk /a b.apk',
    '[ERROR][main]LOG_FILE_ARCHIVE_ERROR:  disk full',
    `[INFO][T][main][${AES.Encrypt('拓澜')}]`,
    '[INFO][main]',
  ])
})

test('a new day and a full file begin a new file, the oldest go, and a folder that was cleared away comes back', async () => {
  let now = new Date(2024, 0, 25, 23, 59)
  const open = () => new RotatingFile({ folder, stem: 'main', maxBytes: 100, now: () => now })
  let file = open()
  const write = async (text: string) => {
    file.append(text)
    await file.flush()
  }
  await write('x'.repeat(100))
  await write('second')
  file = open()
  await write('after a new start')
  now = new Date(2024, 0, 26, 0, 0)
  await write('next day')
  expect(readdirSync(folder).toSorted()).toEqual([
    'main-2024-01-25.1.log',
    'main-2024-01-25.log',
    'main-2024-01-26.log',
  ])
  expect(readFileSync(join(folder, 'main-2024-01-25.1.log'), 'utf8')).toBe('second\nafter a new start\n')
  for (let at = 0; at < 8; at++) await write('x'.repeat(100))
  expect(readdirSync(folder)).toHaveLength(7)
  expect(readdirSync(folder)).not.toContain('main-2024-01-25.log')
  rmSync(folder, { recursive: true })
  await write('next')
  expect(readdirSync(folder)).toHaveLength(1)
})
