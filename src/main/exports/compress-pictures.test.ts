/*
 * Sends real pictures through the picture operations and the child process they start, then looks
 * at the files that come out. The data folder is a fresh temporary one, shared by both tests. They
 * must run in order, as the second writes into the `temp` folder that the first leaves behind.
 */
import { existsSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test, vi } from 'vitest'
import { pictureOperations } from './compress-pictures'

const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
const at = (name: string) => join(data, name)
const temp = join(data, 'halvorn', 'temp', 't1')

beforeAll(async () => {
  vi.stubEnv('TOLVANE_DATA', data)
  vi.stubGlobal('__log', { info() {}, error() {} })
  const picture = sharp({ create: { width: 540, height: 270, channels: 3, background: 'red' } })
  // Orientation 6 means a quarter turn, so 540 × 270 is seen as 270 × 540. Scaled to 1080 wide,
  // that makes the 2160 height expected below.
  await picture.withMetadata({ orientation: 6 }).toFile(at('a.jpg'))
  // An ending the child doesn't know makes it write PNG.
  await picture.png().toFile(at('b.unknown'))
  writeFileSync(at('text.png'), 'no picture')
})

const compress = (imgUrls: string[], tempId = 't1') =>
  new Promise<unknown>((resolve) => {
    pictureOperations.imagesCompress!({ imgUrls, tempId }, resolve, {} as never)
  })

const clear = (tempId: string) =>
  new Promise((resolve) => void pictureOperations.clearTemp!({ tempId }, resolve, {} as never))

test('pictures come back upright and 1080 pixels wide; what is none comes back as it is', async () => {
  const paths = [at('a.jpg'), at('missing.jpg'), at('text.png'), at('b.unknown')]
  const answer = (await compress(paths)) as { code: number; data: string[] }
  expect(answer).toEqual({
    code: 0,
    msg: 'success',
    data: [expect.stringMatching(/0-\d+-\d+\.jpeg$/), paths[1], paths[2], expect.stringMatching(/3-\d+-\d+\.png$/)],
  })
  expect(await sharp(answer.data[0]).metadata()).toMatchObject({ width: 1080, height: 2160, format: 'jpeg' })
  // Only the two converted pictures are there; the other two paths came back unchanged.
  expect(readdirSync(temp)).toHaveLength(2)

  expect([await clear('t1'), existsSync(temp)]).toEqual([true, false])
  // Joined as it stands, this id would lead from `temp` up to the source picture, which must
  // survive.
  await clear('../../a.jpg')
  expect(existsSync(at('a.jpg'))).toBe(true)
})

test('nothing to do, and a folder that cannot be made', async () => {
  expect(await compress([])).toEqual({ code: 0, msg: 'success', data: [] })
  // A file now stands where the output folder should be, so making folders under it fails with
  // ENOTDIR.
  writeFileSync(at('halvorn/temp/file'), '')
  expect(await compress([at('a.jpg')], 'file')).toMatchObject({
    code: 1,
    msg: expect.stringContaining('ENOTDIR'),
  })
})
