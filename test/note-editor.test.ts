/*
 * Works the note editor in the running program and compares what the page shows with what the
 * database holds. The tests share one data folder and one program, which `restart` ends and starts
 * again on the same folder, so notes of earlier tests stay and each test picks out its own by guid
 * or text. `openNote` gives the frame in which the text is edited, `leave` closes the editor, and
 * `storedNotes` reads the rows past the program, over a connection of its own.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { PORTS } from '../src/base/common/ports.ts'
import { Note_DB } from '../src/data/main/database-names.ts'
import { findBrowser } from '../src/platform/main/chromium/find-browser.ts'
import { makeDatabases } from '../stand-ins/databases.ts'
import { startSyncService } from '../stand-ins/sync-service.ts'
import { Program, until } from './program.ts'

const data = mkdtempSync(join(tmpdir(), 'tolvane-test-'))
const databases = join(data, 'brolane', 'database')
let program: Program

/** A browser with a microphone. Windows can't start a script in a program's place, and uses its own. */
const isWindows = process.platform === 'win32'
const env: Record<string, string> = isWindows ? {} : { TOLVANE_BROWSER: join(data, 'browser-with-microphone') }
const PICTURE = resolve('src/data/files/fixtures/orientation-1.jpg')
/**
 * Goes through the mounted Vue app to Pinia's internal map of stores, so the tests can read and
 * change the state that the page itself works with.
 */
const STORES = `document.querySelector('[data-v-app]').__vue_app__.config.globalProperties.$pinia._s`
const NOTE_STORE = `${STORES}.get('note')`

beforeAll(async () => {
  // `exec` puts the browser in the shell's place, so the program's child process is the browser
  // itself, and "$@" passes its arguments on unchanged.
  const script = `#!/bin/sh\nexec '${findBrowser()}' --use-fake-device-for-media-stream "$@"\n`
  if (env.TOLVANE_BROWSER) writeFileSync(env.TOLVANE_BROWSER, script, { mode: 0o755 })
  // The databases have to be in place before the program opens them.
  makeDatabases(databases)
  program = await Program.start({ data, env })
})
afterAll(() => program.stop())

async function restart() {
  await program.end()
  program = await Program.start({ data, env })
}

function storedNotes() {
  using database = new DatabaseSync(join(databases, Note_DB), { timeout: 5000 })
  // In this table a note that exists has `deleted = 1`, so the condition keeps the live notes. The
  // connection waits up to five seconds for a lock and is closed on return by `using`.
  return database
    .prepare('SELECT guid, title, contentNote, contentDigest, updateTime FROM Note WHERE deleted = 1')
    .all()
}

const goTo = (route: string) => program.page.evaluate(`location.hash = '${route}'`)

/**
 * Without a query a new note is opened. The toolbar is awaited first, because only then is the
 * iframe taken to be ready for typing.
 */
async function openNote(query = '') {
  await goTo(`/note/editor${query}`)
  await program.page.waitForSelector('.note-editor [role=toolbar]', { visible: true })
  return (await program.page.$('.note-editor iframe'))!.contentFrame()
}

/**
 * Several tests read the database right after this without polling, so the note has to be stored
 * by the time the editor is gone.
 */
async function leave() {
  await goTo('/note')
  await program.page.waitForSelector('.note-editor', { hidden: true })
}

test('a note is written, saved, and found unchanged after a restart', async () => {
  // A second try finds the note of the first.
  const earlier = storedNotes().map(({ guid }) => guid)
  // Only notes that weren't there before count, so a second try isn't confused by the first one's
  // note.
  const writtenNotes = () => storedNotes().filter(({ guid }) => !earlier.includes(guid))
  const frame = await openNote()
  const { keyboard } = program.page
  await keyboard.type('a < b')
  await program.page.click('[aria-label="To-do list"]')
  await keyboard.press('Enter')
  // The paste is chained to the clipboard write; begun any sooner, it could insert older content.
  await program.page.evaluate(`navigator.clipboard.writeText('pasted').then(() => $editor.execCommand('paste'))`)
  await frame.waitForFunction(`document.body.textContent.includes('pasted')`)
  await frame.click('h1')
  await keyboard.type('Title')
  await leave()

  const notes = writtenNotes()
  expect(notes).toMatchObject([{ title: 'Title', contentDigest: 'a < b\npasted' }])
  // The `<` is escaped in the stored markup, while the digest above holds it as plain text.
  expect(notes[0]!.contentNote).toContain('<todo-item done="false">a &lt; b</todo-item><todo-item done="false">pasted<')

  await restart()
  const again = await openNote(`?guid=${notes[0]!.guid}`)
  expect(await again.$$eval('h1, li', (found) => found.map((each) => each.textContent))).toEqual([
    'Title',
    'a < b',
    'pasted',
  ])
  // Only places the caret. The rows compared below include `updateTime`, so opening and leaving an
  // unchanged note mustn't save it again.
  await again.click('li')
  await leave()
  expect(writtenNotes()).toEqual(notes)
})

test('a note that is left empty is gone, and an unknown one says so', async () => {
  const before = storedNotes()
  await openNote()
  await goTo('/note/editor?guid=unknown')
  await program.page.waitForSelector('::-p-text(has been deleted)')
  // The new note was never typed in, so it has to vanish when the editor moves on. That happens in
  // the background, hence the polling.
  await expect.poll(storedNotes).toEqual(before)
})

test('what was typed just before a quit is stored', async () => {
  await openNote()
  // Keys without a pause, as long as the page lives.
  await program.page.evaluate(`void setInterval(() => $editor.dispatch('keyup', { key: 'Shift' }), 20)`)
  await program.page.keyboard.type('last words')
  const text = ' half'
  const session = await program.page.createCDPSession()
  // Leaves ' half' as an unfinished input-method composition, which a save has to include although
  // it was never confirmed.
  await session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  // Quits by an item of the tray's menu, unlike `restart`, which calls `end`.
  await program.shown('tray', 'menu', 1, 'click')
  await program.exited
  program = await Program.start({ data, env })
  expect(storedNotes().map(({ contentDigest }) => contentDigest)).toContain('last words half')
})

test('what was typed is stored when the system ends the program in the middle of a word', async () => {
  await openNote()
  await program.page.keyboard.type('whole')
  const text = ' half'
  const session = await program.page.createCDPSession()
  // Registered before the composition begins and awaited after it. It resolves when the editor's
  // content is read during the composition, so the program is ended after a save has read the
  // half-finished word.
  const isRead = program.page.evaluate(
    `new Promise((done) => $editor.on('GetContent', () => $editor.composing && done()))`,
  )
  await session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await isRead
  await restart()
  expect(storedNotes().map(({ contentDigest }) => contentDigest)).toContain('whole half')
})

test('files and a running recording are stored when the system ends the program, and show and play after a restart', async () => {
  const before = storedNotes().map(({ guid }) => guid)
  const frame = await openNote()
  // Waiting for the chooser has to begin before the click, or its opening could be missed.
  const [chooser] = await Promise.all([program.page.waitForFileChooser(), program.page.click('[aria-label="Picture"]')])
  await chooser.accept([PICTURE, resolve('test/fixtures/red-then-blue.mp4')])
  await frame.waitForSelector('.plugin-video:not(.prehide)')
  await program.page.evaluate(`$editor.execCommand('InsertQnoteAudio')`)
  // Two seconds of sound exist by now, and the program is ended without stopping the recording.
  await frame.waitForSelector('.recording-time::-p-text(00:00:02)')
  await restart()

  const { guid } = storedNotes().find((note) => !before.includes(note.guid))!
  const again = await openNote(`?guid=${guid}`)
  const states = () =>
    again.$$eval('[data-plugin-id]:has([data-file-uid])', (blocks) => blocks.map((each) => each.className))
  // The full class names are compared, so a block that is still hidden or marked as recoverable
  // fails here.
  await expect.poll(states).toEqual(['plugin-image plugin-mode', 'plugin-video plugin-mode', 'plugin-audio'])
  await again.waitForFunction(`document.querySelector('video').readyState >= HTMLMediaElement.HAVE_CURRENT_DATA`)
  // The player's progress makes the engine clone the note again and again.
  const fetched: string[] = []
  program.page.on('request', (request) => fetched.push(request.url()))
  await again.click('.plugin-audio-btn__play')
  await again.waitForFunction(`document.querySelector('audio')?.currentTime > 1`)
  // The list starts after the video has loaded, so an address in it would mean that a clone of the
  // note fetched the video anew.
  expect(fetched.filter((address) => address.endsWith('.mp4'))).toEqual([])
  await leave()

  const saved = storedNotes()
  // Takes the files away behind the program's back. The blocks have to be marked as recoverable on
  // the screen only: the rows must equal those saved before.
  rmSync(join(data, 'halvorn', 'data', 'Note'), { recursive: true })
  const missing = await openNote(`?guid=${guid}`)
  await expect.poll(async () => (await missing.$$('.canrecover')).length).toBeGreaterThanOrEqual(2)
  await leave()
  expect(storedNotes()).toEqual(saved)
})

test('a sync of the open note shows, and costs no recording, file on its way or unsaved typing', async ({ task }) => {
  // The failed try has left its note open, and its hooks in the page.
  if (task.result?.retryCount) await restart()
  const service = await startSyncService(PORTS.syncService, databases)
  onTestFinished(() => service.stop())
  const { page } = program
  const ping = `hybridBridgeAsync('triggerUpdateMessage', { moduleId: 2, cmd: 'ENTER_CUR_PAGE' })`
  // The ping is repeated until it is answered and the service has received a command, so no sync
  // is sent before the two are connected.
  await until(async () => (await page.evaluate(ping)) && service.commands.length, 'the sync service')
  // The time makes the guid new for each try, since a retry works on the same data folder.
  const guid = `synced${Date.now()}`
  const stored = () => String(storedNotes().find((note) => note.guid === guid)!.contentNote)
  // Uploads first, then builds the phone's version from the text stored by then, with one piece
  // replaced. The phone thus changes the newest text, and whatever is typed afterwards is the part
  // that a sync could lose.
  async function changeOnPhone(from: string, to: string) {
    await service.notes.upload()
    await service.notes.bring([{ guid, contentNote: stored().replace(from, to) }])
  }
  await service.notes.bring([{ guid, title: 'Synced', contentNote: '<p>one</p><p>mine</p>' }])
  // Opened any sooner, the note would be reloaded by this first sync while it is being clicked.
  await page.waitForFunction(`${NOTE_STORE}.noteList.some((note) => note.guid === '${guid}')`)
  const frame = await openNote(`?guid=${guid}`)
  // Puts the caret behind 'mine', where all later typing goes. The syncs change other paragraphs,
  // so both sides can be told apart.
  await frame.click('p::-p-text(mine)')
  await page.keyboard.press('End')
  await changeOnPhone('one', 'two')
  await frame.waitForSelector('p::-p-text(two)')

  // Typed in the very moment of the sync, at the caret that the last one has left.
  await page.evaluate(`{
    const note = ${NOTE_STORE}
    globalThis.syncs = 0
    const setList = note.SET_NOTE_LIST
    note.SET_NOTE_LIST = (list) => {
      if (list.some((each) => each.guid === '${guid}' && each.needUpdate) && !syncs++)
        $editor.getDoc().execCommand('insertText', false, ' typed')
      return setList(list)
    }
  }`)
  // The hook types just before the page takes over the synced list. Both the phone's 'three' and
  // the local ' typed' have to survive.
  await changeOnPhone('two', 'three')
  await frame.waitForSelector('p::-p-text(three)')
  await expect.poll(stored).toContain('<p>three</p><p>mine typed</p>')

  // Saved when the sync has stored its text, and the page has yet to read it.
  await changeOnPhone('<p>three</p>', '<p>three</p><p>late</p>')
  await page.keyboard.type(' on')
  await frame.waitForSelector('p::-p-text(late)')
  // One look is enough, because the late paragraph shows only after the typing was merged with it.
  expect(stored()).toContain('<p>three</p><p>late</p><p>mine typed on</p>')

  // Holds back the start of every upload until `releaseFiles` is called, so a sync can arrive
  // while the picture is surely unfinished.
  await page.evaluate(`{
    const { prototype } = FileManager.FileUpload
    const { start } = prototype
    const held = new Promise((resolve) => (globalThis.releaseFiles = resolve))
    prototype.start = function () { return held.then(() => start.call(this)) }
  }`)
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('[aria-label="Picture"]')])
  await chooser.accept([PICTURE])
  await frame.waitForSelector('[data-file-done="0"]')
  await page.evaluate(`$editor.execCommand('InsertQnoteAudio')`)
  await frame.waitForSelector('.recording-time::-p-text(00:00:02)')
  // Earlier syncs have raised the counter. Set to 1, it stops the hook from typing again, and the
  // next sync of this note raises it to 2, which the wait below looks for.
  await page.evaluate('syncs = 1')
  await changeOnPhone('three', 'four')
  await page.waitForFunction('syncs > 1')
  // Released only after the sync has reached the page with the picture pending and the recording
  // running.
  await page.evaluate('releaseFiles()')
  await expect.poll(stored).toMatch(/four.*mine typed.*<qnote-image/)
  // The picture pushes the recording's button down when it shows.
  await frame.waitForSelector('.plugin-image:not(.prehide)')
  // The phone's 'four' is awaited in the editor only after the recording has ended, while the
  // database must have it earlier.
  await frame.click('.plugin-audio-btn__end')
  await frame.waitForSelector('p::-p-text(four)')
  const states = () =>
    frame.$$eval('[data-plugin-id]:has([data-file-uid])', (blocks) => blocks.map((each) => each.className))
  await expect.poll(states).toEqual(['plugin-image plugin-mode', 'plugin-audio'])
  await leave()
  expect(stored()).toMatch(/config><p>four<\/p><p>late<\/p><p>mine typed.*<qnote-image.*<qnote-audio/)
  using database = new DatabaseSync(join(databases, Note_DB), { timeout: 5000 })
  // One row for the picture and one for the recording: the syncs have neither dropped nor doubled
  // a file.
  expect(database.prepare('SELECT guid FROM Resource WHERE noteGuid = ? AND deleted = 1').all(guid)).toHaveLength(2)

  // Moved to the encrypted folder on the phone: what was typed from now on would be saved nowhere.
  await openNote(`?guid=${guid}`)
  await service.notes.upload()
  // Switches the encrypted folder on in the page's state alone, before the note arrives as
  // encrypted.
  await page.evaluate(`${STORES}.get('common').appInfo.noteEncryFolderOn = 1`)
  await service.notes.bring([{ guid, encryptType: 1 }])
  await page.waitForSelector('::-p-text(can’t be opened)')
})

test('the main page opens the stand-alone page', async ({ task }) => {
  // Two such pages couldn't be told apart.
  if (task.result?.retryCount) await restart()
  const page = await program.openWindow('/editor/index.html', 'Tolvane')
  await page.waitForFunction('globalThis.repair')
  // The type is taken inside the page, because a function can't be returned to the test.
  expect(await page.evaluate(`[typeof FileManager.FileUpload, repair('<p><u>a</u></p>')]`)).toEqual([
    'function',
    '<p><span style="text-decoration: underline;">a</span></p>',
  ])

  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('button::-p-text(图片)')])
  await chooser.accept([PICTURE])
  const frame = await (await page.$('iframe'))!.contentFrame()
  await frame.waitForSelector('.plugin-image:not(.prehide, .load-error)')
  expect(readdirSync(join(data, 'halvorn', 'data', 'Note', 'Resource'))).not.toEqual([])
})
