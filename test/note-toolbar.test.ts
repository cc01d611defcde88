/** The tools of the note editor that reach beyond it: to the phone, the note's record and files. */
import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { strFromU8, unzipSync } from 'fflate'
import type { Frame } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { Note_DB } from '../src/data/main/database-names.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import type { StandInPhone } from '../stand-ins/phone'
import { shows, startAmongStandIns, type World } from './connected-program'
import { testInTurn } from './in-turn'
import { until } from './program'

/**
 * The tests share one program, phone and note, and run in turn on what the earlier ones left.
 * `openNote` replaces `frame` whenever the editor is opened again.
 */
let world: World
let phone: StandInPhone
let frame: Frame

const databases = () => join(world.program.data, 'brolane', 'database')

/**
 * The phone must be connected and the dialog gone before the note opens, since the first test
 * already asks the phone for content.
 */
async function start() {
  world = await startAmongStandIns({
    signedIn: true,
    prepare: (data) => makeDatabases(join(data, 'brolane', 'database')),
  })
  phone = await world.bringPhone()
  await world.page.locator('.device-row button').click()
  await shows(world.page, '.connect-page__title', ['Successfully connected'])
  await shows(world.page, '.connection-dialog', [])
  await openNote()
}
testInTurn(start, () => world?.stop())

/**
 * Without a query the editor opens with no guid given. Anything that has left the editor must come
 * back through here, or `frame` still points to the earlier one.
 */
async function openNote(query = '') {
  await world.page.evaluate(`location.hash = '/note/editor${query}'`)
  await world.page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  frame = await (await world.page.$('.note-editor iframe'))!.contentFrame()
}

/**
 * Reads whichever row comes first, so it relies on there being a single note. `using` closes the
 * database on return and also when the query throws.
 */
function storedNote() {
  using database = new DatabaseSync(join(databases(), Note_DB), { timeout: 5000 })
  return database.prepare('SELECT guid, contentNote, bgColor, alarmTime FROM Note').get()!
}

/**
 * Waits until the popover is gone, so that the next call cannot find its choice in the old one.
 */
async function choose(tool: string, choice: string) {
  await world.page.locator(`[role=toolbar] [aria-label="${tool}"]`).click()
  await world.click(choice, '.el-popover')
  await world.page.waitForSelector('.el-popover', { hidden: true })
}

test('what the phone makes is inserted and saved', async () => {
  // Counts the tags by splitting: a text with two of them falls into three parts, and 3 - 1 = 2.
  const pictures = () => String(storedNote().contentNote).split('<qnote-image').length - 1
  await choose('Insert', 'Scan document')
  await expect.poll(() => storedNote().contentNote).toContain('A text from the phone')
  // `before` is the index, so the counts expected are 1, 2 and 3. The scan before the loop must
  // therefore have added text and no picture. Each picture is awaited before the next is asked
  // for.
  for (const [before, choice] of ['Take photo', 'Picture or video', 'Doodle'].entries()) {
    await choose('Insert', choice)
    await expect.poll(pictures).toBe(before + 1)
  }
  expect(storedNote().contentNote).toContain('_tuya.png')
})

test('the alignment menu marks that of the line, also when none was chosen', async () => {
  const menu = world.page.locator('[role=toolbar] [aria-label="Alignment"]')
  await menu.click()
  await shows(world.page, '.el-popover [aria-pressed]', ['Align left'])
  // The second press on the button closes the menu, so the next test starts without a popover.
  await menu.click()
  await world.page.waitForSelector('.el-popover', { hidden: true })
})

test('skin and reminder are stored with the note', async () => {
  await choose('Background', 'Sky')
  await world.page.locator('[role=toolbar] [aria-label="Reminder"]').click()
  await world.page.locator('.reminder input').click()
  await world.page.locator('.picker-popup').wait()
  // Escape closes the time picker alone, and the reminder's popover must stay, as its OK button is
  // pressed next.
  await world.page.keyboard.press('Escape')
  await world.page.waitForSelector('.picker-popup', { hidden: true })
  await world.click('OK', '.el-popover')
  // No time was picked, so the one stored is the form's own proposal, which has to lie in the
  // future.
  await expect.poll(() => storedNote().alarmTime).toBeGreaterThan(Date.now())
  expect(storedNote().bgColor).toBe(15)
  await choose('Reminder', 'Delete reminder')
  // A note without a reminder holds 0 here, not null.
  await expect.poll(() => storedNote().alarmTime).toBe(0)
})

test('the note is exported with its text and pictures', async () => {
  // Starts an export, answers the save dialog with a path named after the choice, and reads the
  // file once it exists.
  async function exported(choice: string) {
    const path = join(world.program.data, choice)
    await choose('More', choice)
    await until(() => world.program.shown('dialogs', 0), 'the save dialog')
    await world.program.ask(['shown', 'dialogs', 0, 'answer'], [path])
    await until(() => existsSync(path), 'the file')
    return readFileSync(path)
  }
  // A Word file is a ZIP archive with its text in `word/document.xml` and its pictures in a
  // `media` folder.
  const word = unzipSync(await exported('as Word'))
  expect(strFromU8(word['word/document.xml']!)).toContain('A text from the phone')
  expect(Object.keys(word).join()).toContain('media/')
  // As latin1 each byte becomes one character, so the binary file can be searched. `[^]` also
  // matches line breaks, which a dot would not.
  expect((await exported('PDF')).toString('latin1')).toMatch(/^%PDF-[^]*\/Image/)
})

test('a missing picture shows once its file is back, can be viewed large, and is copied', async () => {
  const { page, program } = world
  const files = join(program.data, 'halvorn', 'data', 'Note')
  // The editor is left before the folder is moved, so that the note has to load its pictures again
  // when it opens without them.
  await page.evaluate(`location.hash = '/note'`)
  await page.waitForSelector('.note-editor', { hidden: true })
  renameSync(files, `${files}-away`)
  // Otherwise the browser shows the pictures from its memory.
  await page.setCacheEnabled(false)
  // The keyword makes the editor mark the word "phone". The next test clicks on that mark.
  await openNote(`?guid=${storedNote().guid}&keyword=phone`)
  await frame.waitForSelector('qnote-search::-p-text(phone)')

  const retry = frame.locator('.canrecover .plugin-image-retry')
  // The message is drawn by CSS and is not in the document, so it is read from the computed style,
  // which includes the quotes. Until a broken picture appears, `body` stands in, so that polling
  // does not throw.
  const shownText = `getComputedStyle(document.querySelector('.canrecover') ?? document.body, '::before').content`
  await expect.poll(() => frame.evaluate(shownText)).toBe('"Couldn’t load"')
  // The first retry happens while the files are still away and must end in a warning. The button
  // has to survive it for the second.
  await retry.click()
  await shows(page, '.el-message--warning', ['That failed. Please try again'])
  renameSync(`${files}-away`, files)
  await retry.click()
  // `naturalWidth` is 0 until the picture has really loaded, so the wait goes on until then.
  await frame.waitForFunction(`document.querySelector('.plugin-image:not(.load-error, .prehide) img')?.naturalWidth`)

  await frame.click('.plugin-image img', { count: 2 })
  await page.waitForSelector('.viewer img')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.viewer', { hidden: true })
  await page.evaluate(`$editor.execCommand('copy')`)
  await shows(page, '.el-message--success', ['Copied'])
  expect(await page.evaluate('navigator.clipboard.read().then(([item]) => item.types)')).toEqual(['image/png'])
})

test('waiting for the phone ends with the bubble’s button, and with the connection', async () => {
  // The phone no longer answers, so the bubble stays until something else ends the waiting.
  phone.behaviour.silent = true
  await frame.click('qnote-search')
  await choose('Insert', 'Take photo')
  // Choosing it again brings the bubble back into view.
  const bubble = (await frame.waitForSelector('.plugin-bubble ::-p-text(Cancel)'))!
  // Scrolling moves the bubble out of view. The same handle is checked after the second choice, so
  // the existing bubble must return and not a new one in its place.
  await frame.evaluate('scrollTo(0, document.body.scrollHeight)')
  await expect.poll(() => bubble.isIntersectingViewport()).toBe(false)
  await choose('Insert', 'Take photo')
  await expect.poll(() => bubble.isIntersectingViewport()).toBe(true)
  await frame.locator('.plugin-bubble__btn').click()
  await frame.waitForSelector('.plugin-bubble', { hidden: true })

  // Asking again works only if the button really ended the first wait. This time the connection is
  // cut, which must also reset the page's `isCallingApp`.
  await choose('Insert', 'Take photo')
  await frame.waitForSelector('.plugin-bubble')
  await phone.close()
  await frame.waitForSelector('.plugin-bubble', { hidden: true })
  expect(await world.page.evaluate('noteGlobalData.isCallingApp')).toBe(false)
})

test('while the number of a line is selected, a tool changes that line', async () => {
  // The first line has no alignment and the second is explicitly left. Clicking the number and
  // choosing Center must change the first alone.
  await world.page.evaluate(
    `$editor.setContent('<p><qnote-symbol type="period"></qnote-symbol>a</p><p style="text-align: left;">b</p>')`,
  )
  await frame.click('.plugin-symbol')
  await choose('Alignment', 'Center')
  const content = await world.page.evaluate('$editor.getContent()')
  expect(content).toMatch(/^<p style="text-align: center;">.*a<\/p><p style="text-align: left;">b<\/p>$/)
})

test('a double click on a choice takes it once, and the keyboard stays in the note, also after a press on a tool that is off', async () => {
  const { page } = world
  await page.evaluate(`$editor.setContent('<p>one</p>')`)
  await frame.click('p')
  for (const word of ['two', 'three']) {
    await page.locator('[role=toolbar] [aria-label="Dividers"]').click()
    const choice = await page.waitForSelector('.el-popover [aria-label="Line"]', { visible: true })
    await choice!.hover()
    // Sent together, so that both reach the menu on a busy computer, too.
    const { mouse } = page
    // The menu closes on a choice, so the second click arrives when the choice has already been
    // taken. It may neither insert another line nor take the focus from the note.
    await Promise.all([mouse.down(), mouse.up(), mouse.down({ clickCount: 2 }), mouse.up({ clickCount: 2 })])
    await page.waitForSelector('.el-popover', { hidden: true })
    await page.keyboard.type(word)
  }
  const content = async () => String(await page.evaluate('$editor.getContent()'))
  // The matches keep the order of the text. A divider inserted twice would show as two neighbours,
  // and lost focus as a missing word, since the note is clicked only once.
  expect((await content()).match(/one|two|three|<qnote-divider/g)).toEqual([
    'one',
    '<qnote-divider',
    'two',
    '<qnote-divider',
    'three',
  ])

  await page.evaluate(`$editor.setContent('<qnote-table><table-tr><table-td>a</table-td></table-tr></qnote-table>')`)
  await frame.click('td [contenteditable]')
  // Bold is off inside this table cell. Pressing it must leave the cursor where it was, so that
  // "b" and, after the background menu, "c" land behind "a".
  await page.click('[role=toolbar] [aria-label^="Bold"]:disabled')
  await page.keyboard.type('b')
  await choose('Background', 'White')
  await page.keyboard.type('c')
  expect(await content()).toContain('<table-td>abc<')
})

test('Arabic menus open to the left, on a small screen too, and by the left arrow', async () => {
  const { page } = world
  await page.evaluate(`location.hash = '/note'`)
  await page.waitForSelector('.note-editor', { hidden: true })
  await page.evaluate(`__shellReceive('{"channel":"TEST_SWICTH_LANG","args":["ar_EG"]}', true)`)
  await page.waitForSelector('[dir=rtl]')
  await openNote()
  await page.evaluate(`document.documentElement.style.zoom = '0.9'`)
  // The second position is 40 pixels from the right edge of the window, the first well inside.
  for (const x of [500, ((await page.evaluate('innerWidth')) as number) - 40]) {
    await page.mouse.click(x, 300, { button: 'right' })
    const menu = await page.waitForSelector('.tox-menu', { visible: true })
    // The menu's right edge must lie at the pointer. A precision of -1 allows a difference of less
    // than 5 pixels.
    expect(await menu!.evaluate((box) => box.getBoundingClientRect().right)).toBeCloseTo(x, -1)
    await page.keyboard.press('Escape')
    await page.waitForSelector('.tox-menu', { hidden: true })
  }

  await page.evaluate(`document.documentElement.style.zoom = ''`)
  await frame.click('p')
  await page.keyboard.type('text')
  await page.evaluate(`$editor.execCommand('SelectAll')`)
  await frame.click('p', { button: 'right', offset: { x: 9, y: 9 } })
  await page.waitForSelector('.tox-menu', { visible: true })
  // The up arrow moves to an entry with a submenu, and in a right-to-left layout the left arrow
  // opens it. The two menus counted below are the menu and that submenu.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowLeft')
  await expect.poll(() => page.$$('.tox-menu')).toHaveLength(2)
})
