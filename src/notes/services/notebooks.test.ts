/*
 * Runs the notebook, ordering and tag services against a desktop test page. Tests seed rows with
 * `put`, load them into the store and cache, call a service, and then check the store, the cache
 * or the stored row. Loading must come between seeding and acting, because the services find
 * descendants, siblings and parents in what is loaded.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { eventBus } from '@/base/event-bus'
import { $message } from '@/ui-kit/feedback/message'
import { noteBookApi } from '../api/notebook-api'
import { localData } from '../cache/local-data'
import { getFullPath } from '../cache/notebook-path'
import { guidsOf } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { desktopPage, showList } from '../testing/page'
import { breadthTraverseNoteBook, generateSort } from './notebook-order'
import {
  createNoteBookService,
  expungeNoCascadeService,
  expungeNoteBookService,
  fetchNoteBookList,
  findArgNoteBookName,
  getCheckExistByNameAndParentGuid,
  getNoteBookStatusService,
} from './notebooks'
import { addTagToLocalData, deleteTag, updateTagName } from './tags'

const { put, row, refuse } = await desktopPage()
const store = useNoteStore()
/**
 * Looks the notebook up at the moment of the call, so it must be loaded by then; an unknown guid
 * gives undefined despite the type.
 */
const notebook = (guid: string) => store.noteBookList.find((each) => each.guid === guid)!

/** a > b > c, with a note in each. */
async function threeLevels() {
  put('NoteBook', ...['a', 'b', 'c'].map((guid, at) => ({ guid, name: guid, parentGuid: ['-1', 'a', 'b'][at] })))
  put('Note', ...['a', 'b', 'c'].map((book) => ({ guid: `in-${book}`, noteBookGuid: book })))
  await fetchNoteBookList()
}

test('the tree sums its counts, takes in orphans, and orders siblings by sort, then by age', async () => {
  put('NoteBook', { guid: 'old', sort: 5, createTime: 1 }, { guid: 'orphan', parentGuid: 'x', sort: 5, createTime: 9 })
  await threeLevels()
  // The greater sort comes first. At the equal sort 5 the later createTime wins, 9 before 1. The
  // parent `x` doesn't exist, so `orphan` counts as a root.
  expect(guidsOf(store.noteBookTree)).toEqual(['orphan', 'old', 'a'])
  expect(store.noteBookTree[2]).toMatchObject({ count: 3, children: [{ count: 2, children: [{ count: 1 }] }] })
  expect(getFullPath('c')).toEqual(['a', 'b', 'c'])
  // Closes the loop a > b > c > a, in which a walk up the parents would never reach a root.
  localData.noteBooks.find(({ guid }) => guid === 'a')!.parentGuid = 'c'
  expect(() => getFullPath('c')).toThrow('节点存在环')
})

test('the tree is walked level by level until the visitor says no', async () => {
  put('NoteBook', { guid: 'last', createTime: -1 })
  await threeLevels()
  const seen: string[] = []
  // `push` returns the new length, which is truthy, so the visitor yields false only at `b`, and
  // `c` is never reached.
  breadthTraverseNoteBook(({ guid }) => seen.push(guid) && guid !== 'b')
  expect(seen).toEqual(['a', 'last', 'b'])
})

describe('deleting a notebook', () => {
  test('is preceded by a count over all its descendants', async () => {
    await threeLevels()
    put('Note', { guid: 'secret', noteBookGuid: 'c', encryptType: 1 })
    // Notes of `b` and `c` plus the encrypted one make 3.
    expect(await getNoteBookStatusService('b')).toEqual({ noteCount: 3, encryptNoteCount: 1, newFormatCount: 0 })
  })

  test('from the cache takes its notes with their tags, and no others', async () => {
    put('Tag', { guid: 'of-a', noteGuid: 'in-a' }, { guid: 'of-b', noteGuid: 'in-b' })
    await threeLevels()
    await showList()
    localData.deleteNoteBookFromLocalData('b')
    // Only the notebook itself is taken here, so the note in its child `c` stays.
    expect([guidsOf(localData.notes).sort(), guidsOf(localData.tags)]).toEqual([['in-a', 'in-c'], ['of-a']])
  })

  test('with its notes bins those of all its descendants, and leaves the view that is gone', async () => {
    await threeLevels()
    // The open notebook is a descendant of the deleted one, which must also send the view back to
    // all notes, guid -1.
    store.SET_NOTEBOOK(notebook('c'))
    const changed = vi.fn()
    eventBus.once('notes-dir-change', changed)
    await expungeNoteBookService(notebook('b'))
    // In these rows 1 means live and 0 means binned.
    expect(['in-a', 'in-b', 'in-c'].map((guid) => row('Note', guid)!.deleted)).toEqual([1, 0, 0])
    expect([guidsOf(store.noteBookList), store.notebook.guid, changed.mock.calls.length]).toEqual([['a'], '-1', 1])
  })

  test('without them moves them to its parent', async () => {
    await threeLevels()
    await expungeNoCascadeService(notebook('b'))
    // The target is the parent of the deleted `b`, not of the note's own notebook `c`, which goes
    // as well.
    expect(row('Note', 'in-c')).toMatchObject({ noteBookGuid: 'a', deleted: 1 })
  })

  test('that fails rejects, and the notebook stays', async () => {
    await threeLevels()
    // The refusal starts at once; what `refuse` returns runs when the test ends, even a failed
    // one.
    onTestFinished(refuse('UPDATE ON Note'))
    await expect(expungeNoteBookService(notebook('a'))).rejects.toThrow('update notes failed')
    expect([store.noteBookList.length, localData.noteBooks.length, row('NoteBook', 'a')!.deleted]).toEqual([3, 3, 1])
  })
})

// Equal, zero or nearly equal sorts leave no room, so the siblings are renumbered first: [2, 2]
// becomes 2 and 1, whose mean is 1.5, and [0] becomes 1, half of which is 0.5.
test.each([
  [[3, 2], 'between', 2.5],
  [[1], 'below', 0.5],
  [[5], 'above', 6],
  [[2, 2], 'between', 1.5],
  [[0], 'below', 0.5],
  [[1 + Number.EPSILON, 1], 'between', 1.5],
  [[], 'above', 1],
])('among the sorts %j, the place %s gets %d', async (sorts, place, expected) => {
  // Falling createTime keeps notebooks of equal sort in the order of the table.
  put('NoteBook', ...sorts.map((sort, at) => ({ guid: `b${at}`, sort, createTime: -at })))
  await fetchNoteBookList()
  const [first, second] = store.noteBookTree
  expect(await (place === 'above' ? generateSort() : generateSort(first, second))).toBe(expected)
})

test('a new notebook gets the first free default name, and any name is only a name', async () => {
  expect(findArgNoteBookName()).toBe(0)
  const odd = `'); DROP TABLE Note; -- "😀"`
  for (const name of ['新建文件夹', '新建文件夹1', '新建文件夹3', odd]) await createNoteBookService({ name })
  // The bare name, 1 and 3 are taken, so 2 is the first gap.
  expect(findArgNoteBookName()).toBe(2)
  expect(await getCheckExistByNameAndParentGuid(odd)).toMatchObject({ name: odd, dirty: 1 })
  const exists = (name: string) => noteBookApi.getCheckExistByName({ name })
  expect([await exists(odd), await exists('unused')]).toEqual([true, false])
})

test('a note takes two tags, which can be renamed and removed', async () => {
  const warning = vi.spyOn($message, 'warning').mockReturnValue(undefined)
  put('Note', { guid: 'n' })
  await showList()
  for (const name of ['one', 'two', 'three']) await addTagToLocalData({ guid: 'n' }, name)
  expect(warning.mock.calls).toEqual([['单条笔记最多可添加2个标签']])
  const [one, two] = guidsOf(store.noteList[0]!.tags)
  await updateTagName('n', two!, 'second')
  deleteTag('n', one!)
  // `deleteTag` isn't awaited, so the listed note must have lost the tag by the time the call
  // returns.
  expect(store.noteList[0]!.tags).toMatchObject([{ name: 'second' }])
  expect((await showList())[0]!.tags).toMatchObject([{ name: 'second' }])
})
