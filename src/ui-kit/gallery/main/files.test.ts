/** Selects, drags and drops files in Chromium, with a main process of the test's own behind the page. */
import { beforeEach, expect, test } from 'vitest'
import { errors, heard, openGallery, page } from './open-gallery'

/**
 * What the page posts, as JSON text. A message that waits for an answer has the number `request`,
 * which the answer must repeat.
 */
interface Message {
  channel: string
  args: unknown[]
  request?: number
}

const sent: Message[] = []
/**
 * The path that the page is told for whatever is dropped next; set it before the drop.
 */
let droppedPath = ''

/**
 * Plays the main process. A question for paths gets `droppedPath`, and the start of a drag is
 * followed at once by its end, without failed files. Other messages are only noted in `sent`.
 */
function answer(message: Message) {
  sent.push(message)
  if (message.channel === 'page/localPaths') return { request: message.request, answer: [droppedPath] }
  if (message.channel !== 'ON_DRAG_START') return undefined
  return { channel: 'ON_DRAG_END', args: [{ isExistFailFile: false, failFileList: [] }] }
}

openGallery(async (page) => {
  await page.exposeFunction('postToTest', (text: string) => JSON.stringify(answer(JSON.parse(text))))
  // This function runs in the page before the gallery's own scripts and can't see the variables of
  // the test. `postToTest` is its only way out, and carries text alone. For a message without a
  // reply it yields nothing, and `take` isn't called.
  await page.evaluateOnNewDocument(() => {
    let take: (text: string) => void
    const post = async (text: string) => {
      const reply = await (globalThis as unknown as { postToTest(text: string): Promise<string> }).postToTest(text)
      if (reply) take(reply)
    }
    // Whatever the page asks here, it gets the same facts: a Mac with "/" between the parts of a
    // path.
    const ask = () => JSON.stringify({ answer: { platform: 'darwin', pathSeparator: '/', documents: '' } })
    Object.assign(globalThis, { __shellLink: { post, ask, receive: (listener: typeof take) => (take = listener) } })
  })
})

const ITEM = '[data-example^="two dozen"] .draggable-item'
/** The middle of each item. */
let middles: { x: number; y: number }[]

// Runs after the hook of `openGallery`, so the gallery is loaded. It scrolls first and measures
// then: the points are relative to the window and hold only until the page scrolls again.
beforeEach(async () => {
  sent.length = 0
  middles = await page.$$eval(ITEM, (items) => {
    items[0]!.scrollIntoView({ block: 'center' })
    return items.map((item) => {
      const { x, y, width, height } = item.getBoundingClientRect()
      return { x: x + width / 2, y: y + height / 2 }
    })
  })
})

const last = async () => (await heard()).at(-1)
const click = (item: number) => page.mouse.click(middles[item]!.x, middles[item]!.y)

test('the rubber band selects in every direction, and the click that ends it keeps the selection', async () => {
  // The band goes from the lower right of item 10 to the upper left of item 0. With eight items in
  // a row it covers three columns of two rows: 0 to 2 and 8 to 10.
  const corner = { x: middles[0]!.x - 54, y: middles[0]!.y - 46 }
  await page.mouse.move(middles[10]!.x + 50, middles[10]!.y + 45)
  await page.mouse.down()
  await page.mouse.move(corner.x, corner.y)
  await page.mouse.up()
  expect(await last()).toBe('selectedMap "0 1 2 8 9 10"')
  // The band is gone after a moment; then a click clears.
  await page.waitForSelector('.select-box', { hidden: true })
  await page.mouse.click(corner.x, corner.y)
  expect(await last()).toBe('selectedMap ""')
})

test('the owner clears the selection without a report of it', async () => {
  await click(1)
  await page.locator('::-p-text(Start over)').click()
  expect(await page.$$(`${ITEM}[aria-selected="true"]`)).toEqual([])
  // The click is the only event, although the selection has been emptied since.
  expect(await heard()).toEqual(['selectedMap "1"'])
  expect(errors).toEqual([])
})

test('an item that is not selected is dragged out alone, with its picture', async () => {
  await click(3)
  await page.mouse.move(middles[5]!.x, middles[5]!.y)
  await page.mouse.down()
  // Moves in four steps, so that the page sees a movement with the button held and not one jump.
  await page.mouse.move(middles[5]!.x + 40, middles[5]!.y + 40, { steps: 4 })
  await page.mouse.up()
  await expect
    .poll(() => sent.find(({ channel }) => channel === 'ON_DRAG_START')?.args)
    .toEqual([['/photos/5.jpg'], expect.stringMatching(/^data:image\/png;base64,/)])
  await page.waitForSelector('.drag-mantle', { hidden: true })
  // The first selected item is 5, so item 3, which comes before it, has lost its selection.
  expect(await page.$$eval(ITEM, (items) => items.findIndex((item) => item.ariaSelected === 'true'))).toBe(5)
})

test('dropped files are reported, but not those that come from the list', async () => {
  // Puppeteer's mouse carries no files from outside, so the drag events go through the DevTools
  // protocol. The file that is dropped is this test itself; the page learns its path from
  // `droppedPath`.
  const session = await page.createCDPSession()
  const drop = async (path: string) => {
    droppedPath = path
    const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, ...middles[4]!, data })
    }
  }
  // Both files have the same name, and only the first has the path of an item in the list. The
  // single event belongs to the second.
  await drop('/photos/3.jpg')
  await drop('/elsewhere/3.jpg')
  await expect.poll(heard).toEqual(['dropFileList 1'])
})
