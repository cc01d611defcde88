/*
 * Runs the program against a local cloud that records its requests, and checks which logs and
 * crash dumps arrive there. The first test starts the program twice on one data folder, because
 * `store.json` carries the unsent upload from one run to the next. Each test gets a new cloud, so
 * `arrived` counts only its own requests.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cloudAnswers, startCloud, type StandInCloud } from '../stand-ins/cloud'
import { Program, until } from './program'

let cloud: StandInCloud
let program: Program
beforeEach(async () => {
  cloud = await startCloud()
})
afterEach(async () => {
  await program.stop()
  await cloud.stop()
})

const start = (data?: string) => Program.start({ data, env: { TOLVANE_CLOUD_STAND_IN: cloud.url } })
const arrived = (path: string) => cloud.requests.filter((request) => request.path === path)

test('logs that could not be sent are sent at the next start, and then nothing of them is left', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'halvorn')
  mkdirSync(folder)
  // Plants an upload that is still owed, so the program tries it right at its start. The time
  // stamp returns in the names of the files made for it, by which `made` finds them.
  writeFileSync(join(folder, 'store.json'), '{"isReUploadLog":true,"logId":"f-1","logTimeStamp":"1700000000000"}')
  const stored = () => JSON.parse(readFileSync(join(folder, 'store.json'), 'utf8'))
  const made = () => readdirSync(folder).filter((name) => name.includes('1700000000000'))

  const route = '/feedback/upload/log'
  cloud.tell(route, cloudAnswers.refused)
  program = await start(data)
  await until(() => arrived(route).length === 1, 'the first upload')
  const pageLog = join(folder, 'log', 'framework_log', 'render')
  const said = () => readdirSync(pageLog).map((name) => readFileSync(join(pageLog, name), 'utf8'))
  await until(() => said().join('').includes('请求日志上传接口出错'), 'its failure')
  // After the refusal both the debt and its files must remain, or the next start would have
  // nothing to send.
  expect(stored()).toMatchObject({ isReUploadLog: true, logId: 'f-1' })
  expect(made().toSorted()).toEqual(['log-1700000000000.zip', 'overSizeLogInfo-1700000000000.txt'])
  program.child.kill()
  // The second start uses the same folder, so the first process has to be gone before it.
  await program.exited

  program = await start(data)
  await until(() => !made().length, 'the removal of the archive')
  // Skips the refused request and takes the body of the second.
  const [, { body }] = arrived(route) as [unknown, { body: string }]
  expect(body).toMatch(/name="file"; filename="log\.zip"\r\nContent-Type: application\/zip\r\n\r\nPK/)
  expect(body).toMatch(/name="id"\r\n\r\nf-1\r\n/)
  expect(body).toContain('framework_log/main/main-')
  // The flag is polled separately, since the archive can be gone before the store is written.
  await until(() => stored().isReUploadLog === false, 'the end of the debt')
  expect(stored()).not.toHaveProperty('logId')
})

test('the dump of a page that has crashed is sent', async () => {
  program = await start()
  // The navigation fails because the page dies under it, and that rejection is expected.
  await program.page.goto('chrome://crash').catch(() => {})
  await until(() => arrived('/feedback/upload/dump').length, 'the dump')
  const { body } = arrived('/feedback/upload/dump')[0]!
  expect(body).toContain('name="openid"\r\n\r\nvistor')
  // Minidump files begin with these letters, so the dump itself was sent and not just the form's
  // fields.
  expect(body).toContain('MDMP')
  await program.logged('A crash report was sent')
})
