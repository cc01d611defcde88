/*
 * Checks how an amount of free space becomes the status in the store, on both sides of each limit.
 * Each case hands `listenerMsgCheckSpace` a made-up answer, then repeats the call without an
 * account.
 */
import { beforeEach, expect, test } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { listenerMsgCheckSpace } from './cloud-space'
import { useCommonStore } from './common-store'

const MIB = 1024 * 1024

beforeEach(() => setStorageBackend(memoryBackend({ userInfo: { token: 't' } })))

test.each([
  [5 * MIB, 'SPACE_FULL'],
  [5 * MIB + 1, 'SPACE_NOT_ENOUGH'],
  [500 * MIB, 'SPACE_NOT_ENOUGH'],
  [500 * MIB + 1, ''],
])('%i free bytes are told as "%s", until the account has gone', async (free, data) => {
  const totalSize = 1000 * MIB
  const ask = async () => ({ totalSize, usedSize: totalSize - free })
  await listenerMsgCheckSpace(ask)
  expect(useCommonStore().spaceStatus).toEqual({ status: data !== '', data })
  // The answer stays the same, so only the missing account can clear the status.
  Storage.removeItem('userInfo')
  await listenerMsgCheckSpace(ask)
  expect(useCommonStore().spaceStatus).toEqual({ status: false, data: '' })
})
