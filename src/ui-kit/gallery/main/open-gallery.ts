/** Opens the built gallery in Chromium, for tests that use the components as their users do. */
import { pathToFileURL } from 'node:url'
import { launch, type Browser, type Page } from 'puppeteer-core'
import { afterAll, beforeAll, beforeEach } from 'vitest'
import { findBrowser } from '@/platform/main/chromium/find-browser'

/** Made once for all test files, by `tools/build.ts --gallery`. */
const GALLERY = pathToFileURL('dist/gallery/index.html').href

/** A fresh page for each test. */
export let page: Page
/** What went wrong in any of them. */
export const errors: string[] = []

/** Called once by a test file. `prepare` gets each page before the gallery is loaded. */
export function openGallery(prepare?: (page: Page) => Promise<unknown>) {
  let browser: Browser

  beforeAll(async () => {
    browser = await launch({
      executablePath: findBrowser(),
      args: ['--no-sandbox', '--allow-file-access-from-files'],
      defaultViewport: { width: 1280, height: 900 },
    })
  })

  afterAll(() => browser?.close())

  beforeEach(async () => {
    await page?.close()
    page = await browser.newPage()
    page.on('pageerror', (error) => errors.push(String(error)))
    page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
    await prepare?.(page)
    await page.goto(GALLERY)
  })
}

/** The element in the named example of a tag. */
export const find = (tag: string, example: string, selector: string) =>
  page.locator(`[id="${tag}"] [data-example^="${example}"] ${selector}`)

/** The latest events, oldest first. */
export const heard = () =>
  page.$$eval('[aria-label="Latest events"] li', (lines) => lines.map((line) => line.textContent).toReversed())

export const isVisible = (selector: string) =>
  page.$$eval(selector, (found) => found.some((element) => element.checkVisibility({ visibilityProperty: true })))
