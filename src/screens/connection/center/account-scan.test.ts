/*
 * Checks that the first search ends once the store's device list is replaced, even by an empty
 * one; the watcher has run when `nextTick` resolves.
 */
import { nextTick, effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useCommonStore } from '@/state/common-store'
import { useAccountScan } from './account-scan'

test('after a start the center searches until the connect service has sent its first list', async () => {
  const { isFirstSearch } = effectScope().run(useAccountScan)!
  expect(isFirstSearch.value).toBe(true)
  useCommonStore().preConnectDevices = []
  await nextTick()
  expect(isFirstSearch.value).toBe(false)
})
