/*
 * Runs the same scenario for three first-run checks: a fresh store, then one that already holds
 * `updateDir`.
 */
import { expect, test } from 'vitest'
import { memoryBackend, setStorageBackend, updateStorageByKey } from './common/storage'
import { isOldUserByeVersion, isv18flagFn, isv2flagFn } from './first-run'

test.each([
  ['newUserFlag', isOldUserByeVersion],
  ['isv2flag', isv2flagFn],
  ['isv18flag', isv18flagFn],
] as const)('%s: only a user who came by an update is asked, until the flag is stored', (flag, isAsked) => {
  setStorageBackend(memoryBackend())
  expect(isAsked()).toBe(false)
  // The first answer has marked this user as new, also for later updates.
  updateStorageByKey('updateDir', { updateDir: '' })
  expect(isAsked()).toBe(false)

  setStorageBackend(memoryBackend({ updateDir: { updateDir: '' } }))
  // Asked twice, because asking must not settle the matter here: the answer turns false once the
  // flag is stored.
  expect([isAsked(), isAsked()]).toEqual([true, true])
  updateStorageByKey(flag, { value: true })
  expect(isAsked()).toBe(false)
})
