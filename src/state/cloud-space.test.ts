import { expect, test } from 'vitest'
import { getSpaceStatus } from './cloud-space'

const MIB = 1024 * 1024

test.each([
  [5 * MIB, 'SPACE_FULL'],
  [5 * MIB + 1, 'SPACE_NOT_ENOUGH'],
  [500 * MIB, 'SPACE_NOT_ENOUGH'],
  [500 * MIB + 1, 'SPACE_ENOUGH'],
])('%i free bytes are %s', async (free, status) => {
  const totalSize = 1000 * MIB
  expect(await getSpaceStatus(async () => ({ totalSize, usedSize: totalSize - free }))).toBe(status)
})
