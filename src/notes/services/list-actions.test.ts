/*
 * Checks what the user can do with notes in the list: sorting, deleting, moving, selecting,
 * replacing one, making one of a shared article, and naming them. `fourNotes` writes rows to the
 * test database and loads them into the list, and the services then work on that state. The
 * results are read back from the store, from the cache in `localData` and from the rows, because a
 * change has to reach them together or, if the database refuses it, leave them as they were.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { useCommonStore } from '@/state/common-store'
import { localData } from '../cache/local-data'
import { guidsOf } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { desktopPage, listed, showList } from '../testing/page'
import { createInfoNote } from './info-note'
import { deleteNoteService, updateNoteService } from './list-actions'
import { displayOrder, iSNoteExisted, mergedSearchNotesAndActive } from './note-list'
import { addComputeNoteName, computeTilteForExport } from './note-titles'
import { chooseNoteBetween, chooseNoteFree, clearMultiplteChoose } from './selection'

vi.mock('../sync/reminders')
// `TransformFile` is a plain `function` because an arrow function can't be called with `new`. It
// reports its finish from within `start`, so no real transfer has to be waited for.
vi.mock('@/data/files', () => ({
  TransformFile: function ({ onFinish }: { onFinish(record: object): void }) {
    return { start: () => onFinish({ fileName: 'TF_1.png', metaId: 'file' }) }
  },
}))
const { put, row, refuse } = await desktopPage()
const store = useNoteStore()

/** Shown as pinned, a, b, c. */
async function fourNotes() {
  // The two times run in opposite directions: `a` has updateTime 3 and createTime 7, `c` has 1 and
  // 9. So the order shows which of them was sorted by. The pinned note has 0 for both and can lead
  // only through `stickTop`.
  const notes = ['c', 'b', 'a'].map((guid, at) => ({ guid, updateTime: at + 1, createTime: 9 - at }))
  put('Note', { guid: 'pinned', stickTop: 1, updateTime: 0, createTime: 0 }, ...notes)
  await showList()
}

test('the list follows the sort setting, and the store keeps copies', async () => {
  await fourNotes()
  expect(guidsOf(displayOrder())).toEqual(['pinned', 'a', 'b', 'c'])
  useCommonStore().appInfo.noteSortType = '1'
  expect(guidsOf(displayOrder())).toEqual(['pinned', 'c', 'b', 'a'])
  const note = { guid: 'x', encryptType: 1, tags: [] }
  await store.SET_NOTE_LIST([note])
  store.SET_ACTIVE_NOTE(note)
  // Changes the original after the store has taken it. The empty `tags` expected below prove that
  // the nested array was copied too.
  note.tags.length = 5
  // For the decoded guid `currentNote` shows `encryptType` 0, although the note was handed over
  // with 1.
  store.SET_DECODE_NOTE_GUID('x')
  expect(store.currentNote).toEqual({ guid: 'x', encryptType: 0, tags: [] })
})

describe('deleting', () => {
  // The list reads pinned, a, b, c. The next note is the one below those deleted, or the one above
  // when nothing is left below: deleting `c` leads to `b`, and deleting all four leads to none.
  test.each([
    [['a'], 'b'],
    [['c'], 'b'],
    [['pinned'], 'a'],
    [['b', 'c'], 'a'],
    [['a', 'b', 'c'], 'pinned'],
    [['pinned', 'a', 'b', 'c'], undefined],
  ])('%j shows %s next', async (guids, next) => {
    await fourNotes()
    await deleteNoteService(guids)
    expect(localData.nextDefaultNote?.guid).toBe(next)
    // A `deleted` of 0 means the recycle bin, so the row is still there.
    expect([listed().length, row('Note', guids[0]!)!.deleted]).toEqual([4 - guids.length, 0])
  })

  test('or moving that fails rejects, and the notes stay', async () => {
    await fourNotes()
    // `refuse` makes updates of the table fail and returns the function that lifts this again,
    // which must run before the next test writes.
    onTestFinished(refuse('UPDATE ON Note'))
    await expect(deleteNoteService(['a'])).rejects.toThrow('disk is full')
    await expect(updateNoteService(['a'], 'other')).rejects.toThrow('disk is full')
    // The cached note keeps its `noteBookGuid` of null, so a refused move leaves no trace in the
    // cache.
    expect([listed().length, localData.findNote('a')!.noteBookGuid]).toEqual([4, null])
  })
})

test('moved notes stay in the list of all notes, and leave that of a notebook', async () => {
  await fourNotes()
  await updateNoteService(['a'], 'one')
  expect(store.noteList.find(({ guid }) => guid === 'a')).toMatchObject({ noteBookGuid: 'one', dirty: 1 })
  // From here a notebook is open, and a note moved out of it has to leave the list. The first move
  // was made with the list of all notes, where it stays.
  store.SET_NOTEBOOK({ guid: 'one' })
  await updateNoteService(['a'], 'two')
  expect([listed().includes('a'), row('Note', 'a')!.noteBookGuid]).toEqual([false, 'two'])
})

test('selecting a range and single notes; the topmost becomes the active one', async () => {
  await fourNotes()
  const selected = () => guidsOf(displayOrder().filter((note) => note.isMultiSelectd))
  // The range is given from bottom to top and includes both ends.
  await chooseNoteBetween('b', 'pinned')
  expect([selected(), store.activeNote.guid]).toEqual([['pinned', 'a', 'b'], 'pinned'])
  // The second argument is the note that is switched. `pinned` and then `b` drop out, which leaves
  // `a` as the topmost and so the active one.
  await chooseNoteFree('b', 'pinned')
  await chooseNoteFree('b', 'b')
  expect([selected(), store.activeNote.guid]).toEqual([['a'], 'a'])
  clearMultiplteChoose()
  expect(selected()).toEqual([])
})

test('one note is replaced in the list, and the open one stays among search results', async () => {
  await fourNotes()
  // A guid that isn't in the list is ignored, not added.
  for (const guid of ['b', 'unlisted']) await store.UPDATE_SINGLE_NOTE({ guid, title: 'new' })
  expect(guidsOf(store.noteList.filter(({ title }) => title === 'new'))).toEqual(['b'])
  expect([{ guid: 'b' }, { guid: 'unlisted' }, undefined].map(iSNoteExisted)).toEqual([true, false, false])
  const hits = [{ guid: 'a', title: 'hit' }]
  // An active note that is already among the hits isn't doubled, and the hit's own fields are
  // kept. Otherwise it goes to the end.
  expect(mergedSearchNotesAndActive(hits, { guid: 'a' })).toEqual(hits)
  expect(guidsOf(mergedSearchNotesAndActive(hits, { guid: 'b' }))).toEqual(['a', 'b'])
})

test('a shared article becomes a live note whose text is only text', async () => {
  const picture = { contentType: 'Content_Image', imageUrl: 'https://pictures.example/1' }
  // An empty text still gives a paragraph. The second text would break the markup if it weren't
  // escaped, and the picture used twice below must give two resources.
  const texts = ['', '1 < 2 & </p>'].map((contentText) => ({ contentType: 'Content_Text', contentText }))
  // Months count from 0, so this is 5 March in local time.
  const postTime = new Date(2024, 2, 5).getTime()
  const guid = await createInfoNote({
    articleTitle: '标题',
    from: 'A&B',
    postTime,
    content: [...texts, picture, picture],
  })
  // The digest holds the text as it was written, while the content checked below holds it escaped.
  expect(await showList()).toMatchObject([
    { guid, type: 2, contentDigest: '1 < 2 & </p>', tags: [{ name: '100' }], resources: [{ sort: 0 }, { sort: 1 }] },
  ])
  const content = String(row('Note', guid)!.contentNote)
  expect(content).toContain(
    'A&amp;B  2024年03月05日</span></p><p></p><p>1 &lt; 2 &amp; &lt;/p&gt;</p><qnote-image guid="',
  )
  // Turns the URL-safe alphabet back into the one `atob` reads. The link was encoded twice, hence
  // the two calls below.
  const decoded = (text: string) => atob(text.replaceAll('-', '+').replaceAll('_', '/'))
  const link = decoded(decoded(/link="([\w-]+)"/.exec(content)![1]!))
  // `atob` gives one character per byte, so the Chinese title is readable only after the bytes are
  // decoded as UTF-8.
  const bytes = Uint8Array.from(link, (character) => character.charCodeAt(0))
  // Compared as a string, so the order of the keys counts as well.
  expect(new TextDecoder().decode(bytes)).toBe(JSON.stringify({ from: 'A&B', postTime, title: '标题', token: '' }))
})

// An export name has `/` and `?` replaced and is cut after 15 characters: 16 become 15 and three
// dots. The list shows only the first character of an encrypted note's digest.
test.each([
  [{ title: 'a/b?c' }, 'a/b?c', 'a_b_c'],
  [{ title: '字'.repeat(16) }, '字'.repeat(16), `${'字'.repeat(15)}...`],
  [{ contentDigest: 'first\nsecond' }, 'first', 'first'],
  [{ contentDigest: 'first', encryptType: 1 }, '加密笔记：f', 'first'],
  [{ alarmTime: 5 }, '提醒笔记', '提醒笔记'],
  [{ guid: 'with-files' }, '视频笔记', '视频笔记'],
  [{ alarmTime: -1, encryptType: 1 }, '加密笔记', '新建笔记'],
])('%j is listed as %s and exported as %s', async (fields, title, fileName) => {
  // By `sort` the unknown `xyz` comes first, then `mp4`, then `png`. The title follows the video,
  // so an unknown type is passed over.
  put('Resource', ...['xyz', 'mp4', 'png'].map((mime, sort) => ({ guid: mime, noteGuid: 'with-files', mime, sort })))
  expect(await computeTilteForExport({ guid: 'n', ...fields })).toBe(fileName)
  expect(await addComputeNoteName([{ guid: 'n', ...fields }])).toMatchObject([{ title }])
})
