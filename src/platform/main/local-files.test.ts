/*
 * Checks how addresses become file paths, with the platform passed in so that Windows rows run
 * anywhere, and that only regular files are read.
 */
import { expect, test, vi } from 'vitest'
import { localAddress } from '../common/local-address'
import { localFile, readRange, readToShow } from './local-files'

// Escapes are decoded one by one: `%20` becomes a space though the `50%` before it is no escape
// and stays.
test.each([
  ['localapp:///Users/an/small-avatar.png', '/Users/an/small-avatar.png', false],
  ['localapp://Users/an/small-avatar.png', '/Users/an/small-avatar.png', false],
  ['localapp:///home/%E6%8B%93%20%231.png?t=5', '/home/拓 #1.png', false],
  ['localapp:///50%/x.png', '/50%/x.png', false],
  ['localapp:///50%/a%20b.png', '/50%/a b.png', false],
  ['localapp://C/Users/an/a.png', 'C:/Users/an/a.png', true],
  ['localapp:///C:/Users/an/a.png', 'C:/Users/an/a.png', true],
])('%s is the file %s', (url, path, isWindows) => {
  expect(localFile(url, isWindows)).toBe(path)
})

test.each([
  ['C:\\users\\an #1\\a.png', 'C:/users/an #1/a.png'],
  ['D:/album/a b.png', 'D:/album/a b.png'],
  ['\\\\server\\share\\a.png', '//server/share/a.png'],
])('a page can show the Windows file %s', (path, file) => {
  expect(localFile(new URL(localAddress(path)).href, true)).toBe(file)
})

test('a device is not read, in whole or in part', async () => {
  vi.stubGlobal('__log', { info() {} })
  // A device's size is 0 and `/dev/null` reads as empty, so without the check in `sizeOf` this
  // would be an empty buffer.
  expect(await readToShow('/dev/null')).toBeUndefined()
  await expect(readRange('/dev/null', 'bytes=0-')).rejects.toThrow()
})
