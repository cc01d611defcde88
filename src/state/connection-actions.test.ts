/*
 * Checks the history of the connection dialog and the short list of Wi-Fi qualities, both at their
 * limits. Pages are opened by name through the store's own methods, and the results are read from
 * its fields.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useCommonStore } from './common-store'

beforeEach(() => void setActivePinia(createPinia()))

const page = (pageName: string, device = '') => ({ show: true, pageName, data: { device } })

function openPages(names: string[]) {
  const store = useCommonStore()
  for (const name of names) store.SET_CONNECT_PAGE_HISTORY({ action: 'go', pageInfo: page(name) })
  return store
}

/**
 * As many pages as the history holds, so the next one finds it full.
 */
const ten = [...'abcdefghij']

test.each([
  ['the page on top is replaced', ['a', 'b', 'b'], ['a', 'b']],
  ['a full history drops its oldest page, also for the page on top', [...ten, 'j'], [...ten.slice(1), 'j']],
])('%s', (_, names, history) => {
  expect(openPages(names).connectPageHistory.map(({ pageName }) => pageName)).toEqual(history)
})

// Zero counts as absent and goes back one page; a negative number is raised to zero and shows the
// top page again.
test.each([
  [undefined, 'b', true],
  [0, 'b', true],
  [-1, 'c', true],
  [2, 'a', true],
  // Nothing is left: the page that was shown last stays under the closed dialog.
  [9, 'start', false],
])('%s steps back from the third page show %j, open: %s', (backStep, pageName, show) => {
  const store = openPages(['a', 'b', 'c'])
  // This sets only the dialog and adds nothing to the history.
  store.SET_CONNECTION_MODAL(page('start'))
  store.SET_CONNECT_PAGE_HISTORY({ action: 'back', backStep })
  expect(store.connectionModal).toMatchObject({ pageName, show })
})

test('the last three Wi-Fi qualities are kept, and the one that fell out', () => {
  const store = useCommonStore()
  const report = (quality: string, id = 'a') => store.SET_WIFI_QUALITY({ quality, dualWifi: true, id, frequency: 2412 })
  for (const quality of ['0', '1', '2']) report(quality)
  expect([store.wifi_quality_list, store.wifi_quality_shift]).toEqual([['0', '1', '2'], '2'])
  // The fourth report pushes out the first, "0"; until then the dropped value reads "2".
  report('1', 'b')
  expect([store.wifi_quality_list, store.wifi_quality_shift]).toEqual([['1', '2', '1'], '0'])
  expect(store.wifi_frequency).toEqual({ a: 2412, b: 2412 })
})
