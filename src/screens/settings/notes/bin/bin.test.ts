/*
 * Runs the recycle bin's list and actions on notes in a desktop page's database, with reminders
 * and messages mocked. `openBin` stores numbered notes and fetches the first page, on which the
 * paging and selection tests build.
 */
import { expect, test, vi } from 'vitest'
import { SyncType } from '@/notes/common/records'
import { guidsOf } from '@/notes/list-helpers'
import { calendarBatchCreate } from '@/notes/sync/reminders'
import { desktopPage } from '@/notes/testing/page'
import { $message } from '@/ui-kit/feedback/message'
import { doRecoveryService, fetchDelete } from './bin-actions'
import { binList } from './bin-list'

vi.mock('@/notes/sync/reminders')
vi.mock('@/ui-kit/feedback/message')
const { put, refuse } = await desktopPage()

/**
 * `to` is left out: `numbers(0, 5)` gives '0' to '4'.
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => String(from + at))

/** The lower the number, the later the note was deleted. */
function binNotes(guids: string[]) {
  const now = Date.now() - 10_000
  put('Note', ...guids.map((guid) => ({ guid, deleted: 0, updateTime: now - Number(guid) * 60_000, alarmTime: 1 })))
}

async function openBin(count: number) {
  binNotes(numbers(0, count))
  const list = binList(SyncType.Note, async ({ notes }) => notes ?? [])
  await list.fetchRecentList()
  return list
}

test('paging loses no row and shows none twice, though rows leave the bin and come into it meanwhile', async () => {
  const list = await openBin(70)
  await fetchDelete(SyncType.Note, numbers(0, 5))
  list.takeOut(numbers(0, 5))
  // With 15 rows left, floor(15 / 20) + 1 asks for page 1 again. It now holds 5 to 24, of which 20
  // to 24 are new.
  await list.fetchRecentList()
  // These 25 notes sort above the rest and push it down, so a full page can bring only known rows.
  // `knownPages` then moves the list on.
  binNotes(numbers(-25, 0))
  for (let pages = 0; pages < 20; pages++) await list.fetchRecentList()
  expect(list.isAtEnd.value).toBe(true)
  // Newcomers above the fetched pages may not be listed, so only the first 70 notes are compared.
  expect(guidsOf(list.rows.value).filter((guid) => Number(guid) >= 0)).toEqual(numbers(5, 70))
})

test.each([
  ['6', { shiftKey: true }, '23456'],
  ['3', { shiftKey: true }, '23'],
  ['0', { shiftKey: true }, '01234'],
  ['3', { ctrlKey: true }, '24'],
  ['3', {}, '3'],
])('with 2 to 4 selected, a click on %s with %o selects %s', async (guid, keys, selected) => {
  const list = await openBin(8)
  list.selected.value = new Set('234')
  list.noteItemClickHandler(guid, new MouseEvent('click', keys))
  expect(guidsOf(list.selectedRows()).join('')).toBe(selected)
})

test('a recovery that fails says so; one that works brings the reminder back', async () => {
  binNotes(['1'])
  const allow = refuse('UPDATE ON Note')
  expect(await (await doRecoveryService(SyncType.Note, ['1'])).outcome).toBe(false)
  expect($message.warning).toHaveBeenCalledWith('操作失败')
  allow()
  expect(await (await doRecoveryService(SyncType.Note, ['1'])).outcome).toBe(true)
  // One call over both attempts: the failed recovery must not restore a reminder.
  expect(calendarBatchCreate).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ deleted: 1 })], 'note')
})
