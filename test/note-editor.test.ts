import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Note_DB } from '../src/data/main/database-names.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import { Program } from './program.ts'

const data = mkdtempSync(join(tmpdir(), 'tolvane-test-'))
const databases = join(data, 'brolane', 'database')
let program: Program

beforeAll(async () => {
  makeDatabases(databases)
  program = await Program.start({ data })
})
afterAll(() => program.stop())

function storedNotes() {
  using database = new DatabaseSync(join(databases, Note_DB), { timeout: 5000 })
  return database
    .prepare('SELECT guid, title, contentNote, contentDigest, updateTime FROM Note WHERE deleted = 1')
    .all()
}

const goTo = (route: string) => program.page.evaluate(`location.hash = '${route}'`)

async function openNote(query = '') {
  await goTo(`/note/editor${query}`)
  await program.page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await program.page.$('.note-editor iframe'))!.contentFrame()
}

async function leave() {
  await goTo('/note')
  await program.page.waitForSelector('.note-editor', { hidden: true })
}

test('a note is written, saved, and found unchanged after a restart', async () => {
  const frame = await openNote()
  const { keyboard } = program.page
  await keyboard.type('a < b')
  await program.page.click('[aria-label="任务列表"]')
  await keyboard.press('Enter')
  await program.page.evaluate(`navigator.clipboard.writeText('pasted').then(() => $editor.execCommand('paste'))`)
  await frame.waitForFunction(`document.body.textContent.includes('pasted')`)
  await frame.click('h1')
  await keyboard.type('Title')
  await leave()

  const notes = storedNotes()
  expect(notes).toMatchObject([{ title: 'Title', contentDigest: 'a < b\npasted' }])
  expect(notes[0]!.contentNote).toContain('<todo-item done="false">a &lt; b</todo-item><todo-item done="false">pasted<')

  await program.end()
  program = await Program.start({ data })
  const again = await openNote(`?guid=${notes[0]!.guid}`)
  expect(await again.$$eval('h1, li', (found) => found.map((each) => each.textContent))).toEqual([
    'Title',
    'a < b',
    'pasted',
  ])
  await again.click('li')
  await leave()
  expect(storedNotes()).toEqual(notes)
})

test('a note that is left empty is gone, and an unknown one says so', async () => {
  const before = storedNotes()
  await openNote()
  await goTo('/note/editor?guid=unknown')
  await program.page.waitForSelector('::-p-text(can’t be opened)')
  await expect.poll(storedNotes).toEqual(before)
})

test('the main page opens the stand-alone page', async () => {
  await program.page.evaluate(`void window.open('/editor/index.html')`)
  const page = await (await program.browser.waitForTarget((target) => target.url().includes('/editor/'))).page()
  await page!.waitForFunction('globalThis.repair')
  expect(await page!.evaluate(`[typeof FileManager.FileUpload, repair('<p><u>a</u></p>')]`)).toEqual([
    'function',
    '<p><span style="text-decoration: underline;">a</span></p>',
  ])
})
