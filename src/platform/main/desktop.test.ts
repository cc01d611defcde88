import { expect, test } from 'vitest'
import { explorerPath } from './desktop'

test.each([
  [String.raw`C:\\Videos/a, b`, String.raw`C:\Videos\a, b`],
  [String.raw`\\server\\folder`, String.raw`\\server\folder`],
])('Explorer is given %s as %s', (path, expected) => expect(explorerPath(path)).toBe(expected))
