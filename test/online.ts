import type { Page } from 'puppeteer-core'

const ONLINE = `Object.defineProperty(navigator, 'onLine', { value: true })`

/** Without a network the browser calls itself offline, though all that the tests reach is on this computer. */
export async function countAsOnline(page: Page) {
  await page.evaluateOnNewDocument(ONLINE)
  await page.evaluate(ONLINE)
}
