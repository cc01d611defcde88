/** What a user does on the pages of the outside calendars, in either build. */
import type { Page } from 'puppeteer-core'
import { getChilds } from '../src/calendar/common/occurrences.ts'
import type { EventRecord, Occurrence } from '../src/calendar/common/records.ts'
import { startsInOwnZone } from '../src/calendar/outside/common/own-zone.ts'

export const clickRow = (page: Page, text: string) => page.locator(`.list-item ::-p-text(${text})`).click()
export const clickButton = (page: Page, text: string) =>
  page.locator(`::-p-xpath(//button[normalize-space()="${text}"])`).click()
export const isTold = (page: Page, text: string) => page.waitForSelector(`.el-message ::-p-text(${text})`)

export async function logInToCaldav(page: Page, name: string, password: string, url?: string) {
  for (const [label, text] of Object.entries({ 账号: name, 密码或授权码: password, 服务器地址: url })) {
    if (text) await page.locator(`input[aria-label=${label}]`).fill(text)
  }
  await page.locator('.caldav__end button').click()
}

/** Returns the provider's consent page, in the window that `begin` opens. */
export async function consent(
  page: Page,
  begin: () => Promise<unknown>,
  answer: 'Allow' | 'Decline' | 'close' = 'Allow',
) {
  const earlier = page.browser().targets()
  await begin()
  const target = await page.browser().waitForTarget((each) => each.url().includes('oauth2') && !earlier.includes(each))
  const window = await target.asPage()
  const link = await window.waitForSelector(`a::-p-text(${answer === 'close' ? 'Allow' : answer})`)
  // The window may be gone before the click is confirmed.
  await (answer === 'close' ? window.close() : link!.click()).catch(() => {})
}

/** The occurrences of January 2027 that the views would show of one provider's events. */
export async function january(page: Page, source: string): Promise<Occurrence[]> {
  const events = (await page.evaluate(
    `caldavData.events.filter(({ source }) => source === '${source}')`,
  )) as EventRecord[]
  return getChilds(events, Date.parse('2027-01-01'), Date.parse('2027-02-01'), startsInOwnZone).sort(
    (a, b) => a.dtStart - b.dtStart,
  )
}

/** The same as "title day". */
export const daysOf = async (page: Page, source: string) =>
  (await january(page, source)).map(({ title, dtStart }) => `${title} ${new Date(dtStart).getUTCDate()}`)
