/** The start of the web build in the other browsers that it is for, where they are installed. */
import type { AddressInfo } from 'node:net'
import { launch } from 'puppeteer-core'
import { expect, onTestFinished, test } from 'vitest'
import { startCloud } from '../stand-ins/cloud'
import { PASSWORD } from '../stand-ins/cloud/account'
import { hostWebBuild, SUITE } from '../tools/web-host'
import { findFirefox } from './firefox'
import { hasWebKit, startWebKit } from './webkit'

async function startFirefox() {
  const browser = await launch({ browser: 'firefox', executablePath: findFirefox() })
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  return {
    open: (url: string) => page.goto(url),
    evaluate: (code: string) => page.evaluate(code),
  }
}

// Whether a browser is there is asked when the rows are built, but it starts only within its test,
// so the `onTestFinished` in the start function belongs to that test.
test.for([
  ['Firefox', Boolean(findFirefox()), startFirefox],
  ['WebKitGTK', hasWebKit(), startWebKit],
] as const)('%s: one signs in, sees the start screen and opens a note', async ([name, isThere, start], { skip }) => {
  skip(!isThere, `${name} is not installed`)
  const cloud = await startCloud()
  onTestFinished(() => cloud.stop())
  cloud.account.presumedToken = undefined
  const site = await hostWebBuild('dist/web', cloud.url)
  onTestFinished(() => void site.close())
  const browser = await start()

  await browser.open(`http://127.0.0.1:${(site.address() as AddressInfo).port}${SUITE}`)
  // The steps run in the order written, and wait for their elements in turn. The one for the
  // toolbar does nothing, since its appearance is the proof that the editor has opened.
  const steps = {
    a: 'found.click()',
    '[name=password]': `(found.value = '${PASSWORD}', found.form.requestSubmit())`,
    '.center__title': `location.hash = '/note/editor'`,
    '.note-editor [role=toolbar]': 'true',
  }
  for (const [selector, step] of Object.entries(steps)) {
    // Gives null until the element is there, then takes the step and gives true, which ends the
    // poll; so a step is taken once. For 'a' the page runs `found && (found.click(), true)`.
    const run = `((found) => found && (${step}, true))(document.querySelector('${selector}'))`
    await expect.poll(() => browser.evaluate(run), { message: selector }).toBe(true)
  }
  // Safari knows this property by its old name only.
  expect(await browser.evaluate('getComputedStyle(document.body).webkitUserSelect')).toBe('none')
})
