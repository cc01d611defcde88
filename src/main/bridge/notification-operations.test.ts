import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { shown } from '@/platform/main/shown'
import { notificationOperations } from './notification-operations'

let folder: string
let received: string
const reply = vi.fn()

beforeEach(() => {
  for (const name of ['DISPLAY', 'WAYLAND_DISPLAY']) vi.stubEnv(name, '')
  vi.stubGlobal('__log', { info() {}, error() {} })
  folder = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  received = join(mkdtempSync(join(os.tmpdir(), 'tolvane-test-')), 'received')
  writeFileSync(received, 'content')
  reply.mockClear()
})

async function save(fileName: string, answer: string[] | undefined) {
  const done = notificationOperations.saveFile!({ fileName, originPath: received }, reply, {} as never)
  shown.dialogs.at(-1)!.answer(answer)
  await done
}

test("a received file stays in the chosen folder, whatever its name says, and leaves the others' alone", async () => {
  writeFileSync(join(folder, 'a.txt'), 'mine')
  await save('../../a.txt', [folder])
  const [other, name] = readdirSync(folder).toSorted().toReversed()
  expect([other, readFileSync(join(folder, other!), 'utf8')]).toEqual(['a.txt', 'mine'])
  expect(name).toMatch(/^\d{13}a\.txt$/)
  expect(readFileSync(join(folder, name!), 'utf8')).toBe('content')
  expect(reply).toHaveBeenCalledWith({ message: 'ok' })
  expect(existsSync(received)).toBe(false)
})

test('a file that could not be saved is still there; one that nobody wants is not', async () => {
  await save('a.txt', [join(folder, 'missing')])
  expect(existsSync(received)).toBe(true)
  await save('a.txt', undefined)
  expect(existsSync(received)).toBe(false)
  expect(reply).not.toHaveBeenCalled()
})

test('a file is written with its folders, or the caller hears that it is not', async () => {
  const originPath = join(folder, 'new', 'deep', 'a.bin')
  await notificationOperations.writeFile!({ originPath, base64: 'AAEC' }, reply, {} as never)
  expect([...readFileSync(originPath)]).toEqual([0, 1, 2])
  await notificationOperations.writeFile!({ originPath: join(originPath, 'x'), base64: '' }, reply, {} as never)
  expect(reply.mock.calls).toEqual([[{ message: 'ok' }], [{ message: 'err' }]])
})
