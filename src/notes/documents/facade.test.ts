// The desktop build, with the real database and real files behind it.
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { eventBus, type BusEvents } from '@/base/event-bus'
import type { NoteFile } from '@/data/files'
import { $message } from '@/ui-kit/feedback/message'
import { useNoteStore } from '../store/note-store'
import { desktopPage } from '../testing/page'
import { documentFacade } from './facade'
import { docHistory } from './history'

/**
 * The few calls of `node:fs` that the tests use, as a type argument for `importActual`.
 */
interface Disk {
  mkdtempSync(prefix: string): string
  writeFileSync(path: string, text: string): void
  existsSync(path: string): boolean
  rmSync(path: string): void
}
/**
 * `vi.hoisted` runs before the imports are loaded, so `disk` is ready whenever the mocked `exists`
 * below is called.
 */
const disk = await vi.hoisted(() => vi.importActual<Disk>('node:fs'))
const { tmpdir } = await vi.importActual<{ tmpdir(): string }>('node:os')

// Without a factory, vitest replaces the exports by spies that do nothing; `lastToast` reads the
// texts from their recorded calls.
vi.mock('@/ui-kit/feedback/message')
vi.mock('@/platform/files', () => ({ exists: async (path: string) => disk.existsSync(path) }))
vi.mock('@/data/files', () => ({
  // A plain function, because an arrow function can't be called with `new`. The object it returns
  // then stands for the instance: a queue in which each file has already succeeded, so `start` has
  // nothing to do.
  FileUpload: function ({ files }: { files: NoteFile[] }) {
    const uploadQueue = files.map((file) => ({ file, fileName: file.extName, fileSize: 1, status: 'success' }))
    return { uploadQueue, start() {} }
  },
}))

const { put, row, refuse, file, otherCalls } = await desktopPage()
const { storage, display, event, submsg, asyncStateAndPull } = documentFacade
const store = useNoteStore()

const names = () => store.docList.map(({ displayName }) => displayName)
/**
 * Listens from the moment of the call, so an event that was emitted before is missed. Where the
 * emitting comes first, as in `renameA`, the answer has to come in a later turn.
 */
const next = (name: keyof BusEvents) => new Promise((resolve) => eventBus.once(name, resolve as never))
const press = (key: string) => dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true }))
const lastToast = () => vi.mocked($message).mock.lastCall?.[0].message

/**
 * Puts a real file on the disk and two linked rows in the database: the document finds its path
 * through `fileID`. A greater `updateTime` places it higher in the list, so "a" with 2 stands
 * above "b" with 1.
 */
function addDocument(guid: string, updateTime: number) {
  const path = `${disk.mkdtempSync(`${tmpdir()}/document-`)}/${guid}.txt`
  disk.writeFileSync(path, guid)
  put('File', { guid, path })
  put('Document', { guid, name: `${guid}.txt`, mime: 'txt', documentSize: 1, fileID: guid, updateTime })
}

function renameA(displayName: string) {
  const oldInfo = store.docList.find(({ guid }) => guid === 'a')!
  eventBus.emit(event.rename_confirm, { oldInfo, newInfo: { ...oldInfo, displayName } })
  return next(event.rename_end)
}

// The rows have to be in the database before `storage.init` runs. `clear` comes first because the
// document cache is shared by the whole module and still holds what the preceding test left.
beforeEach(async () => {
  addDocument('a', 2)
  addDocument('b', 1)
  vi.mocked($message).mockClear()
  storage.clear()
  await storage.init()
  documentFacade.register()
})
afterEach(documentFacade.unRegister)

test('a rename and a delete are undone and redone, one at a time', async () => {
  await renameA('c')
  await documentFacade.deleteFile({ isPhy: false, list: ['b'] })
  expect(names()).toEqual(['c'])
  press('z')
  // Pressed while the first undo is still running, and without effect: the rename is undone only
  // by the third press, after `recover_end`.
  press('z')
  await next(event.recover_end)
  expect(names()).toEqual(['b', 'c'])
  press('z')
  expect(await next(event.rename_end)).toEqual({ data: 'undo', success: true })
  // The `&&` checks two things at once: if no file lay at the stored path, the value would be
  // false instead of the name.
  expect(disk.existsSync(row('File', 'a')?.path as string) && row('Document', 'a')?.name).toBe('a.txt')
  press('y')
  await next(event.rename_end)
  expect(names()).toEqual(['c', 'b'])
  // Both undos filled the redo stack with the delete and the rename. One redo moved the rename
  // back, which leaves one entry on each side.
  expect([docHistory.undo.length(), docHistory.redo.length()]).toEqual([1, 1])
})

test.each([
  [' ', '名称不能为空'],
  ['b', '名称已存在'],
  ['../c', '名称不能包含“/”或“\\”'],
  ['c?', '名称含有系统不允许的字符'],
  ['c'.repeat(300), '名称过长'],
])('the name %s is refused with its reason', async (name, reason) => {
  expect(await renameA(name)).toEqual({ success: false })
  expect([lastToast(), ...names()]).toEqual([reason, 'a', 'b'])
})

test('a document whose file is gone says so, and is fetched instead of opened', async () => {
  // The file goes, but the row and the stored document still carry its path, so each operation
  // finds out for itself.
  disk.rmSync(store.docList[0]!.domainAddr!)
  await renameA('c')
  expect(lastToast()).toBe('文件不存在')
  await documentFacade.copyFile([store.docList[0]!])
  expect(lastToast()).toContain('无法复制')
  eventBus.emit(event.open, 'a')
  expect(await next(event.recover_download_start)).toEqual({ type: 'doc', text: '文档', guids: ['a'] })
})

test('a cut and a recovery that the database refuses don’t pass for done', async () => {
  // `refuse` returns the function that lifts the refusal; handing it to `onTestFinished` keeps
  // later tests unaffected even if this one fails.
  onTestFinished(refuse('UPDATE ON Document'))
  await documentFacade.cutFile(store.docList)
  // `deleteFile` resolves with false, so `cutFile` stops before the clipboard: no bridge call, no
  // message, and both rows stay.
  expect([otherCalls, lastToast(), names()]).toEqual([[], undefined, ['a', 'b']])
  eventBus.emit(event.recover, { list: ['a'] })
  expect(await next(event.recover_end)).toBe(false)
  expect([lastToast(), docHistory.undo.length()]).toEqual(['操作失败', 0])
})

test('new documents get names that are free and not too long, and other files are left out', async () => {
  const files = ['a.txt', `${'文'.repeat(60)}.PDF`, 'c.zip'].map((name) => new File(['x'], name))
  await documentFacade.createFile({ type: 'drop', files })
  expect(lastToast()).toBe('不支持此文件类型')
  await storage.reset()
  // The long name is cut from 60 characters to 50. "a" is taken, so the new one gets a date and a
  // number in brackets. `c.zip` doesn't appear.
  expect(names()).toEqual(['文'.repeat(50), expect.stringMatching(/^a\(\d{8}-\d+\)$/), 'a', 'b'])
})

test('changes whose read failed are read by a later pull, together with newer ones', async () => {
  addDocument('c', 3)
  // Without its table the read fails, and the chunks set below stay waiting.
  file.exec('ALTER TABLE File RENAME TO Away')
  storage.setSyncChunks({ documents: ['c'], remove: { documents: ['a', 'b'] } })
  await asyncStateAndPull(false)
  file.exec('ALTER TABLE Away RENAME TO File')
  expect(names()).toEqual(['a', 'b'])
  submsg.syncMsgHandler({ cmd: 'LOCAL_DOCUMENT_MODIFY', exdata: '{"documents":["a"]}' })
  // `joinChunks` lets the newer message win: "a" is named by it and so leaves the waiting `remove`
  // list, which keeps "b". The pull then reads "c" and "a" and drops "b".
  await expect.poll(names).toEqual(['c', 'a'])
})

test('an upload shows its outcome on the row, where only a failure stays', async () => {
  const states = () => store.docList.map(({ displayStatus }) => displayStatus)
  submsg.syncMsgHandler({ cmd: 'UPLOAD_DOCUMENT_SUCCESS', exdata: '{"documents":["a"]}' })
  submsg.syncMsgHandler({ cmd: 'UPLOAD_DOCUMENT_FAILED', exdata: '{"documents":["b"]}' })
  expect(states()).toEqual(['loading', ''])
  // The second message cancels the timers of the first, but "a" is still in the `loading` map, so
  // the new timers settle both rows.
  await expect.poll(states).toEqual(['', 'fail'])
})

test('the list grows by ten rows, or as far as one document, and starts afresh', async () => {
  put('Document', ...Array.from({ length: 63 }, (_, at) => ({ guid: `d${at}`, mime: 'pdf', updateTime: 100 - at })))
  await storage.reset()
  const rowsAfter = (step: () => void) => (step(), display.render(), store.docList.length)
  // 63 documents and the two from `beforeEach` make 65: 50 + 10 is 60, the next step stops at 65
  // instead of 70, and the reset returns to 50.
  expect([display.loadMore, display.loadMore, display.resetRender].map(rowsAfter)).toEqual([60, 65, 50])
  // "d6" is at position 6, which is in view, so the count stays 50. "d55" is at position 55, and
  // four more give 59.
  expect(['d6', 'd55'].map((guid) => rowsAfter(() => display.setIndex(guid)))).toEqual([50, 59])
  // The count lives in the module and would carry over into the next tests.
  display.resetIndex()
})

test('one document is read again by itself, and all when the service has cleared its data', async () => {
  file.exec(`UPDATE Document SET name = 'new-' || name`)
  // Both names changed in the database, but "a" keeps its old one as it isn't read again. The
  // unknown id finds no record and changes nothing.
  for (const guid of ['b', 'unknown']) await storage.resetOneByGuid(guid)
  expect(names()).toEqual(['a', 'new-b'])
  submsg.register()
  onTestFinished(submsg.unRegister)
  submsg.mockPublish('FINISH_CLEAR_SYNCED_DATA_COMMON')
  await expect.poll(names).toEqual(['new-a', 'new-b'])
})

const { recover_download_end: ENDED, recover_cancel_end: CANCELLED } = event
const resources = '{"resources":[{"guid":"r","resCode":"1","progress":"40"}]}'

test.each([
  ['ACTIVE_DOWNLOAD_DOCUMENT', { exdata: 'a', resCode: '1' }, ENDED, 'doc', [1, 'a', 0]],
  ['ACTIVE_DOWNLOAD_DOCUMENT_CANCEL', { exdata: 'a', resCode: '0' }, CANCELLED, 'doc', [1, 'a', 100]],
  ['ACTIVE_DOWNLOAD_DOCUMENT_CANCEL', { resCode: '1' }, CANCELLED, 'doc', [0, '', 100]],
  ['RESPOND_DOWNLOADING_RESOURCES', { exdata: resources }, ENDED, 'note', [1, 'r', 40]],
  ['RESPOND_DOWNLOADING_RESOURCES', { exdata: '{}' }, ENDED, 'note', [2, '', 0]],
  ['RESPOND_CANCEL_RESOURCES', { exdata: resources }, CANCELLED, 'note', [1, 'r', 100]],
  ['RESPOND_CANCEL_RESOURCES', { exdata: 'rubbish' }, CANCELLED, 'note', [0, '', 100]],
] as const)('%s with %j reaches the screen', async (cmd, fields, name, type, [status, guid, progress]) => {
  // Listens before the message is handled, as the handler may emit at once.
  const heard = next(name)
  submsg.syncMsgHandler({ cmd, ...fields })
  expect(await heard).toEqual({ type, data: [{ status, guid, progress }] })
})

test('a download that fails halfway shows what has come, and ends the loading sign', async () => {
  submsg.syncMsgHandler({ cmd: 'DOWNLOAD_DOCUMENT_START' })
  expect(store.docAsyncLoading).toBe(true)
  addDocument('c', 3)
  submsg.syncMsgHandler({ cmd: 'DOWNLOAD_DOCUMENT_FAILED', exdata: '{"documents":["c"]}' })
  await expect.poll(() => [names(), store.docAsyncLoading]).toEqual([['c', 'a', 'b'], false])
})

test('the poller finds a change that no message named, and slows down while the page is hidden', async () => {
  // Only these two are replaced, so promises and the clock go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The spy still calls the real method; its calls serve as the count of pulls.
  const pulls = vi.spyOn(storage, 'clearSyncChunks')
  addDocument('c', 3)
  // Registers anew so that the poller's timer is a fake one; the one started in `beforeEach` was
  // real.
  documentFacade.register()
  eventBus.emit('statechange', { oldState: 'active', newState: 'hidden' })
  vi.advanceTimersByTime(179_000)
  expect(pulls).toHaveBeenCalledTimes(1)
  eventBus.emit('statechange', { oldState: 'hidden', newState: 'active' })
  vi.advanceTimersByTime(5000)
  expect(pulls).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
  await expect.poll(names).toEqual(['c', 'a', 'b'])
})
