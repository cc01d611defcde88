/*
 * Mounts the real title bar with a mocked bridge and clicks collapse. It checks that the store
 * turns to collapsed and that the bridge is told whether the bar was expanded.
 */
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { hybridBridge } from '@/base/bridge'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { useSystemStore } from '@/state/system-store'
import HeaderPC from './HeaderPC.vue'

vi.mock('@/base/bridge')

// A bar whose state was never stored counts as expanded; a stored false has to survive that
// default.
test.each([
  [undefined, true],
  [false, false],
])('with the bar stored as expanded: %s, the window collapses to a wide bar: %s', async (stored, isExpand) => {
  setStorageBackend(memoryBackend({ isExpand: stored }))
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const app = createApp(HeaderPC).use(router)
  const bar = app.mount(document.createElement('div')) as InstanceType<typeof HeaderPC>

  bar.collapseClick()

  expect(useSystemStore().win.isCollapse).toBe(true)
  // The bridge gets `isCollapse: false` although the store already says true after the click.
  expect(hybridBridge).toHaveBeenLastCalledWith('collapse', { isExpand, isCollapse: false })
  // The report's code must not arrive after the test's end.
  await vi.dynamicImportSettled()
  app.unmount()
})
