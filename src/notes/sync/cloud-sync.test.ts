// The web build against the cloud stand-in.
import { promiseTimeout } from '@vueuse/core'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import type { LoginRecord } from '@/base/common/user'
import { eventBus } from '@/base/event-bus'
import type { NoteFile } from '@/data/files'
import { cloudDiskApi } from '@/data/files/cloud-disk-api'
import { LoginExpired } from '@/data/login-expired'
import { accountApi } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { cloudAnswers } from '../../../stand-ins/cloud.ts'
import { NoteRecords } from '../../../stand-ins/cloud/note-records.ts'
import { noteApi } from '../api/note-api'
import { noteBookApi } from '../api/notebook-api'
import { noteExport, syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import { getLastUpdateCount, setLastUpdateCount } from '../constants'
import { documentFacade } from '../documents/facade'
import type { NoteEditor } from '../editor-link'
import { createBlankNote } from '../services/create-note'
import { upateStickyTopNotes, updateCurrentNoteInfo } from '../services/edit-note'
import { waitEditorTaskFinished } from '../services/editor-tasks'
import { fetchNoteListForNoteBookService, getDefaultNoteUserInfo } from '../services/fetch-notes'
import { saveNoteTaskBeforeLeave } from '../services/leave-note'
import { deleteNoteService, migrateService, updateNoteService } from '../services/list-actions'
import { createNoteBookService, expungeNoCascadeService, fetchNoteBookList } from '../services/notebooks'
import { addTagToLocalData, deleteTag, updateTagName } from '../services/tags'
import { useNoteStore } from '../store/note-store'
import { listed, openNote, resetNotesPage, showList } from '../testing/page'
import { getLastestSyncData } from './pull'
import { doSaveAllService, getSyncUpdateDataFromLocalData, isUploadLate } from './push'
import { refreshOpenNote, saveSyncUpdateDataToLocalData } from './push'

vi.mock('@/base/common/build', async (original) => ({
  ...(await original<object>()),
  isWeb: true,
  // A function, because `cloud` is needed only when a request is made and not while the mock is
  // set up.
  getProxyServer: () => `${cloud.url}/note-api`,
}))
vi.mock('@/data/files', () => ({
  SaveType: {},
  // An ordinary function can be called with `new`, which an arrow function can't, and the object
  // that it returns is then the result. Each file counts as uploaded from the start.
  FileUpload: function ({ files }: { files: NoteFile[] }) {
    const uploadQueue = files.map((file) => ({ file, fileName: file.extName, fileSize: 1, status: 'success' }))
    return { uploadQueue, start() {} }
  },
  // Whatever is asked for, the download is the same archive: an `info.json` with orientation 1 and
  // the page 'p1', and a thumbnail of that page. It is handed over synchronously by `start`.
  DownloadFile: function ({ onFinish }: { onFinish(item: object, data: Blob): void }) {
    const entries = { 'info.json': strToU8('{"orientation":1,"pages":["p1"]}'), 'thumbnails/p1.webp': strToU8('x') }
    return { start: () => onFinish({ status: 'success' }, new Blob([zipSync(entries) as Uint8Array<ArrayBuffer>])) }
  },
}))
/**
 * Started in hoisted code, so that the cloud runs before the modules under test are loaded. Static
 * imports aren't available there, hence the dynamic one.
 */
const cloud = await vi.hoisted(async () => (await import('../../../stand-ins/cloud.ts')).startCloud())
// The page gets the cloud's own address, so requests to `/note-api` stay within one origin.
location.href = cloud.url
const store = useNoteStore()
/**
 * One spy serves the whole file. Tests that count warnings clear it just before the step they are
 * about.
 */
const warning = vi.spyOn($message, 'warning').mockReturnValue(undefined)

const PUSH = '/note-api/sync/combineSync/v2'
const PULL = '/note-api/sync/getSyncChunk/v2'
const inCloud = (guid = 'n') => cloud.notes.records.get('notes', guid)
const type = (content: string) => updateCurrentNoteInfo('content', { content })
/** The browser then asks before it closes the page. */
const hasUnsentChanges = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
const requestsTo = (path: string) => cloud.requests.filter((request) => request.path === path)

// Fresh records also start the cloud's update count anew. The list of requests is emptied in
// place, so that the array the cloud writes to stays the same.
beforeEach(() => {
  resetNotesPage()
  cloud.notes.records = new NoteRecords()
  cloud.notes.config = null
  cloud.documents.stored.clear()
  cloud.requests.length = 0
})
// The notes are counted again a moment after each change.
afterAll(() => promiseTimeout(700).then(() => cloud.stop()))

async function openStored() {
  // The update count is set to that of the stored note, so a later pull starts behind it. Whatever
  // a test writes to the cloud after this is news to the page, and 'old' is the text that later
  // merges start from.
  setLastUpdateCount(cloud.notes.write({ guid: 'n', title: 'Plan', content: 'old' }).updateSequenceNum)
  await showList()
  await openNote('n')
}

/** The change comes when the request has been put together, and isn't answered yet. */
async function whilePushing(change: () => unknown) {
  const { combineSync } = syncApi
  // The replacement applies to one call only. By then the upload is complete as an object, so
  // `change` can no longer get into it, and the original function sends it afterwards.
  vi.spyOn(syncApi, 'combineSync').mockImplementationOnce(async (upload) => {
    await change()
    return combineSync(upload)
  })
  await doSaveAllService()
}

/** `inBrowser` may have been signed in with another tab. */
function signIn(openId: string, inBrowser = openId) {
  // `openId` is the account of this page and `inBrowser` the one that the cookie names. When they
  // differ, the page belongs to another account than the browser does.
  const { userInfo } = useCommonStore()
  userInfo.openId = openId
  const cookie = vi.spyOn(accountApi, 'getUserCookie')
  cookie.mockResolvedValue({ quor_account_cookie_pexo_openid: inBrowser })
  onTestFinished(() => {
    delete userInfo.openId
    cookie.mockRestore()
  })
}

/** An error status would be printed to the console. */
const FAILURE = { body: '' }

/** The cloud takes the next upload, but its answer is lost. `isOffline`: the page can't look at once what became of it. */
async function uploadUnanswered({ isOffline = false } = {}) {
  // The upload is stored although its answer is empty. The failing pull in the next line is what
  // keeps the page from finding that out at once.
  cloud.tell(PUSH, { ...FAILURE, isCarriedOut: true })
  if (isOffline) cloud.tell(PULL, FAILURE)
  await doSaveAllService()
}

test('leaving uploads new notes, encrypted, but no empty one; with nothing changed nothing is sent', async () => {
  // This first note stays empty and must not show up in the cloud.
  createBlankNote()
  const { guid } = createBlankNote()
  await type('secret words')
  await saveNoteTaskBeforeLeave()
  await doSaveAllService()
  expect(cloud.notes.records.all('notes')).toMatchObject([{ guid, content: 'secret words' }])
  // Two saves but one request: the second had nothing to send. The body has the single key
  // `wbq_param`, so no readable field of the note is sent beside it.
  expect(requestsTo(PUSH).map(({ body }) => Object.keys(body as object))).toEqual([['wbq_param']])
})

// The last two columns say whether the wait goes on when a note is left and when the user signs
// out. Only the page's own login makes both wait. With another or an expired login just leaving
// waits, and without any answer neither does.
test.each<[string, () => Promise<LoginRecord>, leaving: boolean, signingOut: boolean]>([
  ['with its own login', async () => ({ quor_account_cookie_pexo_openid: 'ann' }), true, true],
  ["with another account's", async () => ({ quor_account_cookie_pexo_openid: 'ben' }), true, false],
  ['with an expired one', () => Promise.reject(new LoginExpired()), true, false],
  ['without an answer', () => Promise.reject('timeout'), false, false],
])('whether leaving a note, and signing out, wait for a silent picture: %s', async (_login, answer, ...waits) => {
  vi.useFakeTimers()
  const cookie = vi.spyOn(accountApi, 'getUserCookie').mockImplementation(answer)
  const common = useCommonStore()
  const { openId } = common.userInfo
  onTestFinished(() => {
    vi.useRealTimers()
    cookie.mockRestore()
    common.userInfo.openId = openId
    common.SET_LOGIN_MODE(undefined)
    globalThis.$editor = undefined
  })
  common.userInfo.openId = 'ann'
  // Nothing in this test ever changes `data-file-done`, so the picture stays unfinished for good.
  const body = Object.assign(document.createElement('div'), { innerHTML: '<img data-file-done="0">' })
  globalThis.$editor = { dispatch() {}, getBody: () => body } as unknown as NoteEditor
  const isWaiting = []
  for (const mode of [UseLoginMode.LAST_MODE, UseLoginMode.ACTIVE_MODE]) {
    common.SET_LOGIN_MODE(mode)
    const left = vi.fn()
    void waitEditorTaskFinished().then(left)
    // Five minutes on the fake clock. If `left` has not been called by then, the wait counts as
    // one without an end.
    await vi.advanceTimersByTimeAsync(300_000)
    isWaiting.push(left.mock.calls.length === 0)
    eventBus.emit('editorUploadingClose')
  }
  expect(isWaiting).toEqual(waits)
})

test('a pin leaves the stored content alone, loaded or not; clearing the content clears it', async () => {
  cloud.notes.write({ guid: 'unopened', content: 'kept' })
  await openStored()
  await upateStickyTopNotes(['n', 'unopened'])
  await doSaveAllService()
  // The content of 'unopened' was never loaded here, so its upload must leave the content out and
  // not send an empty one.
  expect([inCloud(), inCloud('unopened')]).toMatchObject([{ stickTop: 1, content: 'old' }, { content: 'kept' }])
  // An empty text that the user made is a real change, unlike content that isn't loaded, and has
  // to reach the cloud.
  await type('')
  await doSaveAllService()
  expect(inCloud()!.content).toBe('')
})

test('what is changed while its upload is under way goes with the next one', async () => {
  await openStored()
  await type('first')
  await addTagToLocalData({ guid: 'n' }, 'one')
  const tag = localData.tags[0]!.guid
  // The user types back exactly what was there before the edit. Compared with 'old' nothing has
  // changed, but the cloud is just receiving 'first', so the note has to stay dirty and 'old' has
  // to go with the next upload.
  await whilePushing(() => Promise.all([type('old'), updateTagName('n', tag, 'renamed')]))
  expect([inCloud()!.content, localData.findNote('n')!.dirty]).toEqual(['first', 1])
  await doSaveAllService()
  expect([inCloud()!.content, cloud.notes.records.live('tags')[0]!.name]).toEqual(['old', 'renamed'])
  // By now the cloud knows the tag, so the deletion has to be uploaded as well. Dropping the tag
  // here alone would leave it live there.
  deleteTag('n', tag)
  await doSaveAllService()
  expect([cloud.notes.records.live('tags'), localData.tags]).toEqual([[], []])
})

test('an edit whose upload failed outlives a reload of the list', async () => {
  await openStored()
  await type('precious')
  // The pull has to fail too, or the page could find out at once what became of its upload.
  for (const path of [PUSH, PULL]) cloud.tell(path, FAILURE)
  await saveNoteTaskBeforeLeave()
  expect([warning.mock.lastCall, hasUnsentChanges()]).toEqual([['Couldn’t save the changes'], true])
  // The reload brings 'old' from the cloud, and the waiting edit has to be laid over it.
  await showList()
  await openNote('n')
  expect(store.currentNote.content).toBe('precious')
  await doSaveAllService()
  expect(inCloud()!.content).toBe('precious')
})

test('a failure that the user is asked to sign in for is told by that question alone', async () => {
  await openStored()
  await type('precious')
  warning.mockClear()
  for (const path of [PUSH, PULL]) cloud.tell(path, cloudAnswers.expired)
  await doSaveAllService()
  // The page still belongs to 'ann' while the browser is signed in as 'ben'. The upload must not
  // go through under the wrong account, and the edit goes on waiting without a warning.
  signIn('ann', 'ben')
  await doSaveAllService()
  expect([warning.mock.calls, inCloud()!.content, hasUnsentChanges()]).toEqual([[], 'old', true])
  // What the other account has changed stays out of this page, and its count too.
  await expect(getLastestSyncData()).rejects.toThrow('Another account')
  expect(getLastUpdateCount()).toBeUndefined()
})

test('an account that is new to the browser tab pulls from its own first change', async () => {
  signIn('ann')
  // The count 50 belongs to 'ann'. Taken for 'ben' it would lie beyond his few records, and the
  // pull would miss the text written on the other side.
  setLastUpdateCount(50)
  signIn('ben')
  cloud.notes.write({ guid: 'n', content: 'old' })
  await showList()
  await openNote('n')
  await type('<p>old</p><p>mine</p>')
  cloud.notes.write({ guid: 'n', content: '<p>theirs</p><p>old</p>' })
  await doSaveAllService()
  // The pattern is tied to the end only, so something may stand before the merged paragraphs.
  expect(inCloud()!.content).toMatch(/<p>theirs<\/p><p>old<\/p><p>mine<\/p>$/)
})

test('an upload that has failed is shown as long as it waits, and goes again when the network is back', async () => {
  await openStored()
  await type('precious')
  for (const path of [PUSH, PULL]) cloud.tell(path, FAILURE)
  await doSaveAllService()
  expect([inCloud()!.content, isUploadLate.value]).toEqual(['old', true])
  // The browser's own event is enough to send the waiting upload again; the test doesn't save a
  // second time.
  dispatchEvent(new Event('online'))
  await expect.poll(() => [inCloud()!.content, isUploadLate.value]).toEqual(['precious', false])
})

// The second disk neither answers nor fails. Code that simply waited for the token would never
// open the note.
test.each([
  ['fails', () => Promise.reject(new Error('no disk'))],
  ['is silent', () => new Promise<never>(() => {})],
])('while the cloud disk %s, a note with a picture opens, and a pull goes on', async (_, getStsToken) => {
  const disk = vi.spyOn(cloudDiskApi, 'getStsToken').mockImplementation(getStsToken)
  onTestFinished(() => disk.mockRestore())
  const picture = { guid: 'r', noteGuid: 'n', mime: 'png', resourceKey: 'key', domainAddr: 'x' }
  cloud.notes.records.put('resources', picture)
  await openStored()
  expect(store.currentNote).toMatchObject({ content: 'old', resources: [{ guid: 'r' }] })
  cloud.notes.records.put('resources', { ...picture, guid: 's' })
  await getLastestSyncData()
  // The pull went on to the end: the picture that came with it has joined the one that the note
  // had when it was opened.
  expect(store.currentNote.resources).toHaveLength(2)
})

test.each([false, true])(
  'a tag that the cloud has already holds up no upload (pulled without it: %s)',
  async (isPulled) => {
    await openStored()
    await addTagToLocalData({ guid: 'n' }, 'one')
    // The cloud holds the same guid without a name.
    const { updateSequenceNum } = cloud.notes.records.put('tags', { guid: localData.tags[0]!.guid, noteGuid: 'n' })
    // With the count set to the tag's own number, a pull starts behind it and never brings the
    // record. The upload has to get along without having seen it.
    if (isPulled) setLastUpdateCount(updateSequenceNum)
    await type('precious')
    await doSaveAllService()
    expect([inCloud()!.content, hasUnsentChanges()]).toEqual(['precious', false])
    expect(cloud.notes.records.live('tags')).toMatchObject([{ name: 'one' }])
  },
)

test('an upload whose answer is lost is recognised, and told as no failure', async () => {
  await openStored()
  await type('<p>first second</p>')
  await addTagToLocalData({ guid: 'n' }, 'one')
  warning.mockClear()
  // The page is online, so it can look at once what became of the upload. It finds its own text
  // there, which is why there is no warning and no second request.
  await uploadUnanswered()
  expect([warning.mock.calls, hasUnsentChanges(), requestsTo(PUSH).length]).toEqual([[], false, 1])
  await type('<p>first second third</p>')
  await uploadUnanswered({ isOffline: true })
  await type('<p>first second third fourth</p>')
  await updateTagName('n', localData.tags[0]!.guid, 'renamed')
  await doSaveAllService()
  // An exact match: if the page took its own lost upload for somebody else's text, merging would
  // leave traces of 'third' beside 'fourth'.
  expect(inCloud()!.content).toBe('<p>first second third fourth</p>')
  expect([cloud.notes.records.live('tags'), hasUnsentChanges()]).toMatchObject([[{ name: 'renamed' }], false])
})

test('what the phone writes after an upload whose answer was lost is merged with it, in a new note too', async () => {
  await openStored()
  const { guid } = createBlankNote({ noteBookGuid: '0' })
  // The last argument names the note to edit, so the new note is written to while 'n' stays open.
  const write = (content: string) =>
    Promise.all(['n', guid].map((each) => updateCurrentNoteInfo('content', { content }, null, each)))
  await write('<p>milk</p><p>tea</p>')
  await uploadUnanswered({ isOffline: true })
  // The phone goes on from the upload whose answer was lost. Only with that upload as the common
  // start do both changes fit: 'milk' becomes 'milk 2 l' here, and 'salt' was added there.
  for (const each of ['n', guid]) cloud.notes.write({ guid: each, content: '<p>milk</p><p>tea</p><p>salt</p>' })
  await write('<p>milk 2 l</p><p>tea</p>')
  await doSaveAllService()
  const merged = expect.stringMatching(/<p>milk 2 l<\/p><p>tea<\/p><p>salt<\/p>$/)
  expect([inCloud()!.content, inCloud(guid)!.content, hasUnsentChanges()]).toEqual([merged, merged, false])
})

test('a note that is opened again has the state and attachments that it has now', async () => {
  await openStored()
  cloud.notes.records.put('resources', { guid: 'r', noteGuid: 'n' })
  cloud.notes.write({ guid: 'n', title: 'New', content: 'new', encryptType: 1 })
  // The list was loaded before these changes and is not loaded again, so opening the note has to
  // fetch its present state itself.
  await openNote('n')
  expect(store.currentNote).toMatchObject({ title: 'New', content: 'new', encryptType: 1, resources: [{ guid: 'r' }] })
})

test('what the phone wrote is merged into an edit that waits when its note is opened again', async () => {
  await openStored()
  await type('<p>old</p><p>mine</p>')
  cloud.notes.write({ guid: 'n', content: '<p>theirs</p><p>old</p>' })
  await openNote('n')
  // Both sides start from 'old': one paragraph was added before it there, and one after it here.
  expect(store.currentNote.content).toMatch(/<p>theirs<\/p><p>old<\/p><p>mine<\/p>$/)
})

test('an attachment is uploaded though it was removed and put back, or the cloud has it already', async () => {
  await openStored()
  const attach = (...guids: string[]) =>
    updateCurrentNoteInfo('content', {}, { attachArray: guids.map((guid) => ({ guid, type: 'table' })) })
  // 'a' is attached, removed and attached again before anything is sent, so its removal must not
  // survive as a pending deletion.
  for (const guids of [['a', 'b'], ['b'], ['a', 'b']]) await attach(...guids)
  cloud.notes.records.put('resources', { guid: 'b' })
  await doSaveAllService()
  await doSaveAllService()
  // The record of 'b' in the cloud had no `noteGuid`. That it is now 'n' shows that the upload
  // completed the record and didn't merely skip it.
  expect(cloud.notes.records.live('resources').map(({ noteGuid }) => noteGuid)).toEqual(['n', 'n'])
})

// Each row is a moment at which the undo can come. Only the second one calls `undo` during the
// upload; the others ignore the argument, and the undo follows after their step.
test.each([
  ['is sent afterwards', () => {}],
  ['is under way', (undo: () => unknown) => whilePushing(undo)],
  ['was stored, but its answer lost', () => uploadUnanswered({ isOffline: true })],
  ['was uploaded, and pulled', () => doSaveAllService().then(getLastestSyncData)],
])('a picture that an undo brings back stays in the cloud when the upload of its deletion %s', async (_, upload) => {
  cloud.notes.records.put('resources', { guid: 'r', noteGuid: 'n', name: 'IMG_1.png' })
  await openStored()
  // Taken before the deletion, so that the record of 'r' can still be found when the undo names
  // nothing but its guid.
  const earlier = store.currentNote.resources!
  const save = (content: string, ...attachArray: { guid: string }[]) =>
    updateCurrentNoteInfo('content', { content }, { attachArray, earlier })
  const undo = () => save('<p>old</p><qnote-image filename="IMG_1.png"></qnote-image>', { guid: 'r' })
  await save('<p>old</p>')
  await upload(undo)
  await undo()
  await doSaveAllService()
  await getLastestSyncData()
  expect([cloud.notes.records.live('resources'), store.currentNote.resources]).toMatchObject([[{}], [{ guid: 'r' }]])
  expect(hasUnsentChanges()).toBe(false)
  // Deleting it once more must work, so the undo has not left the picture impossible to delete.
  await save('<p>old</p>')
  await doSaveAllService()
  expect(cloud.notes.records.live('resources')).toEqual([])
})

test('a picture stays whose paragraph was deleted here and changed on the phone', async () => {
  // Text and picture share one paragraph, so a change of the text and a deletion of the picture
  // concern the same piece.
  const paragraph = (text: string) => `<p>${text}<qnote-image filename="IMG_1.png"></qnote-image></p>`
  cloud.notes.records.put('resources', { guid: 'r', noteGuid: 'n', name: 'IMG_1.png' })
  await openStored()
  cloud.notes.write({ guid: 'n', content: paragraph('one') })
  await openNote('n')
  await updateCurrentNoteInfo('content', { content: '<p>mine</p>' }, { attachArray: [] })
  // Asks for the deletion of the record. The merged text still shows the picture, so the request
  // must come to nothing.
  localData.deleteResourceGuids = ['r']
  cloud.notes.write({ guid: 'n', content: paragraph('one and two') })
  await doSaveAllService()
  expect([inCloud()!.content, cloud.notes.records.live('resources')]).toMatchObject([
    expect.stringContaining('IMG_1.png'),
    [{ guid: 'r' }],
  ])
})

const PICTURE = { guid: 'r', noteGuid: 'n', name: 'IMG_1.png' }
const withPicture = (text: string) => `<p>${text}<qnote-image filename="IMG_1.png"></qnote-image></p>`

test('the page that one comes back to learns which pictures were removed elsewhere', async () => {
  cloud.notes.records.put('resources', PICTURE)
  await openStored()
  cloud.notes.write({ guid: 'n', content: withPicture('one') })
  await openNote('n')
  // Both halves of a removal elsewhere: the text without the picture, and the record marked as
  // deleted.
  const removeElsewhere = (content: string) => {
    cloud.notes.write({ guid: 'n', content })
    cloud.notes.records.change('resources', ['r'], { deleted: 0 })
  }
  removeElsewhere('<p>one</p>')
  await refreshOpenNote()
  expect(store.currentNote.resources).toEqual([])
  cloud.notes.write({ guid: 'n', content: withPicture('one') })
  cloud.notes.records.change('resources', ['r'], { deleted: 1 })
  await refreshOpenNote()
  // Now the paragraph with the picture has been changed here. When it is removed elsewhere this
  // time, the local change wins, and the record has to become live again with it.
  await type(withPicture('one and two'))
  removeElsewhere('<p>one</p>')
  await refreshOpenNote()
  await doSaveAllService()
  expect(inCloud()!.content).toContain('IMG_1.png')
  expect(cloud.notes.records.live('resources')).toHaveLength(1)
})

test('a picture that was dropped here stays when the phone has put it back before the note is left', async () => {
  cloud.notes.records.put('resources', PICTURE)
  await openStored()
  // Leaving asks for the deletion of 'r' again, whatever has happened to the picture since it was
  // dropped.
  const leave = () => {
    localData.deleteResourceGuids = ['r']
    return doSaveAllService()
  }
  await updateCurrentNoteInfo('content', { content: '<p>mine</p>' }, { attachArray: [] })
  await doSaveAllService()
  cloud.notes.write({ guid: 'n', content: withPicture('theirs') })
  cloud.notes.records.change('resources', ['r'], { deleted: 1 })
  // The cloud's text shows the picture again, so the repeated request must not take the record
  // away.
  await leave()
  expect(cloud.notes.records.live('resources')).toHaveLength(1)
  await openNote('n')
  await updateCurrentNoteInfo('content', { content: '<p>mine</p>' }, { attachArray: [] })
  await doSaveAllService()
  await leave()
  // This time the cloud's text is without the picture, and the same request goes through: the
  // record ends at -1.
  expect(cloud.notes.records.get('resources', 'r')!.deleted).toBe(-1)
})

// Two notes that take no edit from here: one is encrypted by now, the other has a newer format.
test.each([
  { content: withPicture('theirs'), encryptType: 1 },
  { content: '<new></new>', syncProtocolVersion: 101 },
])('a picture stays whose deletion the note refuses: %j', async (theirs) => {
  cloud.notes.records.put('resources', PICTURE)
  await openStored()
  await updateCurrentNoteInfo('content', { content: '<p>mine</p>' }, { attachArray: [] })
  localData.deleteResourceGuids = ['r']
  cloud.notes.write({ guid: 'n', ...theirs })
  // Saved once with the refused edit still waiting, and once after it was given up. Neither may
  // delete the picture, as the cloud's note never took the text without it.
  for (const step of [() => {}, () => localData.forgetEdit('n')]) {
    step()
    await doSaveAllService()
    expect(cloud.notes.records.live('resources')).toHaveLength(1)
  }
  expect(hasUnsentChanges()).toBe(false)
})

test('a picture goes that was removed elsewhere while one writes here', async () => {
  cloud.notes.records.put('resources', PICTURE)
  await openStored()
  cloud.notes.write({ guid: 'n', content: `<p>one</p>${withPicture('two')}` })
  await openNote('n')
  // Only the first paragraph changes here. The one with the picture stays as it was, so its
  // removal elsewhere is no conflict.
  const write = (text: string, ...attachArray: { guid: string; type?: string }[]) =>
    updateCurrentNoteInfo('content', { content: `<p>${text}</p>${withPicture('two')}` }, { attachArray })
  const table = { guid: 't', type: 'table' }
  await write('mine', { guid: 'r' }, table)
  cloud.notes.write({ guid: 'n', content: '<p>one</p>' })
  cloud.notes.records.change('resources', ['r'], { deleted: 0 })
  const { getNote } = noteApi
  // The user goes on writing just as the upload looks at the cloud's note, and the editor still
  // names 'r' among the attachments. This late mention must not bring the picture back.
  vi.spyOn(noteApi, 'getNote').mockImplementationOnce(async (guid) => {
    await write('mine too', table, { guid: 'r' })
    return getNote(guid)
  })
  await doSaveAllService()
  // The end of the pattern shows that no paragraph with a picture follows, and the next line that
  // just the table's record is left.
  expect(inCloud()!.content).toMatch(/<p>mine too<\/p>$/)
  expect(cloud.notes.records.live('resources')).toMatchObject([{ guid: 't' }])
})

test('a picture goes whose record came only after it was deleted from the text', async () => {
  await openStored()
  cloud.notes.write({ guid: 'n', content: withPicture('one') })
  await openNote('n')
  // The record comes after the note was opened, so the page has the text with the picture but no
  // resource to delete when the picture is taken out.
  cloud.notes.records.put('resources', PICTURE)
  await type('<p>mine</p>')
  await getLastestSyncData()
  await doSaveAllService()
  expect(cloud.notes.records.live('resources')).toEqual([])
})

test('a pull goes through every chunk, and takes up again with the one that failed', async () => {
  for (let at = 0; at < 350; at++) cloud.notes.records.put('noteBooks', { guid: `b${at}` })
  // The first answer holds the changes up to 200 and the second fails. The count must stand at 200
  // then, neither at 0 nor at 350, so that the next pull brings the remaining 150.
  const first = { body: { code: 0, data: cloud.notes.records.chunk(0, 200) } }
  cloud.tell(PULL, first, FAILURE)
  await expect(getLastestSyncData()).rejects.toBeDefined()
  expect(getLastUpdateCount()).toBe(200)
  await getLastestSyncData()
  expect([store.noteBookList.length, getLastUpdateCount()]).toEqual([350, 350])
})

test('what two browsers write in one note is merged, and holds up no other note', async () => {
  await openStored()
  await type('<p>old</p><p>mine</p>')
  cloud.notes.records.put('resources', { guid: 'r', noteGuid: 'n', mime: 'pdf' })
  await doSaveAllService()
  // The other browser changes the title and puts a paragraph first, while here the last one is
  // rewritten. The merge has to keep all three changes.
  cloud.notes.write({ guid: 'n', title: 'Theirs', content: '<p>theirs</p><p>old</p><p>mine</p>' })
  cloud.notes.write({ guid: 'new' })
  await type('<p>old</p><p>mine again</p>')
  const { guid } = createBlankNote({ noteBookGuid: '0' })
  await updateCurrentNoteInfo('content', { content: 'other' }, null, guid)
  warning.mockClear()
  await doSaveAllService()
  // The new note was uploaded although 'n' had to be merged first, and the user is not told of a
  // failure.
  expect([inCloud(guid)?.content, warning.mock.calls, hasUnsentChanges()]).toEqual(['other', [], false])
  expect(inCloud()).toMatchObject({
    title: 'Theirs',
    content: expect.stringMatching(/<p>theirs<\/p><p>old<\/p><p>mine again<\/p>$/),
  })
  // The merged text also reaches the list, marked for the editor to reload, along with the
  // attachment that came from the cloud.
  const shown = { content: inCloud()!.content, needUpdate: true, resources: [{ guid: 'r' }] }
  expect(store.noteList.find((note) => note.guid === 'n')).toMatchObject(shown)
  expect(listed()).toContain('new')
})

// 0 is how a note in the bin is marked, and -1 goes further. In both cases the waiting edit brings
// the note back to life.
test.each([0, -1])('an edit outlives the deletion of its note elsewhere (deleted: %d)', async (deleted) => {
  await openStored()
  await type('precious')
  cloud.notes.records.change('notes', ['n'], { deleted })
  await doSaveAllService()
  expect(inCloud()).toMatchObject({ deleted: 1, content: 'precious' })
})

test('what was written elsewhere before the note was binned there comes back with the edit', async () => {
  await openStored()
  await type('<p>mine</p>')
  cloud.notes.write({ guid: 'n', content: '<p>theirs</p>' })
  cloud.notes.records.change('notes', ['n'], { deleted: 0 })
  await doSaveAllService()
  // The text written elsewhere had not been seen here, so it is merged with the edit and not
  // simply overwritten by it.
  expect(inCloud()).toMatchObject({ deleted: 1, content: expect.stringMatching(/<p>theirs<\/p><p>mine<\/p>$/) })
})

test('a note that is left blank here, and was written in elsewhere meanwhile, does not go to the bin', async () => {
  await openStored()
  // The backup holds the note as it was when it was opened, before title and content were emptied.
  const noteDataBackup = { n: { note: { ...store.currentNote } } }
  globalThis.$editor = { noteDataBackup, dispatch() {}, getBody() {} } as never
  await updateCurrentNoteInfo('content', { title: '', content: '' })
  cloud.notes.write({ guid: 'n', content: 'old and theirs' })
  await saveNoteTaskBeforeLeave()
  // The cloud's text is one that the user has not seen, so emptying the old text doesn't count as
  // a wish to bin the note.
  expect([inCloud(), listed()]).toMatchObject([{ deleted: 1, content: 'old and theirs' }, ['n']])
})

test('a note that was binned elsewhere after an upload without an answer stays in the bin', async () => {
  await openStored()
  await type('mine')
  await uploadUnanswered({ isOffline: true })
  cloud.notes.records.change('notes', ['n'], { deleted: 0 })
  // Unlike an edit that still waits, this one had reached the cloud before the note was binned.
  // The page has to recognise it as delivered, or it would bring the note back.
  await doSaveAllService()
  expect([inCloud()!.deleted, listed(), hasUnsentChanges()]).toEqual([0, [], false])
})

test('a notebook and a document that were made are no failure because the answer was lost', async () => {
  const lost = { ...FAILURE, isCarriedOut: true }
  cloud.tell('/note-api/noteBook/create', lost)
  cloud.tell('/note-api/document/create', lost)
  await createNoteBookService({ name: 'Work' })
  // The listener is there before the file is created, so the event can't be missed.
  const ended = new Promise((resolve) => eventBus.once(documentFacade.event.create_end, resolve))
  await documentFacade.createFile({ type: 'drop', files: [new File(['x'], 'a.txt')] })
  // A single stored document shows that the lost answer didn't lead to a second attempt that made
  // a copy.
  expect([await ended, cloud.documents.stored.size]).toEqual([true, 1])
  expect(await fetchNoteBookList()).toMatchObject([{ name: 'Work' }])
})

test.each([
  ['got a newer format', { syncProtocolVersion: 101 }, { syncProtocolVersion: 100 }],
  ['been encrypted', { encryptType: 1 }, { encryptType: 0 }],
])(
  'an edit of a note that has %s elsewhere is kept here, and merged in once the note takes it',
  async (_, change, end) => {
    await openStored()
    await type('<p>old</p><p>mine</p>')
    cloud.notes.write({ guid: 'n', content: '<new-element/>', ...change })
    warning.mockClear()
    await doSaveAllService()
    await doSaveAllService()
    expect(inCloud()).toMatchObject({ content: '<new-element/>', ...change })
    // Two saves but one warning: the refusal is told once, while the edit goes on waiting.
    expect([warning.mock.calls.length, hasUnsentChanges()]).toEqual([1, true])
    expect(localData.unsavedEdit('n')).toMatchObject({ content: '<p>old</p><p>mine</p>' })
    // The note takes edits again, and its text still contains the paragraph 'old' from which the
    // waiting edit started, so both sides fit together.
    cloud.notes.write({ guid: 'n', content: '<p>theirs</p><p>old</p>', ...end })
    await getLastestSyncData()
    await doSaveAllService()
    expect(inCloud()!.content).toMatch(/<p>theirs<\/p><p>old<\/p><p>mine<\/p>$/)
  },
)

test('once the user has seen a refused edit, the note is as the cloud has it', async () => {
  await openStored()
  await type('mine')
  cloud.notes.write({ guid: 'n', content: 'theirs', encryptType: 1 })
  await doSaveAllService()
  // Giving up the edit removes it from the waiting ones, so the next save brings 'theirs' in and
  // has nothing to send.
  localData.forgetEdit('n')
  await doSaveAllService()
  expect([inCloud()!.content, hasUnsentChanges()]).toEqual(['theirs', false])
})

test('the open note is brought up to date before the next key', async () => {
  await openStored()
  globalThis.$editor = {} as never
  cloud.notes.write({ guid: 'n', content: 'theirs' })
  await getLastestSyncData()
  // Text that comes from the cloud is no edit: `dirty` stays 0, or it would be sent straight back.
  expect(store.currentNote).toMatchObject({ content: 'theirs', needUpdate: true, dirty: 0 })
})

test('the note that the user comes back to takes in what was written elsewhere, with the edit that waits', async () => {
  await openStored()
  globalThis.$editor = {} as never
  cloud.notes.write({ guid: 'n', content: '<p>milk two litres</p>' })
  await refreshOpenNote()
  expect(store.currentNote).toMatchObject({ content: '<p>milk two litres</p>', needUpdate: true, dirty: 0 })
  // This edit starts from the text just taken in. That makes 'bread' the only change here and
  // 'tea' the only one there, and both are kept.
  await type('<p>milk two litres and bread</p>')
  cloud.notes.write({ guid: 'n', content: '<p>milk two litres</p><p>tea</p>' })
  // An upload that is under way is no news.
  await Promise.all([doSaveAllService(), refreshOpenNote()])
  expect(inCloud()!.content).toMatch(/<p>milk two litres and bread<\/p><p>tea<\/p>$/)
  expect([store.currentNote.content, hasUnsentChanges()]).toEqual([inCloud()!.content, false])
})

test('a pull after a push brings what was changed elsewhere before it, and undoes no later edit', async () => {
  await openStored()
  // Written before the push, so its number is lower than those the push gets. If the push moved
  // the count past it, no pull would ever bring this note.
  cloud.notes.write({ guid: 'elsewhere' })
  await type('mine')
  await addTagToLocalData({ guid: 'n' }, 'one')
  await doSaveAllService()
  // The rename comes after the upload. The pull may bring the tag as 'one' again, and must not
  // undo the new name.
  await updateTagName('n', localData.tags[0]!.guid, 'renamed')
  await getLastestSyncData()
  expect(listed()).toEqual(['n', 'elsewhere'])
  expect(store.currentNote).toMatchObject({ content: 'mine', tags: [{ name: 'renamed' }] })
})

test("an edit is kept after the notebook's next page was loaded, and goes to the bin with its note", async () => {
  await openStored()
  // Loading another page changes the cached list, which must not drop the marks of the waiting
  // edit made next.
  await fetchNoteListForNoteBookService({ guid: '0', pageNum: 2 })
  await type('last words')
  await deleteNoteService(['n'])
  // The last words were still unsent when the note was deleted, so they have to be uploaded along
  // with the deletion.
  expect(inCloud()).toMatchObject({ deleted: 0, content: 'last words' })
})

test('notebooks, moves and deletes keep the update count', async () => {
  await openStored()
  const notebook = await createNoteBookService({ name: 'Work' })
  await updateNoteService(['n'], notebook.guid)
  expect(await fetchNoteBookList()).toMatchObject([{ name: 'Work', count: 1 }])
  await type('after the move')
  await doSaveAllService()
  // The notebook goes but its note doesn't: it is found in notebook '0' afterwards.
  await expungeNoCascadeService(notebook)
  await deleteNoteService(['n'])
  expect(inCloud()).toMatchObject({ noteBookGuid: '0', deleted: 0, content: 'after the move' })
  // Each of these requests raises the cloud's count. The page has to end at the same number, so
  // that its own changes don't come back as news.
  expect(getLastUpdateCount()).toBe(cloud.notes.records.updateCount)
})

test('the reply to a plain update leaves nothing to push', async () => {
  await openStored()
  await type('sent')
  // The upload is sent by hand and its reply passed on, which alone has to mark the edit as
  // delivered. The save that follows then makes no request to `PUSH`.
  saveSyncUpdateDataToLocalData((await syncApi.updateSync(getSyncUpdateDataFromLocalData().updateData))!)
  await doSaveAllService()
  expect([inCloud()!.content, requestsTo(PUSH)]).toEqual(['sent', []])
  expect(getLastUpdateCount()).toBe(cloud.notes.records.updateCount)
})

test("the account's note settings start at 0, are stored, and fall back when they are unreadable", async () => {
  expect(await getDefaultNoteUserInfo()).toEqual({ defaultVireZuzaed: 0, defaultTodoPopover: 0 })
  await noteApi.updateNoteUserInfo({ defaultVireZuzaed: 1, defaultTodoPopover: 1 })
  expect(await getDefaultNoteUserInfo()).toEqual({ defaultVireZuzaed: 1, defaultTodoPopover: 1 })
  // What cannot be parsed is not treated like settings that were never stored: it gives 1 and 2
  // instead of 0 and 0.
  cloud.notes.config = '{'
  expect(await getDefaultNoteUserInfo()).toEqual({ defaultVireZuzaed: 1, defaultTodoPopover: 2 })
})

test('a wrong password is refused, and an export comes back as a file', async () => {
  expect(await noteBookApi.checkAccountPassword({ password: cloud.notes.password })).toBe(true)
  await expect(noteBookApi.checkAccountPassword({ password: 'guess' })).rejects.toMatchObject({ code: 50_400 })
  expect(await (await noteExport('html', 'n', '<p>笔记</p>')).text()).toContain('<p>笔记</p>')
})

test('a handwriting note opens as its pages', async () => {
  cloud.notes.write({ guid: 'n', type: 100, title: 'a<b' })
  cloud.notes.records.put('resources', { guid: 'r', noteGuid: 'n', mime: 'hdw', resourceKey: 'key' })
  await showList()
  await openNote('n')
  // The pages come from the archive of the `DownloadFile` mock: orientation 1 and one page 'p1'
  // with a blob address. The title is escaped, so 'a<b' can't break the element.
  expect(store.currentNote.hdwContent).toMatch(
    /^<qnote-title qnotetype="100" orientation="1" guid="n">a&lt;b<\/qnote-title><qnote-hdw name="p1" src="blob:/,
  )
})

// 60_002 is the one of these two codes that leads to another attempt, and after four requests it
// is given up. With code 1 the first refusal is final.
test.each([
  [60_002, 4],
  [1, 1],
])('a migration refused with %d is asked for %d times', async (code, times) => {
  // As many refusals as requests are expected, so with code 1 a second request would get an
  // ordinary answer and show up in the count.
  cloud.tell('/note-api/migrate/submit', ...Array.from({ length: times }, () => ({ body: { code } })))
  await migrateService()
  expect(requestsTo('/note-api/migrate/submit')).toHaveLength(times)
})
