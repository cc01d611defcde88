import { mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { keyFile, userCipher } from './user-key'

const folder = mkdtempSync(join(tmpdir(), 'key-'))
const cipherAt = (name: string) => userCipher(keyFile(() => join(folder, 'made', name)))

test('what is closed opens with the same key only, also after a restart', () => {
  const closed = cipherAt('a').close('令牌 token')
  expect(cipherAt('a').open(closed)).toBe('令牌 token')
  expect(cipherAt('a').close('令牌 token')).not.toBe(closed)
  expect(() => cipherAt('b').open(closed)).toThrow()
  expect(() => cipherAt('a').open('never closed')).toThrow()
})

test.skipIf(process.platform === 'win32')('only the owner can read the key, and a damaged one is replaced', () => {
  const path = join(folder, 'made', 'damaged')
  cipherAt('damaged').close('')
  writeFileSync(path, 'short')
  cipherAt('damaged').close('')
  expect(readFileSync(path)).toHaveLength(32)
  expect(statSync(path).mode & 0o777).toBe(0o600)
})
