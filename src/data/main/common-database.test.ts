import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { DatabaseCall } from '../common/database-calls'
import { CommonDataBaseDao } from './common-database'
import { runCommonDataBaseMethod } from './common-database-operations'
import { databaseFolder } from './sqlite-database'

vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'common-')))
const log = { info: vi.fn(), error: vi.fn() }
vi.stubGlobal('__log', log)

let file: DatabaseSync
let dao: CommonDataBaseDao

// As on a computer without the sync service: neither the folder nor the table is there.
beforeAll(async () => {
  dao = CommonDataBaseDao.getInstance()
  await dao.getAppConfig({ openId: 'ann' })
  file = new DatabaseSync(join(databaseFolder(), 'Config.db'), { timeout: 5000 })
})

beforeEach(() => {
  file.exec('DROP TABLE IF EXISTS User; DELETE FROM SoftwareSet')
  log.info.mockClear()
  log.error.mockClear()
})

const ann = { openId: 'ann', nickName: 'Ann', smallAvatar: '/ann.png', token: 'secret-token', phone: '1' }
const nobody = { openId: '', nickName: '', smallAvatar: '', token: '', phone: '' }
const logged = () => JSON.stringify([log.info.mock.calls, log.error.mock.calls])

test('the last account is kept, with its token unreadable in the file and in the log', async () => {
  expect(await dao.getUserInfo({ openId: 'ann' })).toEqual(nobody)
  await dao.setUserInfo({ ...ann, nickName: 'Before' })
  const { Id } = await dao.getUserInfo({ openId: 'ann' })
  await dao.setUserInfo(ann)
  expect(await dao.getUserInfo({ openId: 'ann' })).toEqual({ ...ann, Id, userId: null })
  expect(JSON.stringify(file.prepare('SELECT * FROM User').all())).not.toContain('secret-token')
  expect(logged()).not.toContain('secret-token')

  await dao.setUserInfo({ ...ann, openId: 'bob' })
  expect(await dao.getUserInfo({ openId: 'ann' })).toEqual(nobody)
  await dao.logOut({ openId: 'somebody' })
  expect(await dao.getUserInfo({ openId: 'bob' })).toEqual(nobody)
})

test("an account's settings are created once, saved and read back", async () => {
  const answer = { data: [], code: 'SAVE_CODE', message: '保存成功' }
  expect(await dao.getAppConfig({ openId: 'ann' })).toBeUndefined()
  expect(await dao.initAppConfig({ openId: 'ann' })).toEqual(answer)
  const first = await dao.getAppConfig({ openId: 'ann' })
  expect(first).toMatchObject({ calendarSyncOn: 1, albumSyncOn: 0, timeZoneType: 'Asia/Shanghai', extData4: null })
  expect(first).toMatchObject({ noteWordTotalOn: '1', noteEncryFolderOn: false, noteDefaulteFontSize: '14' })

  // The page's store saves every field, also those derived from `extData3` and `extData4`.
  const changes = { noteWordTotalOn: '0', noteDefaulteFontSize: '18', extData4: '{"call":true}', birthday: 'x' }
  await dao.updateAppConfig({ ...first, ...changes, noteEncryFolderOn: true })
  expect(await dao.initAppConfig({ openId: 'ann' })).toEqual(answer)
  const saved = await dao.getAppConfig({ openId: 'ann' })
  expect(saved).toMatchObject({ ...changes, noteEncryFolderOn: true, extData3: '0', extData4: expect.any(String) })
  expect(JSON.parse(saved!.extData4 as string)).toEqual({
    call: true,
    noteEncryFolderOn: true,
    noteDefaulteFontSize: '18',
  })
})

test('a new account, which has no further settings yet, keeps its font size', async () => {
  await dao.initAppConfig({ openId: 'ann' })
  await dao.updateAppConfig({ ...(await dao.getAppConfig({ openId: 'ann' })), noteDefaulteFontSize: '18' })
  await dao.updateAppConfig({ openId: 'ann', notifyOn: 0 })
  expect(await dao.getAppConfig({ openId: 'ann' })).toMatchObject({ noteDefaulteFontSize: '18' })
})

test('further settings that are no JSON text are replaced with the next save, and nothing else is lost', async () => {
  await dao.initAppConfig({ openId: 'ann', extData4: 'rubbish', extData3: '0' })
  const read = await dao.getAppConfig({ openId: 'ann' })
  expect(read).toMatchObject({ noteWordTotalOn: '0', noteDefaulteFontSize: '14' })
  await dao.updateAppConfig({ ...read, notifyOn: 0 })
  expect(await dao.getAppConfig({ openId: 'ann' })).toMatchObject({
    notifyOn: 0,
    extData4: expect.stringMatching(/^{/),
  })
})

test('sorting the home functions leaves the word count setting alone', async () => {
  await dao.initAppConfig({ openId: 'v100000', extData3: '0' })
  await dao.saveHomeFunSort({ funSort: ['note', 'album'] })
  expect(await dao.getHomeFunSort()).toBe('["note","album"]')
  expect(await dao.getAppConfig({ openId: 'v100000' })).toMatchObject({ noteWordTotalOn: '0' })
})

const call = (request: DatabaseCall) =>
  new Promise((resolve) => runCommonDataBaseMethod(request, (...reply) => resolve(reply)))

test('a page can call the listed operations and nothing else', async () => {
  expect(await call({ methodName: 'getUserInfo', data: '{"openId":"x"}' })).toEqual([nobody])
  expect(log.info).toHaveBeenCalledWith('[runDataBaseMethod][getUserInfo]')
  for (const methodName of ['exec', 'constructor', 'transaction', 'nothing']) {
    const data = '"DROP TABLE SoftwareSet"'
    expect(await call({ methodName, data })).toEqual([undefined, new Error('method does not exist')])
  }
  expect(await call({})).toEqual([undefined, new Error('参数不全')])
  expect(await call({ methodName: 'setUserInfo', data: '{token: "secret-token"}' })).toEqual([
    undefined,
    expect.any(Error),
  ])
  expect(logged()).not.toContain('secret-token')
})
