/*
 * Drives the services that edit, pin, tag and leave notes as the page would, and compares the rows
 * of the database with what the store shows. Most tests put note "n" into the database with
 * `openStored`, which also lists and opens it, then call a service and read the row back. A `put`
 * after that changes the database behind the page's back, as a sync does, while `refuse` makes one
 * kind of statement fail until the function it returned is called. Page, store and spies are
 * shared by the tests, so a test that counts warnings clears them first, and one whose edit can't
 * be written drops it at its end.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { quitTaskManagerInstance } from '@/state/quit-tasks'
import { $message } from '@/ui-kit/feedback/message'
import { noteApi } from '../api/note-api'
import { unsavedEdits } from '../cache/unsaved-edits'
import type { NoteEditor } from '../editor-link'
import { useNoteStore } from '../store/note-store'
import { syncNoteExDataToStore } from '../sync/apply-changes'
import { calendarBatchCreate } from '../sync/reminders'
import { vireZuzaDebouceInstance } from '../sync/change-merger'
import { desktopPage, listed, openNote, showList } from '../testing/page'
import { addAlarmToNote, createBlankNote, createNoteIfValid } from './create-note'
import { upateStickyTopNotes, updateCurrentNoteInfo, updateSpecifyNotePropInfo } from './edit-note'
import { saveNoteTaskBeforeLeave } from './leave-note'
import { deleteNoteService } from './list-actions'
import { fixNoteContentAndActive, fixNoteContentWhenError } from './note-content'
import { getCurrentNoteResourceSizeTotal, getResourceMap } from './resource-lookups'
import { addTagToLocalData } from './tags'

// Vitest lifts this above the imports, so the services get the mocked reminders too. The reminder
// test reads the calls from the mock.
vi.mock('../sync/reminders')
const { file, put, row, refuse, send } = await desktopPage()
const store = useNoteStore()
/**
 * Silenced, but still counted: several tests expect exactly one warning for an edit that could not
 * be stored.
 */
const warning = vi.spyOn($message, 'warning').mockReturnValue(undefined)
/**
 * Stubbed, so a request to read the note again is only recorded. Where a test needs the page to
 * catch up with the database, it calls `syncNoteExDataToStore` itself.
 */
const readAgain = vi.spyOn(vireZuzaDebouceInstance, 'readAgain').mockReturnValue()

/**
 * Returns the promise of the save, so a test can start several saves before it awaits one.
 */
const type = (content: string) => updateCurrentNoteInfo('content', { content })
/**
 * Reads the table and not the store, as the two differ while an edit is unwritten.
 */
const stored = (guid = 'n') => row('Note', guid)?.contentNote

/**
 * `fields` override the defaults. The row has no `contentUpdateTime`, and the test of attribute
 * changes relies on finding null there after a mere change of title.
 */
async function openStored(fields: object = {}) {
  put('Note', {
    guid: 'n',
    title: 'Plan',
    contentNote: 'old',
    noteBookGuid: '0',
    createTime: 1,
    updateTime: 1,
    ...fields,
  })
  await showList()
  await openNote('n')
}

/**
 * Saves the complete list of attachments, in order: one that is left out counts as removed. The
 * text changes along with it, as `attach('a', 'c')` saves the content "a,c".
 */
function attach(...guids: string[]) {
  const attachArray = guids.map((guid) => ({
    guid,
    type: guid === 'table' ? 'table' : 'image',
    filename: `${guid}.png`,
  }))
  const metaSourceMap = Object.fromEntries(
    guids.map((guid) => [guid, { guid, metaId: `file-${guid}`, fileName: 'a.png' }]),
  )
  return updateCurrentNoteInfo('content', { content: guids.join() }, { attachArray, metaSourceMap })
}

test('a blank note is stored clean, and marked for upload by its first edit', async () => {
  expect(await createNoteIfValid()).toBe(true)
  const guid = store.currentNote.guid!
  // `createBlankNote` doesn't wait for its insert, so the row is polled for.
  await expect.poll(() => row('Note', guid)).toMatchObject({ dirty: 0, deleted: 1, noteBookGuid: '0' })
  await type('first words')
  expect(row('Note', guid)).toMatchObject({ dirty: 1, contentNote: 'first words' })
})

test('opening a listed note goes by its rows as they are now', async () => {
  await openStored()
  const now = { title: 'New', bgColor: 103, encryptType: 1, syncProtocolVersion: 101, ex1: '-1' }
  // The list was read before these two puts, so the values can reach the store only if opening
  // reads the rows again.
  put('Note', { guid: 'n', ...now })
  put('Resource', { guid: 'r', noteGuid: 'n' })
  await openNote('n')
  expect(store.currentNote).toMatchObject({ ...now, contentLoaded: false, resources: [{ guid: 'r' }] })
})

test('a new title is a change of attributes, a new text a change of content', async () => {
  await openStored()
  await updateCurrentNoteInfo('content', { title: 'New' })
  // The content is the same as before, so `edited` sets `attrUpdateTime` alone; the time of the
  // content stays null until the text changes below.
  expect(row('Note', 'n')).toMatchObject({ attrUpdateTime: expect.any(Number), contentUpdateTime: null })
  await type('new')
  expect(row('Note', 'n')!.contentUpdateTime).toBeGreaterThan(0)
})

test('attachments are added, reordered, removed and put back; those left out are deleted on leaving', async () => {
  await openStored()
  // Only "a" gets a file row, and with it a small picture that its `url` can be made from.
  put('File', { guid: 'file-a', path: '/a.png', thumbPath: '/a-small.png' })
  globalThis.$editor = { finalAllResources: {}, dispatch() {}, getBody: () => document.body } as unknown as NoteEditor
  await attach('a', 'table', 'c')
  expect(store.currentNote.resources![0]).toMatchObject({
    clientType: 'image',
    url: expect.stringContaining('a-small'),
  })
  // A table has no file of its own: its `metaId` is expected to be its own guid, although `attach`
  // names "file-table" for it.
  expect(getResourceMap()).toMatchObject({ a: { metaId: 'file-a' }, table: { metaId: 'table' } })
  await attach('c', 'a', 'table')
  // The new order c, a, table gives the positions 0, 1, 2; asked for as a, table, c they read 1,
  // 2, 0.
  expect(['a', 'table', 'c'].map((guid) => row('Resource', guid)!.sort)).toEqual([1, 2, 0])
  // Drops "a" and "c". The next save puts "a" back, so on leaving only "c" is still out and gets
  // -1, while the other two stay live with 1.
  await attach('table')
  await attach('table', 'a')
  await saveNoteTaskBeforeLeave()
  expect(['a', 'table', 'c'].map((guid) => row('Resource', guid)!.deleted)).toEqual([1, 1, -1])
})

test('a new order of attachments brings none back that was removed elsewhere', async () => {
  await openStored()
  await attach('a', 'b')
  // The page doesn't learn of this removal and still lists "b" as live. Writing the whole resource
  // for its new place would revive it, so only `sort` may change.
  put('Resource', { guid: 'b', deleted: 0 })
  await updateCurrentNoteInfo('content', {}, { attachArray: [{ guid: 'b' }, { guid: 'a' }] })
  expect(row('Resource', 'b')).toMatchObject({ deleted: 0, sort: 0 })
})

describe('nothing that the user wrote is lost', () => {
  test('of saves and a pin in flight under a lock, the last text is stored', async () => {
    await openStored()
    // The exclusive lock keeps the page's writes waiting until the commit two seconds later.
    file.exec('BEGIN EXCLUSIVE')
    // None of the three is awaited before the next starts. Each builds on the list as the one
    // before left it, so the last text also carries the pin, and together they count as one task
    // that holds up the quit.
    const writes = [attach('a'), upateStickyTopNotes(['n']), type('last')]
    expect(quitTaskManagerInstance.size()).toBe(1)
    // The commit comes from a timer because the next line waits for writes that need the lock to
    // be gone.
    setTimeout(() => file.exec('COMMIT'), 2000)
    await Promise.all(writes)
    expect(row('Note', 'n')).toMatchObject({ contentNote: 'last', stickTop: 1 })
    expect([store.currentNote.content, quitTaskManagerInstance.size()]).toEqual(['last', 0])
  })

  test.each([
    ['its next save', () => updateSpecifyNotePropInfo('n', { bgColor: 102 })],
    ['leaving it', () => saveNoteTaskBeforeLeave()],
    ['the quit', () => send('QUIT_EVENT_CHECKT')],
    ['time', () => vi.advanceTimersByTime(5000)],
  ])('an edit that met a full disk is written again with %s', async (_, occasion) => {
    await openStored()
    // Only timeouts are faked, so the last case can jump over the 5 seconds to the next attempt;
    // dates stay real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const freeSpace = refuse('UPDATE ON Note')
    warning.mockClear()
    await type('precious')
    expect([stored(), warning.mock.calls]).toEqual(['old', [['Couldn’t save the changes']]])
    // Listing and opening read the row, which still says "old". The page has to show the unwritten
    // edit over it, or the user would go on typing in the old text.
    await showList()
    await openNote('n')
    expect(store.currentNote.content).toBe('precious')
    freeSpace()
    await occasion()
    vi.useRealTimers()
    // Moving the clock returns before the write it set off has ended, hence the polling. The quit
    // is free again only once nothing is left to write.
    await expect.poll(stored).toBe('precious')
    await expect.poll(() => quitTaskManagerInstance.size()).toBe(0)
  })

  test('a new title that met a full disk is stored with the next text', async () => {
    await openStored()
    const freeSpace = refuse('UPDATE ON Note')
    await updateCurrentNoteInfo('content', { title: 'New' })
    freeSpace()
    // The list has the new title by now, so this save finds only the text changed. The title gets
    // stored because the fields of the failed save are taken along.
    await type('new')
    expect(row('Note', 'n')).toMatchObject({ title: 'New', contentNote: 'new' })
  })

  test('a picture mode that is no number is not taken for a change by a sync', async () => {
    // "big" converts to NaN, which doesn't equal even itself, so comparing the row with what the
    // page read could show a change that nobody made. The text must be stored as typed, without a
    // merge.
    await openStored({ pictureMode: 'big' })
    await type('new')
    expect(stored()).toBe('new')
  })

  test('a new note that could not be inserted is inserted by a later save', async () => {
    const freeSpace = refuse('INSERT ON Note')
    const { guid } = createBlankNote()
    // Fails as well, since there is no row yet and inserting is still refused. The second save
    // then has to insert the complete note and not just its text.
    await type('first')
    freeSpace()
    await type('second')
    expect(row('Note', guid)).toMatchObject({ contentNote: 'second', deleted: 1 })
  })

  test("a save that is repeated doesn't bring a deleted note back", async () => {
    await openStored()
    const freeSpace = refuse('UPDATE ON Note')
    await type('precious')
    freeSpace()
    await deleteNoteService(['n'])
    // The repeated save writes its own fields only. Had it written the whole note as it was when
    // the text was typed, `deleted` would be back at 1.
    await expect.poll(() => row('Note', 'n')).toMatchObject({ contentNote: 'precious', deleted: 0 })
  })

  test('a save during a sync is not replaced by the rows that were read before it', async () => {
    await openStored()
    // The sync starts first and the save follows before it is done, so what the sync read may be
    // older than the typed text and must not replace it.
    await Promise.all([syncNoteExDataToStore({ notes: ['n'] }), type('typed meanwhile')])
    expect([store.currentNote.content, stored()]).toEqual(['typed meanwhile', 'typed meanwhile'])
  })

  // In the last case "old" is what the page has as the text, so `content` is not among the changed
  // fields, although the row says something else by then.
  test.each([
    ['a pin', () => upateStickyTopNotes(['n'])],
    ['a skin', () => updateSpecifyNotePropInfo('n', { bgColor: 102 })],
    ['a tag', () => addTagToLocalData({ guid: 'n' }, 'work')],
    ['a save of the unchanged text', () => type('old')],
  ])('%s leaves alone what a sync has stored and the page has not read yet', async (_, change) => {
    await openStored()
    const synced = { guid: 'n', title: 'Theirs', contentNote: 'theirs', contentDigest: 'theirs', noteBookGuid: 'b' }
    put('Note', synced)
    await change()
    await saveNoteTaskBeforeLeave()
    // The synced values survive because only changed fields are written; `dirty` at 1 shows that
    // the change itself got through.
    expect(row('Note', 'n')).toMatchObject({ ...synced, dirty: 1 })
  })

  describe('a save that meets a synced text which the page has not read yet', () => {
    const synced = { guid: 'n', title: 'Theirs', contentNote: '<p>theirs</p><p>b</p>', bgColor: 102 }
    // This is the text that both sides start from. The sync changes its first paragraph and the
    // user its second, so a merge can take both without a conflict.
    beforeEach(() => openStored({ contentNote: '<p>a</p><p>b</p>' }))

    test('keeps both, however often it comes, and has the note read again', async () => {
      put('Note', synced)
      // Two saves at once and a third after them, each with more of the same word. Merging must
      // start from the text the user had, or "m" and "mi" would stay behind as paragraphs of their
      // own.
      await Promise.all([type('<p>a</p><p>m</p>'), type('<p>a</p><p>mi</p>')])
      await type('<p>a</p><p>mine</p>')
      // The pattern is bound to the end of the text, so a leftover paragraph after "mine" would
      // fail it.
      expect(stored()).toMatch(/config><p>theirs<\/p><p>mine<\/p>$/)
      expect(row('Note', 'n')).toMatchObject({ title: 'Theirs', contentDigest: 'theirs\nmine', bgColor: 102, dirty: 1 })
      expect(readAgain).toHaveBeenLastCalledWith('n')
    })

    test('keeps both when the next sync comes before the merged text is written', async () => {
      put('Note', synced)
      // Taken before the spy is set, so that the mock can still call the real method.
      const { storeEdit } = noteApi
      const next = { guid: 'n', contentNote: '<p>later</p><p>b</p>' }
      // The first write meets "theirs" and is answered with it. The row then changes to "later"
      // before the merged text is written, so that write must be turned down too, and merged once
      // more.
      vi.spyOn(noteApi, 'storeEdit').mockImplementationOnce((edit) => storeEdit(edit).finally(() => put('Note', next)))
      await type('<p>a</p><p>mine</p>')
      expect(stored()).toMatch(/config><p>later<\/p><p>mine<\/p>$/)
    })

    test('warns and keeps the edit when the text changes before each of its writes', async () => {
      // Answers each write as if the row had just changed again. The save has to give up with one
      // warning instead of trying for ever.
      const write = vi.spyOn(noteApi, 'storeEdit').mockResolvedValue({ isStored: false, stored: {} })
      warning.mockClear()
      await type('<p>mine</p>')
      write.mockRestore()
      expect(warning).toHaveBeenCalledOnce()
      await saveNoteTaskBeforeLeave()
      // The real row was never changed in this test, so the kept edit is stored as it is, without
      // a merge.
      expect(stored()).toBe('<p>mine</p>')
    })

    test('keeps both when it is repeated after a full disk', async () => {
      const freeSpace = refuse('UPDATE ON Note')
      await type('<p>a</p><p>mine</p>')
      freeSpace()
      // The row changes between the failed write and its repetition. The merge still needs the
      // text from before the edit, which therefore has to be kept along with it.
      put('Note', synced)
      await saveNoteTaskBeforeLeave()
      expect(stored()).toMatch(/config><p>theirs<\/p><p>mine<\/p>$/)
    })

    test('knows what the editor had rewritten, though another note is open by then', async () => {
      // The editor turned `b` into `strong` on loading. That is no edit by the user, whose only
      // change is the first paragraph; taken for one, it would clash with the synced second
      // paragraph.
      const [from, to] = ['<p>a</p><p><b>b</b></p>', '<p>a</p><p><strong>b</strong></p>']
      put('Note', { guid: 'n', contentNote: from })
      await openNote('n')
      globalThis.$editor = { qnoteGuid: 'n', loadedXml: { stored: from, written: to } } as NoteEditor
      const freeSpace = refuse('UPDATE ON Note')
      await type('<p>mine</p><p><strong>b</strong></p>')
      // The editor now belongs to another note, so the pair of texts must have been kept with the
      // edit when it was made.
      globalThis.$editor = { qnoteGuid: 'other', loadedXml: { stored: '', written: '' } } as NoteEditor
      freeSpace()
      put('Note', { guid: 'n', contentNote: '<p>a</p><p><b>theirs</b></p>' })
      await unsavedEdits.write()
      expect(stored()).toMatch(/config><p>mine<\/p><p><b>theirs<\/b><\/p>$/)
    })
  })

  // Each case gives the state that closes the note to text, and the fields that open it again.
  test.each([
    ['whose content is not here', { ex1: '-1', contentNote: '' }, { ex1: '' }],
    ['of a newer format', { syncProtocolVersion: 101 }, { syncProtocolVersion: 100 }],
    ['that was encrypted', { encryptType: 1 }, { encryptType: 0 }],
  ])('a note %s takes no text, and the edit is merged in once it does', async (_, change, end) => {
    await openStored({ contentNote: '<p>a</p><p>b</p>' })
    put('Note', { guid: 'n', contentNote: '<new/>', ...change })
    const before = row('Note', 'n')
    warning.mockClear()
    await type('<p>a</p><p>mi</p>')
    await syncNoteExDataToStore({ notes: ['n'] })
    // Two edits and a sync in between leave the row untouched and give a single warning, not one
    // for each attempt.
    await type('<p>a</p><p>mine</p>')
    expect([row('Note', 'n'), warning.mock.calls.length]).toEqual([before, 1])
    expect(quitTaskManagerInstance.size()).toBe(1)
    put('Note', { guid: 'n', contentNote: '<p>theirs</p><p>b</p>', ...end })
    // Nothing is typed after this: reading the opened note is enough to have the waiting edit
    // merged and written.
    await syncNoteExDataToStore({ notes: ['n'] })
    await expect.poll(stored).toMatch(/<p>theirs<\/p><p>mine<\/p>$/)
  })

  test('a picture stays whose deletion is refused, as the note has a newer format', async () => {
    await openStored()
    // The note stays closed to text, so the edit would otherwise remain waiting after the test and
    // hold the quit in later ones.
    onTestFinished(() => unsavedEdits.forget('n'))
    await attach('picture')
    put('Note', { guid: 'n', contentNote: '<new/>', syncProtocolVersion: 101 })
    // Drops the picture in the same save as the text. As the text is refused, the stored note
    // keeps its content, and the picture must stay live with it.
    await updateCurrentNoteInfo('content', { content: 'mine' }, { attachArray: [] })
    expect(row('Resource', 'picture')!.deleted).toBe(1)
  })

  test('an edit of a note whose row is gone has failed, and holds the quit until the user has seen it', async () => {
    await openStored()
    file.exec('DELETE FROM Note')
    warning.mockClear()
    await type('mine')
    expect([warning.mock.calls.length, quitTaskManagerInstance.size()]).toEqual([1, 1])
    // Giving the edit up is what releases the quit, as there is no row that a later attempt could
    // write to.
    unsavedEdits.forget('n')
    expect(quitTaskManagerInstance.size()).toBe(0)
  })

  test('under a lock at most one attempt waits behind the one under way', async () => {
    await openStored()
    const write = vi.spyOn(noteApi, 'storeEdit')
    file.exec('BEGIN EXCLUSIVE')
    const saves = [type('1')]
    // Makes sure that the first write is under way before the others come. They then share one
    // waiting attempt, which takes the newest text: two writes for four saves.
    await expect.poll(() => write.mock.calls.length).toBe(1)
    saves.push(type('2'), type('3'), type('4'))
    file.exec('COMMIT')
    await Promise.all(saves)
    expect([stored(), write.mock.calls.length]).toEqual(['4', 2])
  })

  test('a pin during a sync keeps neither the synced text nor itself from showing', async () => {
    await openStored()
    put('Note', { guid: 'n', contentNote: 'theirs' })
    // Both change the same listed note. Neither may put back the whole note as it was when it
    // started, or the other's change would vanish from the list.
    await Promise.all([syncNoteExDataToStore({ notes: ['n'] }), upateStickyTopNotes(['n'])])
    expect(store.currentNote).toMatchObject({ content: 'theirs', stickTop: 1 })
  })

  test('a tag that met a full disk is written on leaving', async () => {
    await openStored()
    const freeSpace = refuse('INSERT ON Tag')
    warning.mockClear()
    await addTagToLocalData({ guid: 'n' }, 'work')
    // The warning may come after the call has returned.
    await expect.poll(() => warning.mock.lastCall).toEqual(['Couldn’t save the changes'])
    freeSpace()
    await saveNoteTaskBeforeLeave()
    expect(await showList()).toMatchObject([{ tags: [{ name: 'work' }] }])
  })

  test('a tag that is never stored holds up no other', async () => {
    await openStored()
    // The condition refuses this one name only, and the refusal is lifted when the test ends.
    onTestFinished(refuse('INSERT ON Tag', "NEW.name = 'bad'"))
    await addTagToLocalData({ guid: 'n' }, 'bad')
    await addTagToLocalData({ guid: 'n' }, 'good')
    await saveNoteTaskBeforeLeave()
    expect(await showList()).toMatchObject([{ tags: [{ name: 'good' }] }])
  })

  test('a note whose content could not be loaded keeps it when it is pinned, changed or left', async () => {
    await openStored({ title: '' })
    // From here on the page has neither a title nor a text for the note, but the row must keep
    // "old" and stay live.
    fixNoteContentWhenError('n')
    await upateStickyTopNotes(['n'])
    await updateSpecifyNotePropInfo('n', { bgColor: 102 })
    await saveNoteTaskBeforeLeave()
    expect(row('Note', 'n')).toMatchObject({ contentNote: 'old', stickTop: 1, bgColor: 102, deleted: 1 })
  })

  test('a note whose lost content was given up is saved again, also after a sync has made the list anew', async () => {
    await openStored({ ex1: '-1' })
    await store.SET_NOTE_LIST(fixNoteContentAndActive('n'))
    await expect.poll(stored).toBe('')
    // A second note for the sync to bring in, so that the list is made anew. That "n" may be
    // edited again has to outlast this.
    put('Note', { guid: 'other', updateTime: 2 })
    await syncNoteExDataToStore({ notes: ['other'] })
    await type('written anew')
    expect(stored()).toBe('written anew')
  })

  test('a note added while a save waits stays listed', async () => {
    await openStored()
    const saving = attach('a')
    // Added while the attachments are being written. What the save does to the list afterwards
    // must go by the list of that moment.
    const { guid } = createBlankNote()
    await saving
    expect(listed()).toEqual(['n', guid])
  })
})

test('a reminder goes on the open note, makes a note in an empty list, and never in the locked folder', async () => {
  // The encrypted folder, not unlocked: `addAlarmToNote` returns before it creates anything.
  store.SET_NOTEBOOK({ guid: '-2' })
  await addAlarmToNote({ alarmTime: 1000 })
  expect(listed()).toEqual([])
  store.SET_NOTEBOOK({ guid: '-1' })
  await addAlarmToNote({ alarmTime: 1000 })
  const [guid] = listed()
  expect(row('Note', guid!)).toMatchObject({ alarmTime: 1000 })
  expect(vi.mocked(calendarBatchCreate).mock.lastCall).toMatchObject([[{ guid, alarmTime: 1000 }], 'note'])
  // The list is no longer empty, so this changes the note made above instead of creating a second
  // one.
  await addAlarmToNote({ alarmTime: 2000 })
  expect([listed(), row('Note', guid!)!.alarmTime]).toEqual([[guid], 2000])
})

test("the open note's size counts its live attachments, as whole numbers", async () => {
  expect(getCurrentNoteResourceSizeTotal()).toBeUndefined()
  // The sizes count as 10, 5 and 0, which makes 15; the 100 of the removed attachment is left out.
  const sizes = [10, '5.9', null].map((resourceSize, at) => ({ guid: `r${at}`, noteGuid: 'n', resourceSize }))
  put('Resource', ...sizes, { guid: 'removed', noteGuid: 'n', resourceSize: 100, deleted: 0 })
  await openStored()
  expect(getCurrentNoteResourceSizeTotal()).toBe(15)
})
