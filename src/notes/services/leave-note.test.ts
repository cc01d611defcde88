/*
 * Checks what happens when the user leaves a note: whether it counts as empty, what becomes of an
 * emptied one, and how long leaving is held up. The table asks `isNotEmptyNote` directly, while
 * the other tests run `saveNoteTaskBeforeLeave` against a fake editor in `globalThis.$editor`.
 * `put` and `row` write and read database rows behind the cache's back, so that cache and database
 * can be made to disagree. The waiting tests run on fake timers and play the part of the uploads
 * and of the host themselves.
 */
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { eventBus } from '@/base/event-bus'
import type { Note } from '../common/records'
import { noteGlobalData, type NoteEditor, type NoteEditorFields } from '../editor-link'
import { NOTE_EVENT_BUS_ENUM } from '../events'
import { syncNoteExDataToStore } from '../sync/apply-changes'
import { desktopPage, listed, openNote, showList } from '../testing/page'
import { updateCurrentNoteInfo } from './edit-note'
import { isNotEmptyNote } from './empty-notes'
import { saveNoteTaskBeforeLeave } from './leave-note'

vi.mock('../sync/reminders')
const { put, row } = await desktopPage()

/**
 * Only `getBody` is needed to judge uploads, so the body is never attached to the document. It is
 * returned so that a test can change the upload marks later.
 */
function showEditor(fields: NoteEditorFields = {}, html = '') {
  const body = Object.assign(document.createElement('div'), { innerHTML: html })
  globalThis.$editor = { ...fields, dispatch() {}, getBody: () => body } as unknown as NoteEditor
  return body
}

// The blank pattern must match the whole content, so text between two blank paragraphs counts. An
// `alarmTime` of -1 is no reminder, but 0 is one. The last five rows hold notes that can't be
// judged, which therefore count as not empty.
test.each<[Partial<Note>, boolean]>([
  [{ content: '<p class="a"><br /></p>' }, false],
  [{ content: '<p><span style="font-size: 16px;">&nbsp;</span></p>', alarmTime: -1 }, false],
  [{ content: '<p><br/></p>' }, true],
  [{ content: '<p> </p><p>text</p><p> </p>' }, true],
  [{ alarmTime: 0 }, true],
  [{ contentLoaded: false }, true],
  [{ ex1: '-1' }, true],
  [{ encryptType: 1 }, true],
  [{ syncProtocolVersion: 101 }, true],
  [{ type: 100 }, true],
])('%j is not empty: %s', (fields, expected) => {
  // The default stands before the fields so that a row can override it. Without it every row would
  // yield true, as content that isn't loaded can't be judged.
  expect(isNotEmptyNote({ contentLoaded: true, ...fields })).toBe(expected)
})

test('an emptied note goes to the bin as it was opened; one that is empty here and in the database is erased', async () => {
  put('Note', { guid: 'emptied', title: 'Plan', contentNote: 'text' }, { guid: 'blank' }, { guid: 'unopened' })
  put('Note', { guid: 'synced' }, { guid: 'relayed' })
  await showList()
  // `synced` and `relayed` get loaded while still blank, by two different ways. The rows written
  // next make them blank in the cache only, which is the case `stillEmpty` has to spare.
  await openNote('synced')
  await syncNoteExDataToStore({ notes: ['relayed'] })
  const contentNote = 'written on the phone meanwhile'
  put('Note', { guid: 'synced', contentNote }, { guid: 'relayed', contentNote }, { guid: 'emptied', bgColor: 103 })
  await openNote('blank')
  await openNote('emptied')
  // The backup decides between bin and erasure: that of `emptied` has text, that of `blank` has
  // none. Its `bgColor` of 101 differs from the stored 103 to show that restoring writes back only
  // the emptied fields and the marks.
  const noteDataBackup = {
    emptied: { note: { guid: 'emptied', title: 'Plan', content: 'text', contentLoaded: true, bgColor: 101 } },
    synced: { note: { guid: 'synced', contentLoaded: true } },
    blank: { note: { guid: 'blank', contentLoaded: true } },
  }
  showEditor({ noteDataBackup })
  // Not awaited, because leaving has to write pending edits itself before it looks the notes up in
  // the database.
  void updateCurrentNoteInfo('content', { title: '', content: '' })
  await saveNoteTaskBeforeLeave()
  expect(listed().toSorted()).toEqual(['relayed', 'synced', 'unopened'])
  // Polled, since `removeUnTerminatedNotesService` doesn't wait for the deletion. Here -1 stands
  // for erased, 0 for binned and 1 for live.
  await expect.poll(() => row('Note', 'blank')!.deleted).toBe(-1)
  expect([row('Note', 'synced')!.deleted, row('Note', 'relayed')!.deleted]).toEqual([1, 1])
  expect(row('Note', 'emptied')).toMatchObject({ deleted: 0, title: 'Plan', contentNote: 'text', bgColor: 103 })
})

describe('leaving waits', () => {
  afterEach(() => vi.useRealTimers())

  // The fake timers must be in place before leaving starts, or its timeouts would be real ones.
  // The returned function moves the clock on by `ms`, adding to earlier calls, and tells whether
  // leaving has ended by then.
  function leave(options = {}) {
    vi.useFakeTimers()
    const left = vi.fn()
    void saveNoteTaskBeforeLeave(options).then(left)
    return async (ms: number) => (await vi.advanceTimersByTimeAsync(ms), left.mock.calls.length > 0)
  }

  test('for the last upload, and half a second more', async () => {
    const body = showEditor({}, '<i data-file-done="1"></i><b data-file-done="0"></b>')
    const hasLeftAfter = leave()
    // The handler is already set, as leaving runs without a pause up to `waitForUploads`. One file
    // is still open, so this call only restarts the silence limit.
    FileManager.onUploadProgress!()
    expect(await hasLeftAfter(5000)).toBe(false)
    body.querySelector('b')!.dataset.fileDone = '1'
    // Changing the mark alone goes unnoticed; the next progress call finds all files done and
    // starts the 500 ms.
    FileManager.onUploadProgress!()
    expect([await hasLeftAfter(499), await hasLeftAfter(1)]).toEqual([false, true])
  })

  test('as long as the bytes of an upload move, and twenty seconds more', async () => {
    showEditor({}, '<b data-file-done="0"></b>')
    const hasLeftAfter = leave()
    expect(await hasLeftAfter(19_999)).toBe(false)
    FileManager.onUploadProgress!()
    // The progress call restarted the 20,000 ms. Of the last two, one reaches the limit and the
    // other leaves room for the zero-delay timeout set in `finish`.
    expect([await hasLeftAfter(19_999), await hasLeftAfter(2)]).toEqual([false, true])
  })

  test('for the host to end its call to the phone', async () => {
    Object.assign(noteGlobalData, { isCallingApp: true, curCallingType: 'lt' })
    // `noteGlobalData` is shared by the tests, and a call left open would hold up any later
    // leaving.
    onTestFinished(() => void (noteGlobalData.isCallingApp = false))
    const asked = vi.fn()
    eventBus.once(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_REQ, asked)
    const hasLeftAfter = leave({ notConfirm: true })
    // A minute is three times the silence limit for uploads, which doesn't apply to the host.
    // `notConfirm` reaches it as `close`.
    expect([await hasLeftAfter(60_000), asked.mock.calls]).toEqual([false, [['close']]])
    eventBus.emit(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_RES)
    expect(await hasLeftAfter(0)).toBe(true)
  })
})
