/*
 * Checks `normalizePath` with both separators: a backslash splits a Windows path but stays part of
 * a POSIX file name.
 */
import { expect, test } from 'vitest'
import { normalizePath } from './drag-out'

test.each([
  ['C:/photos/may/../june//./1.jpg', '\\', 'C:\\photos\\june\\1.jpg'],
  ['//server/share/1.jpg', '\\', '\\\\server\\share\\1.jpg'],
  ['/photos/may/../a\\b.jpg', '/', '/photos/a\\b.jpg'],
])('%s with the separator %s', (path, separator, normalized) => {
  expect(normalizePath(path, separator)).toBe(normalized)
})
