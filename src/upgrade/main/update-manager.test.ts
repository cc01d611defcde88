/*
 * Drives the update manager from both sides: messages are delivered as if a page had sent them,
 * and a local cloud answers the requests for the feed and the installer. What the manager sends
 * back is collected in `sent`, what it stores lies in a temporary data folder, and a recorder
 * script notes how the installer would have been started. The tests follow the path from check to
 * download to installation, then the ways in which each step can fail, and last an installation
 * that is postponed to the next start. Setup and teardown rebuild the manager, the cloud and the
 * folder around each test.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { getAppVersion } from '@/base/common/build'
import { memoryBackend, setStorageBackend, Storage } from '@/base/common/storage'
import { app } from '@/platform/main/app'
import { deliver, removeAllListeners, type PageHandle } from '@/platform/main/channels'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { isNewer } from '@/platform/main/updater/feed'
import { cloudAnswers, startCloud, type StandInCloud } from '../../../stand-ins/cloud'
import { windowsFeed } from './feeds'
import { UpdateManager } from './update-manager'

const { CHECK_FOR_UPDATE, DOWNLOAD_UPDATE, STOP_DOWNLOAD, CONFIRM_UPDATE } = UPDATE_MESSAGE_ENUM
const FEED = '/version/upgrade/detail/windows'
const DOCUMENT = `${FEED}/latest.json`
const INSTALLER = 'Tolvane-Setup-2.0.0.exe'

let cloud: StandInCloud
let data: string
let manager: UpdateManager
let sent: [channel: string, payload?: unknown][]
/**
 * Reads `sent` at each call, so messages go to the new list after `ask` has replaced it.
 */
const page = { send: (...message: (typeof sent)[number]) => sent.push(message) } as unknown as PageHandle
const openWindows = vi.fn()
/**
 * Quitting does nothing here, else it would end the test run; the tests only look at whether it
 * was called.
 */
const quit = vi.spyOn(app, 'quit').mockImplementation(() => {})

const pending = (...name: string[]) => join(data, 'halvorn', 'updates', 'pending', ...name)
/**
 * Throws until the recorder has written its file, so it is polled and not called once.
 */
const started = () => JSON.parse(readFileSync(join(data, 'started'), 'utf8'))
/**
 * Progress messages may come in any number before an answer, so they don't count as one.
 */
const answers = () => sent.filter(([channel]) => channel !== 'UPDATE_PROCESS')

/** Sends a page's message, and returns the answer. */
async function ask(channel: string) {
  // Emptied first, else the answer to an earlier message would be returned at once.
  sent = []
  deliver(page, channel, [])
  return vi.waitUntil(() => answers()[0])
}

/**
 * The answer to the check is awaited but dropped; the caller gets that of the download.
 */
async function download() {
  await ask(CHECK_FOR_UPDATE)
  return ask(DOWNLOAD_UPDATE)
}

beforeEach(async () => {
  cloud = await startCloud()
  cloud.updates.offer = 'optional'
  data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const recorder = join(data, 'recorder.cjs')
  // The first two arguments are Node and the script itself; the rest is the command that the
  // manager wanted to run.
  writeFileSync(recorder, "require('fs').writeFileSync(__dirname + '/started', JSON.stringify(process.argv.slice(2)))")
  vi.stubEnv('TOLVANE_HELPER_STAND_IN', recorder)
  vi.stubEnv('TOLVANE_CLOUD_STAND_IN', cloud.url)
  vi.stubEnv('TOLVANE_DATA', data)
  vi.stubGlobal('__log', { info() {}, error() {} })
  // Clears the recorded calls only: `quit` keeps doing nothing.
  vi.clearAllMocks()
  setStorageBackend(memoryBackend())
  vi.stubGlobal('__mainWindow', { page, isDestroyed: () => false })
  // An instance of its own instead of the shared one, so that no found release or running download
  // passes from test to test.
  manager = new UpdateManager()
  manager.checkUpdate({
    openWindows,
    services: { setRelaunchflags() {}, setKillServiceflags() {}, setRestartNowflags() {} },
  })
})
afterEach(async () => {
  // Listeners left behind would let the managers of earlier tests react to the next test's
  // messages.
  for (const channel of [CHECK_FOR_UPDATE, DOWNLOAD_UPDATE, STOP_DOWNLOAD, CONFIRM_UPDATE] as const)
    removeAllListeners(channel)
  await cloud.stop()
  // Retries, because a file that a process still holds can't be removed at once on Windows.
  rmSync(data, { recursive: true, force: true, maxRetries: 5 })
})

test('a release is found, downloaded and installed, and the terminal is told why the program ends', async () => {
  const print = vi.spyOn(console, 'log').mockReturnValue()
  cloud.updates.offer = 'none'
  expect(await ask(CHECK_FOR_UPDATE)).toMatchObject(['APP_UPDATE_MESSAGE', { test: false }])
  cloud.updates.offer = 'optional'
  const release = cloud.updates.release()
  expect(await ask(CHECK_FOR_UPDATE)).toEqual(['UPDATE_MESSAGE', { test: true, info: release }])

  const info = { ...release, downloadedFile: pending(INSTALLER) }
  expect(await ask(DOWNLOAD_UPDATE)).toEqual(['DOWNLOADED', { info, falg: true }])
  // The message just before the answer: progress has reached the full size by then.
  expect(sent.at(-2)).toEqual(['UPDATE_PROCESS', { total: release.files.size, transferred: release.files.size }])
  expect(cloud.requests.at(-1)!.headers).toMatchObject({
    'brolane-version': getAppVersion(),
    pcdeviceid: expect.any(String),
  })
  // The note beside the installer keeps the hash and the name under which it was downloaded.
  const note = JSON.parse(readFileSync(pending('update-info.json'), 'utf8'))
  expect(note).toEqual({ sha512: release.sha512, fileName: INSTALLER })

  // Delivered without waiting for an answer: the recorded command and the call of `quit` show the
  // success.
  deliver(page, CONFIRM_UPDATE, [])
  await expect.poll(started).toEqual(['elevate.exe', pending(INSTALLER), '--updated'])
  await vi.waitFor(() => expect(print).toHaveBeenCalledWith(expect.stringContaining('installer')))
  expect(quit).toHaveBeenCalled()
})

// "eu1" and no room at all both end at the fallback of `windowsFeed`, the Asian server.
test.each([
  ['in', 'upgrade-in'],
  ['ru', 'upgrade-ru'],
  ['eu1', 'upgrade-sg'],
  [undefined, 'upgrade-sg'],
])('the room %s has its feed on %s', (room, host) => expect(windowsFeed(room)).toContain(`//${host}.`))

// The processor is pretended to be x64 in all rows, as an Intel build also sees it on an ARM Mac,
// so only the kernel's text can tell them apart. If `uname` fails, the Intel feed is asked.
test.each([
  ['Darwin RELEASE_ARM64_T8112', '/mac/arm64/latest.json'],
  ['Darwin RELEASE_X86_64', '/mac/latest.json'],
  [new Error('no uname'), '/mac/latest.json'],
])('a Mac that says %s asks %s', async (uname, document) => {
  const undo = [pretend({ platform: 'darwin', arch: 'x64' }), answerCommand('uname', uname)]
  // Undone even if the check fails, else the later tests would run as on a Mac.
  await ask(CHECK_FOR_UPDATE).finally(() => undo.forEach((step) => step()))
  expect(cloud.requests[0]!.path).toBe(`/version/upgrade/detail${document}`)
})

// No document counts as a network error; one that arrives but can't be used is an error of the
// feed.
test.each([
  ['gone', 'UPDATE_NETWORK_ERR'],
  ['broken', 'LATEST_YML_ERR'],
  ['html', 'LATEST_YML_ERR'],
] as const)('a feed that is %s gives %s', async (answer, channel) => {
  cloud.tell(DOCUMENT, cloudAnswers[answer])
  expect(await ask(CHECK_FOR_UPDATE)).toEqual([channel])
})

// Refused are paths that climb out of the folder, name a drive or end as a folder, the name of the
// note that lies beside the installer, and an address over plain HTTP.
test.each(['../up.exe', '..\\..\\up.exe', 'C:up.exe', 'folder/', 'update-info.json', 'http://plain.example/up.exe'])(
  'a release at %s is refused',
  async (path) => {
    cloud.tell(DOCUMENT, { body: { ...cloud.updates.release(), path } })
    expect(await ask(CHECK_FOR_UPDATE)).toEqual(['LATEST_YML_ERR'])
  },
)

// Parts compare as numbers, so 10 is above 5 although "10" sorts before "5" as text; a trailing
// zero makes no newer version.
test.each([
  ['1.0.10', true],
  ['1.0.5.0', false],
  ['0.99.99', false],
])('is %s newer than 1.0.5? %s', (version, isIt) => {
  expect(isNewer(version, '1.0.5')).toBe(isIt)
})

const INSTALLER_BYTES = 3 * 1024 * 1024
/** An answer of which only this much arrives. */
const unfinished = (bytes: number) => ({
  body: Buffer.alloc(bytes),
  headers: { 'content-length': String(9 * INSTALLER_BYTES) },
})

test.each([
  ['has other bytes', { body: Buffer.from('other') }, 'UPDATE_SHA512'],
  // The rest never comes: the download ends before it.
  ['is larger than the release', unfinished(INSTALLER_BYTES + 1), 'UPDATE_SHA512'],
  ['breaks off', { body: 'half', headers: { 'content-length': '99', connection: 'close' } }, 'UPDATE_NETWORK_ERR'],
])('a download that %s leaves no file, and can be tried again', async (_how, answer, channel) => {
  cloud.tell(`${FEED}/${INSTALLER}`, answer)
  expect(await download()).toEqual([channel])
  expect(readdirSync(pending())).toEqual([])
  // Succeeds without another check: a failed download leaves the found release in place, and the
  // answer set above served one request only.
  expect((await ask(DOWNLOAD_UPDATE))[0]).toBe('DOWNLOADED')
})

test('a download that stalls shows how far it has come, and a check that fails meanwhile is not told as its end', async () => {
  await ask(CHECK_FOR_UPDATE)
  const half = INSTALLER_BYTES / 2
  cloud.tell(`${FEED}/${INSTALLER}`, unfinished(half))
  deliver(page, DOWNLOAD_UPDATE, [])
  // The answer's header promises nine times the size, yet the total is 3 MiB: it comes from the
  // release, not from the header.
  await expect.poll(() => sent.at(-1)).toEqual(['UPDATE_PROCESS', { total: INSTALLER_BYTES, transferred: half }])
  cloud.tell(DOCUMENT, cloudAnswers.gone)
  const error = vi.spyOn(__log, 'error')
  deliver(page, CHECK_FOR_UPDATE, [])
  await vi.waitFor(() => expect(error).toHaveBeenCalled())
  // The one answer is that of the first check. The failed check shows in the log alone, as the
  // page would take an error for the end of its download.
  expect(answers()).toHaveLength(1)
  deliver(page, STOP_DOWNLOAD, [])
})

test('a cancelled download reports nothing, and the next one may follow at once', async () => {
  await ask(CHECK_FOR_UPDATE)
  cloud.tell(`${FEED}/${INSTALLER}`, cloudAnswers.silence)
  deliver(page, DOWNLOAD_UPDATE, [])
  // The feed's document and the installer: with the second request the download is under way when
  // it is stopped.
  await vi.waitUntil(() => cloud.requests.length === 2)
  deliver(page, STOP_DOWNLOAD, [])
  // A report of the cancellation would come first in the list and be returned here instead.
  expect((await ask(DOWNLOAD_UPDATE))[0]).toBe('DOWNLOADED')
})

test('a leftover update process is ended before a download', async () => {
  // The list has the name in capitals and the call below in small letters: the case doesn't matter
  // in the comparison.
  const taskkill = vi.fn(() => '')
  const undo = [answerCommand('tasklist', '"2.0.EXE","77"'), answerCommand('taskkill', taskkill)]
  await download().finally(() => undo.forEach((step) => step()))
  expect(taskkill).toHaveBeenCalledWith(['/im', '2.0.exe', '/f'])
})

test('the program stays when the installer has changed, is refused or can not be started', async () => {
  await download()
  const refusal = join(data, 'refusal.cjs')
  writeFileSync(refusal, 'process.exit(1)')
  // The installer is downloaded once and confirmed three times in this test, so a failed start has
  // to leave it where it is.
  for (const elevation of [refusal, '']) {
    vi.stubEnv('TOLVANE_HELPER_STAND_IN', elevation)
    expect(await ask(CONFIRM_UPDATE)).toEqual(['OTHER_ERRR', expect.stringContaining('elevate.exe')])
  }
  // Changed after the download had been checked: the hash is compared again right before the
  // installation.
  writeFileSync(pending(INSTALLER), 'other')
  expect(await ask(CONFIRM_UPDATE)).toEqual(['UPDATE_SHA512'])
  expect(quit).not.toHaveBeenCalled()
})

/**
 * Plays a user who postpones: downloads, stores the marks that the next start looks for, takes the
 * window away, lets `meanwhile` change something, and then does what the start does.
 */
async function startAfterPostponing(meanwhile = () => {}) {
  await download()
  Storage.setItem('updateDir', { updateDir: pending(INSTALLER) })
  Storage.setItem('closeAfterUpdate', { closeAfterUpdate: 1 })
  vi.stubGlobal('__mainWindow', undefined)
  meanwhile()
  await manager.downloadNotInstalled()
  const stored = { ...Storage.getItem('updateDir'), ...Storage.getItem('closeAfterUpdate') }
  // Both marks are reset whatever comes of it, so an installation that fails isn't tried again at
  // each start.
  expect(stored).toEqual({ updateDir: '', closeAfterUpdate: 0 })
  return { hasQuit: quit.mock.calls.length > 0, hasWindows: openWindows.mock.calls.length > 0 }
}

test('a postponed installation runs at the next start, which says why it ends', async () => {
  const print = vi.spyOn(console, 'log').mockReturnValue()
  expect(await startAfterPostponing()).toEqual({ hasQuit: true, hasWindows: false })
  expect(print).toHaveBeenCalledWith(expect.stringContaining('installer'))
  // Started with one argument more than an installation that the page confirms: `--force-run`.
  await expect.poll(started).toEqual(['elevate.exe', pending(INSTALLER), '--updated', '--force-run'])
})

// The first three rows change what the feed says, the last two what lies on the disk. In each the
// program opens its windows instead of quitting.
test.each([
  ['the feed is down', () => cloud.tell(DOCUMENT, cloudAnswers.gone)],
  ['the release was withdrawn', () => void (cloud.updates.offer = 'none')],
  ['another release has come', () => cloud.tell(DOCUMENT, { body: { ...cloud.updates.release(), path: '3.exe' } })],
  ['the installer has changed', () => writeFileSync(pending(INSTALLER), 'other')],
  ['its note is damaged', () => writeFileSync(pending('update-info.json'), '{')],
])('a postponed installation is dropped when %s', async (_when, meanwhile) => {
  expect(await startAfterPostponing(meanwhile)).toEqual({ hasQuit: false, hasWindows: true })
})

test('what the check for a postponed installation finds is announced once there is a window', async () => {
  vi.stubGlobal('__mainWindow', undefined)
  await manager.downloadNotInstalled()
  vi.stubGlobal('__mainWindow', { page, isDestroyed: () => false })
  // An ordinary check answers this offer with UPDATE_MESSAGE, so the other channel shows that the
  // first message is the finding kept from the start.
  expect(await ask(CHECK_FOR_UPDATE)).toMatchObject(['APP_UPDATE_MESSAGE', { test: true }])
})
