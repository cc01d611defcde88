/*
 * Runs the desktop side of note sync from end to end. Rows are put into the page's database, then
 * a change set or a service message names their guids, and the tests look at what reaches the
 * list, the store, the reminders, the thumbnails and the connected phones. The calendar functions
 * are mocks whose calls are read afterwards. What the code starts without waiting for, such as
 * reminders and thumbnails, is polled for. The window in which messages are merged is tested with
 * fake timers.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { shownRoute } from '@/base/shown-route'
import { PubSub } from '@/base/topics'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { useCommonStore } from '@/state/common-store'
import { noteGlobalData, type NoteEditor } from '../editor-link'
import { useNoteStore } from '../store/note-store'
import { desktopPage, listed, openNote, showList } from '../testing/page'
import { syncNoteExDataToStore } from './apply-changes'
import { vireZuzaDebouceInstance } from './change-merger'
import { noteNearFieldRelayInstance as relay } from './relay'
import { calendarBatchBindInit } from './reminders'
import { listenNoteStartSync, listenVireZuzaProgress } from './sync-flags'

/**
 * Calls to `vi.mock` are moved above the imports, so the object that its factory returns has to be
 * hoisted as well.
 */
const calendar = vi.hoisted(() => ({
  queryCalendarByAccountName: vi.fn(),
  createNoteEvent: vi.fn(),
  deleteNoteEvent: vi.fn(),
}))
vi.mock('@/calendar/note-events', () => calendar)
const { put, otherCalls } = await desktopPage()
const store = useNoteStore()

const fromService = (cmd: string, exdata = '') =>
  PubSub.publish('QUOR_SYNC_NOTE_MESSAGE', { cmd, exdata } as SyncServiceMessage)

// This clears the recorded calls but not the answers that a mock was given. The calendar id 3 set
// in the first test is therefore still answered in the later ones.
beforeEach(() => vi.clearAllMocks())

test('the reminders are rebuilt only once the calendar is there', async () => {
  put('Note', { guid: 'due', alarmTime: 5 }, { guid: 'none', alarmTime: 0 })
  put(
    'ToDo',
    { guid: 'todo', type: 0, reminderTime: 7, contentToDo: 'Call' },
    { guid: 'done', type: 1, reminderTime: 7 },
  )
  // The first answer has no `calendarId`, so the first rebuild must leave all events alone. Each
  // later answer has the id 3.
  calendar.queryCalendarByAccountName.mockResolvedValueOnce({ data: {} }).mockResolvedValue({ data: { calendarId: 3 } })
  await calendarBatchBindInit()
  expect(calendar.deleteNoteEvent).not.toHaveBeenCalled()
  await calendarBatchBindInit()
  // One call without arguments is expected here, which is not the same as a call with an empty
  // list.
  expect(calendar.deleteNoteEvent.mock.calls).toEqual([[]])
  // An array in `toMatchObject` must also match in length, so this proves that 'none' (alarm time
  // 0) and 'done' (type 1) get no event. 'due' has no title and gets the general one.
  expect(calendar.createNoteEvent.mock.lastCall![0]).toMatchObject([
    { noteGuid: 'due', noteType: 'note', title: '笔记', calendarId: 3, dtStart: 5, dtEnd: 5 },
    { noteGuid: 'todo', noteType: 'todo', title: 'Call', dtStart: 7 },
  ])
})

describe('a change set', () => {
  beforeEach(async () => {
    put('Note', ...['open', 'other', 'defaultnote-a'].map((guid) => ({ guid, title: guid, updateTime: 1000 })))
    await showList()
    await openNote('open')
  })

  test('replaces loaded notes, and adds those that belong to the loaded part of the list', async () => {
    useCommonStore().appInfo.noteEncryFolderOn = true
    put('Tag', { guid: 't', noteGuid: 'open', name: 'new' })
    const notes = [
      { guid: 'recent', updateTime: 1000 },
      { guid: 'older', updateTime: 999 },
      { guid: 'other', encryptType: 1 },
      { guid: 'defaultnote-b', updateTime: 1 },
      { guid: 'open', contentNote: 'from the phone', alarmTime: 5 },
    ]
    put('Note', ...notes)
    await syncNoteExDataToStore({ notes: notes.map(({ guid }) => guid) })
    // 'recent' (1000) is as new as the loaded notes and comes in, while 'older' (999) stays out.
    // 'other' is now encrypted and is hidden. 'defaultnote-b' takes the place of 'defaultnote-a'
    // in spite of its update time of 1.
    expect(listed().sort()).toEqual(['defaultnote-b', 'open', 'recent'])
    expect(store.currentNote).toMatchObject({ content: 'from the phone', needUpdate: true, tags: [{ name: 'new' }] })
    expect(noteGlobalData.noteNeedFresh).toBeDefined()
    // The reminders are renewed without the sync waiting for them, hence the poll. Only 'open' has
    // an alarm time among the changed notes.
    await expect.poll(() => calendar.createNoteEvent.mock.lastCall).toMatchObject([[{ noteGuid: 'open' }]])
  })

  test("the account's default note leaves the local one in place while that is open", async () => {
    // `isReplaceable` refuses the default note that the editor holds, so the account's note finds
    // no place to take over and is added to the list.
    globalThis.$editor = { qnoteGuid: 'defaultnote-a' } as NoteEditor
    put('Note', { guid: 'defaultnote-b', updateTime: 1000 })
    await syncNoteExDataToStore({ notes: ['defaultnote-b'] })
    expect(listed()).toEqual(expect.arrayContaining(['defaultnote-a', 'defaultnote-b']))
  })

  test('closes the open note when it takes it away', async () => {
    await syncNoteExDataToStore({ remove: { notes: ['open'] }, delete: { notes: ['other'] } })
    expect([listed(), store.activeNote]).toEqual([['defaultnote-a'], {}])
    // Guids under `delete` come before those under `remove`, so 'other' precedes 'open'.
    await expect.poll(() => calendar.deleteNoteEvent.mock.lastCall).toEqual([['other', 'open']])
  })

  test('reloads the thumbnail of a picture that was replaced', async () => {
    put('File', { guid: 'f', path: '/a.png', thumbPath: '/small.png' })
    put('Resource', { guid: 'r', noteGuid: 'other', mime: 'png', resourceKey: 'one', fileID: 'f' })
    // The list is loaded while the key is still 'one'. A picture counts as replaced only if the
    // cache holds another key for it.
    await showList()
    document.body.innerHTML = '<div><div class="thumb" data-id="r_guid_r"></div></div>'
    put('Resource', { guid: 'r', resourceKey: 'two' })
    await syncNoteExDataToStore({ resources: ['r'] })
    await expect.poll(() => document.querySelector('.thumb[t]')?.getAttribute('style')).toContain('small.png')
  })
})

test('messages are merged for two seconds from the first, and the syncing flag lasts as long', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // The real method doesn't run, so neither `exdata` nor `isRunning` is reset when the window
  // closes. That lets the merged guids be read below, and is why the flag is put back by hand.
  const closed = vi.spyOn(vireZuzaDebouceInstance, 'syncNoteToStore').mockResolvedValueOnce()
  listenNoteStartSync()
  listenVireZuzaProgress()
  for (const cmd of ['START_SYNC_NORMAL', 'END_SYNC_NORMAL']) fromService(cmd)
  for (const exdata of ['{"progress":"5/12"}', '{"progress":"6"}', '?'])
    fromService('SYNC_NOTE_FROM_RECYCLEBIN', exdata)
  vireZuzaDebouceInstance.run({ exdata: '{"notes":["A"]}' })
  vi.advanceTimersByTime(1999)
  // These come 1 ms before the window closes and must still join it without extending it. 'A' is
  // kept once, and the text that is no JSON and the 7 that is no list add nothing.
  for (const exdata of ['{"notes":["B","A"],"delete":{"notes":["C"]}}', 'rubbish', '{"tags":7}']) {
    vireZuzaDebouceInstance.run({ exdata })
  }
  expect([closed.mock.calls.length, store.pcSyncingStatus, store.pcNoteRecycleSyncedProgress]).toEqual([
    0,
    true,
    '5/12',
  ])
  vi.advanceTimersByTime(1)
  expect([closed.mock.calls.length, store.pcSyncingStatus]).toEqual([1, false])
  expect(vireZuzaDebouceInstance.exdata).toMatchObject({ notes: ['A', 'B'], tags: [], delete: { notes: ['C'] } })
  vireZuzaDebouceInstance.isRunning = false
})

describe('the relay', () => {
  test('asks for the note, waits for it, and then shows it', async () => {
    useCommonStore().appInfo.noteEncryFolderOn = true
    shownRoute.name = 'note_notes'
    const located = vi.fn()
    onTestFinished(eventBus.on('locate-note', located))
    const record = { guid: 'n', title: 'Plan', notebookGuid: 'b', notebookName: 'Work', encryptType: 1 }
    relay.prepareJump(record)
    relay.jumpToNote(record)
    expect(otherCalls.at(-1)!.data).toMatchObject({
      moduleId: 2,
      cmd: 'NOTE_SYNC_SINGLE',
      exdata: JSON.stringify(record),
    })
    put('Note', { guid: 'unasked' })
    fromService('NOTE_RELAY_SYNC', 'unasked')
    expect(located).not.toHaveBeenCalled()
    fromService('NOTE_RELAY_SYNC', '{"guid":"n","status":0}')
    // The encrypted note is looked for in notebook '-2' instead of its own 'b', and `encryptType`
    // arrives as a string.
    expect(located.mock.calls).toEqual([[{ ...record, notebookGuid: '-2', encryptType: '1', action: 'locate-note' }]])
    await expect.poll(listed).toEqual(['unasked'])
  })

  test('tells each connected device of all notes of a second at once', async () => {
    const phones = [1, 2].map(() => ({ sendMessage: vi.fn(), device: { deviceType: 'phone' } }))
    vi.spyOn(MobileDeviceManager, 'getAllDevices').mockReturnValue(phones as never)
    relay.noteStatusChangeHandler(['a'])
    relay.noteStatusChangeHandler(['b'])
    const frame = /^NOTE_SYNC_COMPLETE:{"guids":\["a","b"],"requestCode":"NOTE_SYNC_COMPLETE","messageId":"\w{32}"}$/
    // One call with one argument for each phone: the two handler calls must end up in a single
    // frame.
    const told = [[expect.stringMatching(frame)]]
    await expect.poll(() => phones.map(({ sendMessage }) => sendMessage.mock.calls)).toEqual([told, told])
  })
})
