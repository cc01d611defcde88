/*
 * Checks the shortening of the stored contact: below 11 characters it stays whole; from 11 on, the
 * 8th character and all after the 11th are dropped.
 */
import { expect, test, vi } from 'vitest'
import { ConnectionStore } from '../connection-store'
import { getLoginAccount } from './account'

test.each([
  [undefined, ''],
  ['0123456789', '0123456789'],
  ['0123456789a', '012345689a'],
  ['0123456789ab', '012345689a'],
])('phones know the contact %j as %j', (phone, known) => {
  vi.spyOn(ConnectionStore, 'getUserInfo').mockReturnValue({ phone } as ReturnType<typeof ConnectionStore.getUserInfo>)
  expect(getLoginAccount()).toBe(known)
})
