import { expect, test } from 'vitest'
import { explorerAddress, explorerPath } from './desktop'

test.each([
  [String.raw`C:\\Videos/a, b`, String.raw`C:\Videos\a, b`],
  [String.raw`\\server\\folder`, String.raw`\\server\folder`],
])('Explorer is given %s as %s', (path, expected) => expect(explorerPath(path)).toBe(expected))

test('no part of an address becomes an argument of its own', () =>
  expect(explorerAddress('mailto:a?subject=",\\\\server\\a.exe,"')).toBe(
    '"mailto:a?subject=%22,\\\\server\\a.exe,%22"',
  ))
