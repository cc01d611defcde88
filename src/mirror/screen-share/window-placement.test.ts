/*
 * Checks with fixed agent strings and window measures which browsers are supported, which get a
 * popup, and where that popup is placed.
 */
import { expect, test } from 'vitest'
import { getBrowserInfo, isBrowserNewWindow, isChromeBrowser, popupFeatures } from './window-placement'

// Chromium counts from 87 on, yet the QQ agent is refused despite its 94.
test.each([
  ['chrome/86.0.1 safari/537.36', false, false],
  ['chrome/87.0.1 safari/537.36', true, false],
  ['chrome/129.0.0 safari/537.36 edg/129.0', true, true],
  ['chrome/94.0.1 safari/537.36 qqbrowser/11.0', false, true],
  ['version/17.4 safari/605.1', true, true],
  ['gecko/20100101 firefox/130.0', false, true],
  ['unknown', false, false],
])('%s: supported %s, in a popup %s', (agent, isSupported, isPopup) => {
  const browser = getBrowserInfo(agent)
  expect([isChromeBrowser(browser), isBrowserNewWindow(browser)]).toEqual([isSupported, isPopup])
})

// In the second row the browser ends at 1300 and the popup starts 20 further on. In the third,
// 1520 + 424 = 1944 would pass the screen's 1920, so it starts at 1460.
test.each([
  [1920, 0, 'width=360,height=792,left=1460,top=100,'],
  [1200, 100, 'width=424,height=932,left=1320,top=30,'],
  [1200, 300, 'width=424,height=932,left=1460,top=30,'],
])('beside a browser %i wide at %i, the popup has %s', (outerWidth, screenLeft, place) => {
  const parent = { outerWidth, screenLeft, outerHeight: 1000, innerHeight: 900, screenTop: 30 }
  expect(popupFeatures(parent, 1920)).toContain(place)
})
