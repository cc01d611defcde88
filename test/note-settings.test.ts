/** Uses the notes' settings and their recycle bin as the user does, with the database and the sync service behind them. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { shows } from './connected-program'
import { testInTurn } from './in-turn'
import { startWithNotes, type NotesProgram } from './notes-program'

const BINNED_NOTES = 300
const ROW = '.bin [role=option]'

let notes: NotesProgram
let page: Page
/**
 * The limit ends the recursion, which gives `n1` to `n300`, with `deleted` 0 as the state that the
 * bin lists. As `updateTime` is equal for all, it cannot decide their order while the list is
 * loaded in parts.
 */
async function start() {
  // All were deleted in the same moment, as by one action.
  notes = await startWithNotes((database) =>
    database.exec(`WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number LIMIT ${BINNED_NOTES})
    INSERT INTO Note (guid, deleted, title, updateTime) SELECT 'n' || n, 0, 'Note ' || n, ${Date.now()} FROM number`),
  )
  page = notes.program.page
}
// `notes` is still unset if the start itself failed.
testInTurn(start, () => notes?.stop())

const click = (text: string) => page.locator(`.settings__page ::-p-text("${text}")`).click()
const flip = (label: string) => page.locator(`.el-switch:has([aria-label="${label}"])`).click()
const goBack = () => page.locator('.breadcrumb__name::-p-text("笔记")').click()
/** Not `innerText`, which is empty for rows out of sight. */
const titles = () => page.$$eval(`${ROW} .note-item__title`, (rows) => rows.map((row) => row.textContent))

/**
 * The selector also matches part of a title. "Note 100" is unique among 1 to 300, whereas "Note
 * 10" would fit "Note 100" as well.
 */
async function chooseInMenu(row: string, entry: string) {
  await page.locator(`${ROW} .note-item__title::-p-text("${row}")`).click({ button: 'right' })
  await page.locator(`[role=menuitem]::-p-text("${entry}")`).click()
}

/**
 * The keys inside the JSON of `extData4` are laid over the columns, so a test can compare both
 * kinds in one object. The timeout lets the read wait up to five seconds for a lock held by the
 * program.
 */
function storedSettings() {
  const database = new DatabaseSync(join(notes.folder, 'Config.db'), { timeout: 5000 })
  const row = database.prepare('SELECT extData3, extData4, noteIncomplete FROM SoftwareSet').get()!
  database.close()
  return { ...row, ...JSON.parse(String(row.extData4)) }
}

test('settings that are changed in quick succession are all stored', async () => {
  await page.keyboard.down('Shift')
  await page.locator('.home__name').click({ count: 2 })
  await page.keyboard.up('Shift')
  await page.locator('::-p-text(设置：笔记)').click()
  // Nothing waits for storage between these changes. Two of the values checked below share the
  // JSON in `extData4`, so a write based on an outdated copy would undo the other one.
  await flip('笔记内容页面显示字数')
  await flip('隐藏已完成待办')
  await click('仅在')
  await click('笔记默认字号')
  await page.locator('[aria-label="笔记默认字号"]').click()
  await page.locator('[role=option]::-p-text(18)').click()
  await expect
    .poll(storedSettings)
    .toMatchObject({ extData3: '0', noteIncomplete: 1, noteEncryFolderOn: true, noteDefaulteFontSize: '18' })
  await goBack()
})

test('the bin keeps a note whose recovery failed, deletes one for good, and scrolls to its end', async () => {
  await click('最近删除')
  // Every update of a note now fails, and with it the recovery. The note must stay listed, since
  // the deletion below picks it from the bin again.
  notes.database.exec(`CREATE TRIGGER refusal BEFORE UPDATE ON Note BEGIN SELECT RAISE(ABORT, 'disk is full'); END`)
  await chooseInMenu('Note 100', '恢复')
  await page.waitForSelector('.el-message ::-p-text(操作失败)')
  notes.database.exec('DROP TRIGGER refusal')
  await chooseInMenu('Note 100', '删除')
  await page.locator('.bin-question button::-p-text(删除)').click()
  await expect.poll(titles).not.toContain('Note 100')

  // The condition runs again and again until the foot of the list is gone. The assignment yields
  // 1e9, which is truthy, so each run scrolls to the current end and then looks for the foot.
  await page.waitForFunction(`(document.querySelector('.bin-panel').scrollTop = 1e9) &&
    !document.querySelector('.bin-panel').querySelector('.panel-foot')`)
  const shown = await titles()
  // A lost note would lower the first number and a repeated one only the second. Both must be 299.
  expect([shown.length, new Set(shown).size]).toEqual([BINNED_NOTES - 1, BINNED_NOTES - 1])
})

test('a document that the sync brings into the bin is recovered under a free name, with its file', async () => {
  await click('删除的文档')
  await shows(page, '.bin .empty', ['No files'])
  // This one is in use and holds the name `Plan.txt`. The next is brought with state 0, into the
  // bin, and must therefore get eight and six digits added to its name when it is recovered.
  await notes.service.notes.bringDocument('Plan.txt')
  const guid = await notes.service.notes.bringDocument('Plan.txt', 0)
  await chooseInMenu('Plan', '恢复')
  const read = () => notes.run('doc_getDoc', { guid }) as Promise<{ name: string; domainAddr: string }>
  await expect.poll(read).toMatchObject({ deleted: 1, name: expect.stringMatching(/^Plan\(\d{8}-\d{6}\)\.txt$/) })
  const { name, domainAddr } = await read()
  // The file has to carry the new name too, not just the record.
  expect(domainAddr.endsWith(name) && existsSync(domainAddr)).toBe(true)
})
