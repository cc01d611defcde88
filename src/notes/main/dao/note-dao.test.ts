/*
 * Runs the data-access methods against a test database and checks both their answers and the rows
 * they leave behind. Rows are mostly laid down with `put`, past the methods under test, and `row`
 * reads a single one back. All tests share one `dao`, reuse guids such as `n` and expect exact
 * lists, so each counts on starting without the rows of the one before. The last group doesn't
 * call `dao` but goes through `runNoteMethod` with a name and JSON text.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { SyncType } from '../../common/records'
import { runNoteMethod } from '../database-calls'
import { testDatabase } from '../../testing/main/database'
import { NoteDao } from './note-dao'

const { file, put, row, refuse } = testDatabase()
/**
 * `getInstance` builds the object on its first call and hands out the same one afterwards.
 */
const dao = NoteDao.getInstance()
/**
 * The default lets the optional `tags` and `resources` of a note be passed as they are.
 */
const guids = (records: { guid: string }[] = []) => records.map(({ guid }) => guid)
const DAY_MS = 86_400_000

describe('lists', () => {
  test('pinned notes come first, then the later of pinning and change; pages follow on', async () => {
    put(
      'Note',
      { guid: 'no-pin-time', updateTime: 99, stickTopTime: null, createTime: 4 },
      { guid: 'changed', updateTime: 8, createTime: 3 },
      { guid: 'once-pinned', updateTime: 5, stickTopTime: 9, createTime: 2 },
      { guid: 'pinned', updateTime: 1, stickTop: 1, createTime: 1 },
      { guid: 'binned', deleted: 0 },
      { guid: 'secret', encryptType: 1, updateTime: 50, createTime: 0 },
    )
    // Encrypted notes are left out here, which is why `secret` shows up in neither of the first
    // two orders.
    const page = (query: object) => dao.note_getAllNote({ omitEncryptedNotes: true, ...query })
    // After the pinned note the greater of the two times decides: 9 for `once-pinned`, 8 for
    // `changed`. `no-pin-time` comes last in spite of its 99, because `max` with a null is null.
    expect(guids((await page({})).notes)).toEqual(['pinned', 'once-pinned', 'changed', 'no-pin-time'])
    // By creation the order is pinned, no-pin-time (4), changed (3), once-pinned (2). Page 2 of
    // size 2 skips two rows, and `chunkLowTime` is the creation time of its last note.
    expect(await page({ sortField: 1, maxEntries: 2, pageNum: 2 })).toMatchObject({
      notes: [{ guid: 'changed' }, { guid: 'once-pinned' }],
      chunkLowTime: 2,
    })
    // Without `maxEntries` a page holds 50 notes, so page 2 starts past the end and has no last
    // note to take a time from.
    expect(await page({ pageNum: 2 })).toEqual({ notes: [], chunkLowTime: false })
    // With this flag the notebook isn't looked at, so no guid is needed.
    expect(guids((await dao.note_getNoteForNoteBook({ isSeachEncryptNotes: true })).notes)).toEqual(['secret'])
  })

  test('a listed note has its live tags and resources once each, and no content', async () => {
    put('Note', { guid: 'n', noteBookGuid: 'b', contentNote: 'text', originContent: 'text', ex3: 7 })
    put('Tag', ...[1, 2].map((n) => ({ guid: `t${n}`, noteGuid: 'n', updateSequenceNum: n })))
    // Two tags and two live resources make four joined rows of the one note, which folding has to
    // bring back to two of each. `r2` is in the bin and must not appear.
    put('Resource', ...[1, 2, 3].map((n) => ({ guid: `r${n}`, noteGuid: 'n', deleted: n === 2 ? 0 : 1 })))
    const [note] = (await dao.note_getNoteForNoteBook({ guid: 'b' })).notes
    expect([guids(note!.tags), guids(note!.resources), note!.conflictTime]).toEqual([['t1', 't2'], ['r1', 'r3'], 7])
    // The pattern catches both content columns and any leftover join column, such as `t_guid` or
    // `r_guid`.
    expect(Object.keys(note!).filter((field) => /content(Note)?$|^._/i.test(field))).toEqual([])
    // Reading by guid sorts tags by falling sequence number, so `t2` precedes `t1`.
    expect(guids((await dao.note_getSingeNote({ guid: 'n' })).tags)).toEqual(['t2', 't1'])
    expect(await dao.note_getSingeNote({ guid: 'none' })).toEqual({})
  })

  test('counts', async () => {
    expect((await dao.note_getCountNotesByType({})).data.totalNotes).toBe(0)
    // On an empty table `count(*)` is 0, but the `sum` used when encrypted notes are left out is
    // null.
    expect((await dao.note_getCountNotesByType({ omitEncryptedNotes: true })).data.totalNotes).toBeNull()
    put('NoteBook', { guid: 'b' }, { guid: 'empty' })
    put(
      'Note',
      { guid: '1', noteBookGuid: '0' },
      { guid: '2', noteBookGuid: 'b', encryptType: 1 },
      { guid: '3', noteBookGuid: 'b', syncProtocolVersion: 101 },
    )
    // Notes 1 and 3 are plain, and only note 1 lies in notebook `0`, which stands for none.
    expect((await dao.note_getCountNotesByType({ omitEncryptedNotes: true })).data).toEqual({
      totalNotes: 2,
      uncategorized: 1,
      encryptedNotes: 1,
    })
    // A truthy `encryptType` leaves encrypted notes out, so `b` counts note 3 alone. A notebook
    // without notes is still listed, with 0.
    expect((await dao.note_getBookTreeCount({ encryptType: 1 })).data).toEqual({ b: 1, empty: 0 })
    expect(await dao.note_getNoteBookStatus({ guids: ['b'] })).toEqual({
      noteCount: 2,
      encryptNoteCount: 1,
      newFormatCount: 1,
    })
  })
})

describe('notes', () => {
  test('a note of a newer format comes back byte for byte, and an edit keeps its version', async () => {
    // Quotes, a line break of two characters, a byte order mark, an emoji, a zero character and
    // SQL's own signs would each show if the text were trimmed, re-encoded or pasted into a
    // statement.
    const content = '<q-new a="\'"/>\r\n\uFEFF😀\0 ?1 --'
    await dao.note_insertNote({ guid: 'n', content, syncProtocolVersion: 101, tags: [], contentLoaded: true })
    // Neither the lower version nor `originContent` may reach the row, as the next check shows.
    await dao.note_pc_updateNote({ guid: 'n', stickTop: 1, syncProtocolVersion: 0, originContent: 'x' })
    expect(await dao.note_findNote('n')).toMatchObject({ content, syncProtocolVersion: 101, originContent: null })
  })

  test('deleting a notebook bins its plain notes, spares the others, and revives nothing', async () => {
    put('NoteBook', { guid: 'b' })
    // Each note stands for one case: `old` is live and gets a fresh `updateTime` on its way to the
    // bin, so its 100 days don't count against the limit of 60. `long-binned` keeps its 61 days
    // and therefore isn't listed afterwards. Version 100 still counts as known, 101 as newer.
    const notes = [
      { guid: 'old', updateTime: Date.now() - 100 * DAY_MS, syncProtocolVersion: 100, ex1: '-1' },
      { guid: 'erased', deleted: -1 },
      { guid: 'secret', encryptType: 1 },
      { guid: 'newer', syncProtocolVersion: 101 },
      { guid: 'long-binned', deleted: 0, updateTime: Date.now() - 61 * DAY_MS },
    ]
    put('Note', ...notes.map((note) => ({ ...note, noteBookGuid: 'b' })))
    await dao.note_expungeNoteBook({ delete: ['b'] })
    expect(guids((await dao.note_getRecentlyDeleted({ type: SyncType.Note })).notes)).toEqual(['old'])
    // The spared notes move to notebook `0`, since their own one is erased.
    expect(guids((await dao.note_getNoteForNoteBook({ guid: '0' })).notes)).toEqual(['secret', 'newer'])
    expect([row('Note', 'erased')!.deleted, row('NoteBook', 'b')!.deleted]).toEqual([-1, -1])
    // Recovering brings the note back under its old notebook guid, although that notebook stays
    // erased.
    await dao.note_recover({ type: SyncType.Note, notes: ['old'] })
    // Its content is still not on this computer.
    expect(row('Note', 'old')).toMatchObject({ deleted: 1, dirty: 1, noteBookGuid: 'b', ex1: '-1' })
  })

  test("a transaction that fails takes none of another caller's write with it", async () => {
    put('NoteBook', { guid: 'b' })
    put('Note', { guid: 'n', noteBookGuid: 'b' })
    // The refusal hits the second statement of the transaction, when the note has already been
    // moved. What `refuse` returns runs at the end of the test.
    onTestFinished(refuse('UPDATE ON NoteBook'))
    const failing = dao.note_expungeNoCascade({ guids: ['b'], moveToGuid: '0' })
    // The save is started before the failing call is awaited. If it ran inside that open
    // transaction, the rollback would take `kept` away along with the move.
    const save = dao.note_pc_updateNote({ guid: 'n', content: 'kept' })
    await expect(failing).rejects.toThrow('update notes failed')
    await save
    expect(row('Note', 'n')).toMatchObject({ noteBookGuid: 'b', contentNote: 'kept' })
  })
})

test('a resource that is put back keeps its stored keys; an unknown one is not updated into being', async () => {
  // `back` starts in the bin with a key of its own, and the incoming record carries another.
  put('Resource', { guid: 'back', noteGuid: 'n', deleted: 0, localDataStatus: 10, resourceKey: 'key' }, { guid: 'out' })
  const resource = (guid: string) => ({ guid, noteGuid: 'n', deleted: 1, dirty: 1, resourceKey: 'other' })
  await dao.note_updateResources({
    newResources: [resource('back'), resource('new')],
    updateResources: [resource('unknown')],
    toRemoveResources: ['out'],
  })
  // `unknown` is absent because it was only given as an update. For `back`, the stored key wins
  // over `other`, and `localDataStatus` falls from 10 to 0.
  expect(await dao.note_findResources(['back', 'new', 'unknown', 'out'])).toMatchObject([
    { guid: 'back', deleted: 1, localDataStatus: 0, resourceKey: 'key', dirty: 1 },
    { guid: 'new' },
    { guid: 'out', deleted: 0, dirty: 1 },
  ])
})

test('a resource stays when its note names it again, or may do so in a text that is still to come', async () => {
  // One note names the file in its text, the other has an empty text and the mark `-1` in `ex1`.
  // The third guid used below, `other`, has no note at all.
  put(
    'Note',
    { guid: 'named', contentNote: '<x file="IMG_1.png"></x>' },
    { guid: 'coming', contentNote: '', ex1: '-1' },
  )
  const resources = ['named', 'coming', 'other'].map((noteGuid) => ({
    guid: `r-${noteGuid}`,
    noteGuid,
    name: 'IMG_1.png',
  }))
  put('Resource', ...resources)
  await dao.note_updateResources({ toRemoveResources: guids(resources) })
  await dao.note_deleteResourcesDao(guids(resources))
  // Only the resource of `other` is erased; the first two are live again or still.
  expect(guids(resources).map((guid) => row('Resource', guid)!.deleted)).toEqual([1, 1, -1])
  // A sync has brought a text that names a file whose removal was uploaded.
  put('Resource', { guid: 'r-named', deleted: 0 })
  await dao.note_deleteResourcesDao(['r-named'])
  // The resource becomes live once more and dirty, so that its return is uploaded too.
  expect(row('Resource', 'r-named')).toMatchObject({ deleted: 1, dirty: 1 })
})

test('to-dos are created all or none, updated, renumbered and deleted', async () => {
  const todos = [0, 2, 1].map((type, sort) => ({ guid: `t${sort}`, type, sort, content: "it's", reminderTime: 0 }))
  // The fourth to-do repeats the guid of the first. Its insert fails after three have gone in, and
  // the empty list below proves that those were undone.
  await expect(dao.todos_createTodo({ syncUp: [...todos, todos[0]!] })).rejects.toThrow('create todo failed')
  expect(await dao.todos_getTodoList()).toEqual([])
  await dao.todos_createTodo({ syncUp: todos })
  await dao.todos_updateTodo({
    syncUp: [
      { guid: 't0', content: 'new', createTime: 5 },
      { guid: 't1', bgColor: 2 },
    ],
  })
  await dao.todos_resetTodoOrder()
  // `createTime` isn't taken from an update, and a reminder of 0 reads back as null. The to-do of
  // type 2 gets a number just behind its predecessor instead of 2, while the next one has 3.
  expect(await dao.todos_getTodoList()).toMatchObject([
    { sort: 1, content: 'new', createTime: null, reminderTime: null },
    { sort: 1.00000001, content: "it's" },
    { sort: 3 },
  ])
  await dao.todos_deleteTodo({ delete: ['t0', 't1'] })
  // `t1`, the to-do of type 2, stays in the list although the deletion named it.
  expect(guids(await dao.todos_getTodoList())).toEqual(['t1', 't2'])

  // A deleted to-do can still be asked for, and counts as a change.
  expect(guids(await dao.queryTodos(['t2', 't0', 'unknown']))).toEqual(['t0', 't2'])
  const deleted = await dao.todos_getTodoItem('t0')
  expect(deleted).toMatchObject({ deleted: -1, contentToDo: 'new' })
  // The deletion is the latest change, so its time is the one reported.
  expect(await dao.todos_getTodoSyncState()).toEqual({ updateCount: deleted!.updateTime })
})

describe('search', () => {
  // Pages of a search count from 0, unlike those of the note lists, which count from 1.
  const search = (request: object) => dao.search_getSearchResult({ page: 0, pageSize: 20, ...request })

  test.each([
    ['W', 'KLMNOPQRSTUVWXYZklmnopqrst', '...NOPQRSTUV<em>W</em>XYZklmnopq...'],
    ['a.b', '<p>axb</p><p>a.b</p>', 'axb<em>a.b</em>'],
    ['meet', '<qnote-audio guid="1" name="meeting.mp3"></qnote-audio><p>x</p>', '<em>meet</em>ing.mp3'],
    ['\'";--$&😀', '<p>\'";--<b>$&😀</b></p>', '<em>\'";--$&😀</em>'],
    ['Case', '<p>case</p>', undefined],
    ["' OR 1=1 --", '<p>anything</p>', undefined],
  ])('%s in %s', async (keyword, contentNote, content) => {
    // The erased note has the same text, so a second hit would mean that erased notes are
    // searched.
    put('Note', { guid: 'n', contentNote }, { guid: 'erased', contentNote, deleted: -1 })
    // In the first row the window is 20 and the keyword takes 1, so 9 characters go before it: W
    // stands at 12, the cut runs from 3 to 23, and both ends get dots. No content means no hit, as
    // when only the letter case differs.
    expect((await search({ keyword })).notes.map((hit) => hit.content)).toEqual(content ? [content] : [])
  })

  // Patterns that read on to the end from each place would take a minute.
  test.each(['<qnote-audio name="'.repeat(2000), '<'.repeat(250_000)])(
    'markup without an end holds nothing up %#',
    { timeout: 10_000 },
    async (markup) => {
      put('Note', { guid: 'n', contentNote: `x${markup}` })
      // A "<" that is never closed counts as text and stays in the snippet.
      expect((await search({ keyword: 'x' })).notes.map((hit) => hit.content)).toEqual([
        expect.stringMatching('<em>x</em><'),
      ])
    },
  )

  test('offers the tags and types of notes in the bin too, but not of erased ones', async () => {
    // The index serves as the type: `n0` is live, `n1` in the bin and `n2` erased.
    put('Note', ...[1, 0, -1].map((deleted, type) => ({ guid: `n${type}`, type, deleted })))
    put('Tag', ...[0, 1, 2].map((at) => ({ guid: `t${at}`, noteGuid: `n${at}`, name: `tag ${at}` })))
    put('Tag', { guid: 'removed', noteGuid: 'n0', name: 'removed', deleted: -1 })
    expect(await dao.get_tags()).toEqual(['tag 0', 'tag 1'])
    expect(await dao.search_getExistsType()).toEqual([0, 1])
  })

  test('by tag, by kind of attachment, and over all three kinds', async () => {
    put('Note', { guid: 'n', title: 'plan', contentDigest: 'digest' }, { guid: 'other', title: 'plan b' })
    // The comma shows that tag names aren't joined and split on it. `c` was created earlier, so it
    // is listed first.
    put('Tag', { guid: 't1', noteGuid: 'n', name: 'a,b', createTime: 10 })
    put('Tag', { guid: 't2', noteGuid: 'n', name: 'c', createTime: 9 })
    // The pdf sorts first but is no image, which makes the png the `firstImage`.
    put('Resource', ...['pdf', 'png', 'jpg'].map((mime, sort) => ({ guid: mime, noteGuid: 'n', mime, sort })))
    put('ToDo', { guid: 'todo', type: 0, contentToDo: 'plan' })
    put('Document', { guid: 'doc', name: 'plan.docx' })
    expect((await search({ tagName: 'a,b' })).notes).toMatchObject([
      { guid: 'n', tagNames: ['c', 'a,b'], content: 'digest', firstImage: { guid: 'png' } },
    ])
    const contentType = { key: 'picAndvideo', category: 3, mimeList: ['png'] }
    expect(guids((await search({ contentType })).notes)).toEqual(['n'])
    // Two notes match and a page holds one, hence `hasMore` for notes.
    expect(await search({ keyword: 'plan', pageSize: 1 })).toMatchObject({
      hasMore: { note: true },
      todos: [{ content: '<em>plan</em>' }],
      documents: [{ content: '<em>plan</em>.docx' }],
    })
  })
})

test('the notes settings are one row, of which only the two flags can be written', async () => {
  file.exec(`DELETE FROM User`)
  // Without a row there is still a record to read, with a null `userId`.
  expect(await dao.note_getUserinfo()).toMatchObject({ userId: null })
  file.exec(`INSERT INTO User (userId) VALUES ('visitor')`)
  const settings = { userId: 'ann', defaultVireZuzaed: 1, defaultTodoPopover: 2 }
  await dao.note_updateUserinfo(settings)
  // The `userId` in the request is ignored, and the write marks the row dirty.
  expect(await dao.note_getUserinfo()).toMatchObject({ userId: 'visitor', defaultTodoPopover: 2, dirty: 1 })
})

test('file records', async () => {
  const guid = await dao.file_addFileInfo({ domain: 'C:\\notes\\a.png', thumbPath: 'C:\\notes\\t.png' })
  // `hasThumb` was never passed: it follows from the presence of `thumbPath`.
  expect(await dao.file_getFileInfoById([guid])).toEqual([
    { guid, path: 'C:/notes/a.png', hasThumb: 1, thumbPath: 'C:/notes/t.png' },
  ])
  put('Resource', { guid: 'up', updateSequenceNum: 3 }, { guid: 'waiting', updateSequenceNum: 0 })
  // `x` has no row and so no key, which differs from false.
  expect(await dao.file_isUploadCloud({ type: 'note', guids: ['up', 'waiting', 'x'] })).toEqual({
    up: true,
    waiting: false,
  })
})

describe('the bridge', () => {
  // Sends the arguments as JSON text and returns what the first reply was given.
  async function call(methodName: string, data: unknown) {
    const reply = vi.fn()
    await runNoteMethod({ methodName, data: JSON.stringify(data) }, reply)
    return reply.mock.calls[0]![0]
  }

  // The first three names belong to the database object and the last to every object, so a plain
  // lookup by name would find them.
  test.each(['exec', 'run', 'all', 'constructor'])('%s is out of reach', async (methodName) => {
    put('Note', { guid: 'n' })
    expect(await call(methodName, 'DELETE FROM Note')).toBeUndefined()
    expect(row('Note', 'n')).toBeDefined()
  })

  test("a failed write is told, and a field's name is only ever a column", async () => {
    const printed = vi.spyOn(console, 'log').mockReturnValue()
    onTestFinished(() => printed.mockRestore())
    put('Note', { guid: 'n' })
    // Pasted into the statement unquoted, this field name would bin the note and comment out the
    // rest. As a column name it matches nothing, and the write fails.
    expect(await call('note_pc_updateNote', { guid: 'n', 'deleted = 0 --': 1 })).toMatchObject({ code: -1 })
    expect(printed).toHaveBeenCalledExactlyOnceWith('修改笔记出错', expect.any(Error))
    // A read that fails is answered with nothing, whereas the failed write above has a code of -1.
    expect(await call('note_getAllNote', { maxEntries: 'x' })).toBeUndefined()
  })

  test("a save waits for another program's lock", async () => {
    put('Note', { guid: 'n' })
    // The lock is held for 1.5 seconds, and the save begins within that time. It has to wait and
    // then succeed instead of reporting a busy database.
    file.exec('BEGIN EXCLUSIVE')
    const save = call('note_pc_updateNote', { guid: 'n', content: 'late' })
    setTimeout(() => file.exec('COMMIT'), 1500)
    expect(await save).toMatchObject({ code: 'UPDATE_CODE' })
  })
})
