/** Uses the date pickers in Chromium. */
import { expect, test } from 'vitest'
import { find, heard, isVisible, openGallery, page } from './open-gallery'

openGallery()

/**
 * A locator looks for its element anew at each use, and waits for it. `valueOf` reads at once, and
 * needs the full name of the example where `find` is content with its beginning.
 */
const field = (example: string, name: string) => find('v-date-time-picker', example, `input[name="${name}"]`)
const valueOf = (example: string, name: string) =>
  page.$eval(`[data-example="${example}"] input[name="${name}"]`, (input) => input.value)
/**
 * The line that the gallery shows for an `input` event with this moment. Months count from zero,
 * as in `Date`: `input(2024, 2, 28, 9, 5)` is 28 March 2024, 9:05. The moment is in local time, so
 * the test and the browser must agree on the time zone.
 */
const input = (...moment: [number, number, number, number, number]) => `input ${new Date(...moment).getTime()}`
const selectedText = () => page.evaluate('String(getSelection())')

test('what is typed counts at once; a year that is not offered is refused', async () => {
  await field('date and time', 'year').click()
  await field('date and time', 'year').click()
  // 2100 is refused with a message, and the field has 2025 again, selected, so that the next
  // digits replace it.
  await page.keyboard.type('2100')
  await page.locator('.el-message ::-p-text(The latest year is 2099)').wait()
  expect(await selectedText()).toBe('2025')
  await page.keyboard.type('2024')
  await page.keyboard.press('Tab')
  // There is no month 13, yet the 3 counts: March is reported, and the field ends as "03".
  // `toContain` leaves room for other values reported while typing.
  await page.keyboard.type('13')
  expect(await heard()).toContain(input(2024, 2, 28, 9, 5))
  // The focus goes on to the day, then past the open calendar to the hour.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.type('7')
  expect((await heard()).at(-1)).toBe(input(2024, 2, 28, 7, 5))
  expect(await valueOf('date and time', 'month')).toBe('03')
  // Polled, because the calendar may still be visible for a moment after the last key.
  await expect.poll(() => isVisible('.calendar')).toBe(false)
})

test('the keyboard walks through the lists of the calendar, and passes it by, also with less motion', async () => {
  // Set after the gallery was loaded, so the calendar has to heed a preference that changes while
  // the page is open.
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }])
  await field('date and time', 'date').click()
  await page.focus('.calendar__label:nth-of-type(2)')
  // The five keys go from the second label of the calendar to 1 August 2025 and leave the time at
  // 9:05. They add up to a single event: walking through the lists reports nothing by itself.
  for (const key of ['Enter', 'Tab', 'ArrowRight', 'Enter', 'Enter'] as const) await page.keyboard.press(key)
  expect(await heard()).toEqual([input(2025, 7, 1, 9, 5)])
  await field('date and time', 'date').click()
  // From the date field, Tab must skip the open calendar and land on the hour.
  await page.keyboard.press('Tab')
  expect(await page.evaluate('document.activeElement.name')).toBe('hour')
})

test('an emptied field is refused when it is left, and comes back', async () => {
  await field('date and time', 'date').click()
  await page.keyboard.press('Delete')
  await page.keyboard.press('Enter')
  // Neither the emptied field nor Enter may report a moment. Only leaving the field, by the click
  // on the heading, brings the 28 back.
  expect(await heard()).toEqual(['changeInit'])
  await page.locator('h1').click()
  expect(await valueOf('date and time', 'date')).toBe('28')
})

test('the lunar calendar walks through the leap month and picks a day of it', async () => {
  const head = () =>
    find('v-date-time-picker', 'lunar', '.calendar__head')
      .map((head) => head.textContent.trim())
      .wait()
  // The first arrow leads to the month before, the last one to the month after.
  const step = (side: 'first' | 'last') => find('v-date-time-picker', 'lunar', `.calendar__arrow:${side}-child`).click()
  await find('v-date-time-picker', 'lunar', 'input').click()
  const heads = [await head()]
  await step('first')
  heads.push(await head())
  // Two steps, since the way from the sixth month to the seventh goes through the leap month
  // again. Without it, a single step would do.
  await step('last')
  await step('last')
  heads.push(await head())
  expect(heads).toEqual(['二〇二五年\u00a0闰六月', '二〇二五年\u00a0六月', '二〇二五年\u00a0七月'])
  // Back from the seventh month to the leap month, whose first day is 25 July 2025.
  await step('first')
  await find('v-date-time-picker', 'lunar', '.calendar ::-p-text(初一)').click()
  expect(await heard()).toEqual([input(2025, 6, 25, 9, 5)])
  await expect.poll(() => isVisible('.calendar')).toBe(false)
})

test('wheels and clicks set the time; the minute closes the popup', async () => {
  await field('time only', 'hour').click()
  const hours = find('v-date-time-picker', 'time only', '.time-spinner:first-child li:last-child')
  // Compared at the end: the wheel must turn the hours and not scroll the page beneath them.
  const before = await page.evaluate('scrollY')
  await hours.hover()
  await page.mouse.wheel({ deltaY: 100 })
  // The clicks depend on the wheel's result. It turns the hour from 9 to 10, which makes 13 the
  // last hour of the list, three further on. The first minute is 2, three before 5.
  await expect.poll(heard).toHaveLength(1)
  await hours.click()
  await find('v-date-time-picker', 'time only', '.time-spinner:last-child li:first-child').click()
  expect(await heard()).toEqual([input(2025, 6, 28, 10, 5), input(2025, 6, 28, 13, 5), input(2025, 6, 28, 13, 2)])
  await expect.poll(() => isVisible('.time-spinner')).toBe(false)
  expect(await page.evaluate('scrollY')).toBe(before)
})

test('the reminder picker takes future days, and the current time for a wrong one', async () => {
  // Turns the latest event back into a date: what follows "input " is JSON. It fails if the latest
  // event is of another kind.
  const picked = async () => new Date(JSON.parse((await heard()).at(-1)!.slice('input '.length)))
  const reminder = (selector: string) => find('v-remind-time-picker', 'reminder', selector)
  const timeOf = (date: Date) => date.toTimeString().slice(0, 5)
  // Noted before the first key, for both comparisons below: the picked day must come later, and
  // the time set in the end must not be older than this minute.
  const now = new Date()
  await reminder('input').click()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('PageDown')
  await page.keyboard.press('Enter')
  const day = await picked()
  expect(day.getTime()).toBeGreaterThan(now.getTime())
  // A day picked by keyboard begins at midnight, until a time is entered.
  expect([day.getHours(), day.getMinutes()]).toEqual([0, 0])

  // The triple click selects the whole text, so that the typed time replaces it.
  await reminder('.popup-box:last-child input').click({ count: 3 })
  await page.keyboard.type('24:00')
  await page.keyboard.press('Enter')
  await page.locator('.el-message ::-p-text(Enter in correct format)').wait()
  const moment = await picked()
  expect(moment.toDateString()).toBe(day.toDateString())
  // The minute may turn while the test runs: begun at 12:04, it may get 12:05. Either is right.
  expect([timeOf(now), timeOf(new Date())]).toContain(timeOf(moment))
})

const PICKER = '[data-example="reminder"] .remind-time-picker'

test('once shown again, the reminder picker follows the arrow keys, and Enter closes it', async () => {
  // One button both shows and hides the picker.
  const toggle = () => find('v-remind-time-picker', 'reminder', '.button').click()
  await toggle()
  await toggle()
  // The button moves up when the picker has gone.
  await page.waitForSelector(PICKER, { hidden: true })
  await toggle()
  // Vue's transition classes end in "-active" while the picker is coming in. The keys wait until
  // it stands still.
  await page.waitForSelector(`${PICKER}:not([class*="-active"])`, { visible: true })
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // Compares only the names of the events, as the moments depend on the day of the run: an `input`
  // for either arrow key, then `change` and `blur` on Enter.
  expect((await heard()).map((event) => event.split(' ')[0])).toEqual(['input', 'input', 'change', 'blur'])
  await page.waitForSelector(PICKER, { hidden: true })
})
