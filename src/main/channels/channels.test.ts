/*
 * Runs the file and upload channels against a local HTTP server, real files on disk and a test
 * window that records what it is sent. The handlers are registered once; each test then plays the
 * page with `window.tell` and reads the answers from `window.sent`. One window serves as both
 * asking page and main window, so messages to either land in the same list. Sent messages and
 * received requests are cleared before each test, but the server's `answer` and the recorded drags
 * carry over.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { shown } from '@/platform/main/shown'
import { setWindowMaker, type AppWindow } from '@/platform/main/windows'
import { openTestWindow } from '../testing/window'
import { answerForFiles } from './files'
import { answerForUploads } from './phone-upload'

const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
const file = join(folder, 'app.apk')
/**
 * Never created, so it stands for a file that has gone.
 */
const missing = join(folder, 'missing')
const window = Object.assign(openTestWindow(), { id: 1 })
const drags: string[][] = []
Object.assign(window.page, { startDrag: (files: string[]) => drags.push(files) })
let phone: Server
/**
 * The server reads this at each request, so a test changes the phone's reply by assigning another
 * object.
 */
let answer = { status: 200, body: '{"code":"0000"}' }
let received: string[] = []

beforeAll(async () => {
  vi.stubGlobal('__log', { info() {}, error() {} })
  for (const name of ['DISPLAY', 'WAYLAND_DISPLAY']) vi.stubEnv(name, '')
  vi.stubGlobal('__mainWindow', window)
  setWindowMaker({ open: () => window as never as AppWindow, all: () => [window as never as AppWindow] })
  // More than one chunk of a file stream, which reads 65,536 bytes at a time by default: three
  // full chunks and 3,392 bytes.
  writeFileSync(file, 'x'.repeat(200_000))
  answerForFiles()
  answerForUploads()
  phone = createServer(async (request, response) => {
    // Takes in the body but never responds, which keeps an upload pending until it is aborted.
    if (request.url === '/silent') return void request.resume()
    received.push(`${request.headers['content-type']} ${Buffer.concat(await request.toArray()).length}`)
    response.writeHead(answer.status, { 'content-type': 'application/json' }).end(answer.body)
  })
  // Port 0 lets the system pick a free port; `upload` asks the server which one it got.
  await new Promise<void>((resolve) => phone.listen(0, resolve))
})
beforeEach(() => {
  // Emptied in place because the window keeps writing to this same array.
  window.sent.length = 0
  received = []
})
afterAll(() => {
  // The upload that isn't called off still holds its connection, and `close` alone would wait for
  // it.
  phone.closeAllConnections()
  phone.close()
})

const upload = (path: string, source = file) =>
  window.tell('UPDATE_FILE_GET_PROGRESS', `http://127.0.0.1:${(phone.address() as AddressInfo).port}${path}`, source)
/**
 * Progress is left out, since the number of those messages depends on how the file is cut into
 * chunks.
 */
const answers = () => window.sent.filter(([channel]) => channel !== 'UPDATE_FILE_PROGRESS')

test('an upload tells how far it is, and what the phone says in the end', async () => {
  upload('/upload/install-apk?apk_name=app.apk')
  await expect.poll(answers).toEqual([['UPDATE_FILE_SUCCESS', { code: '0000' }]])
  expect(received).toEqual(['application/vnd.android.package-archive 200000'])
  // The last progress message comes right before the success and counts the whole file.
  expect(window.sent.at(-2)).toEqual(['UPDATE_FILE_PROGRESS', { bytesReceived: 200_000 }])

  answer = { status: 500, body: '{"code":"1"}' }
  upload('/upload/install-apk')
  await expect.poll(() => answers().at(-1)).toEqual(['UPDATE_FILE_ERROR', { code: '1' }])
  // Here reading the file fails, so the page gets the error itself and not a reply from the phone.
  upload('/upload/install-apk', missing)
  await expect.poll(() => answers().at(-1)).toEqual(['UPDATE_FILE_ERROR', expect.objectContaining({ code: 'ENOENT' })])
})

test('only the latest of two uploads is called off', async () => {
  upload('/silent')
  upload('/silent')
  await expect.poll(() => window.sent.length).toBeGreaterThan(1)
  window.tell('UPDATE_FILE_ABORT')
  await expect.poll(answers).toEqual([['UPDATE_FILE_ABORT_SUCCESS']])
  // The latest upload is already aborted, so this must add nothing; the 50 ms give a stray answer
  // time to show up.
  window.tell('UPDATE_FILE_ABORT')
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(answers()).toHaveLength(1)
})

test('missing files are reported and the others dragged', () => {
  window.tell('ON_DRAG_START', [missing, file], 'data:')
  window.tell('ON_DRAG_START', [missing], 'data:')
  const result = { isExistFailFile: true, failFileList: [missing] }
  expect(window.sent).toEqual([
    ['ON_DRAG_END', result],
    ['ON_DRAG_END', result],
  ])
  // Two drags were asked for but one started: with only missing files, `startDrag` isn't called.
  expect(drags).toEqual([[file]])
})

test('the chosen paths go to the page that asked, and to the main window also when there are none', async () => {
  window.tell('OPEN_DIRECTORY_DIALOG', 'openFile')
  shown.dialogs[0]!.answer([file])
  await expect
    .poll(() => window.sent)
    .toEqual([
      ['SELECTED_ITEM', file],
      ['FILE_CANCEL', [file]],
    ])
  window.tell('OPEN_DIRECTORY_DIALOG', 'openDirectory')
  shown.dialogs[0]!.answer(undefined)
  // The first two messages belong to the choice above. A cancelled dialog adds just one, without
  // `SELECTED_ITEM`.
  await expect.poll(() => window.sent.slice(2)).toEqual([['FILE_CANCEL', undefined]])
})

test('a file that is not there is not shown in its folder', async () => {
  window.tell('OPEN_PC_FILE', missing)
  await expect.poll(() => window.sent).toEqual([['OPEN_PC_FILE_FAILED', missing]])
  window.tell('OPEN_PC_FILE', file)
  await expect.poll(() => shown.opened).toEqual([folder])
})
