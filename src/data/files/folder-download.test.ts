/*
 * Checks the list download against an in-memory disk: the mocked file layer records each written
 * path in a set, and the bus listeners collect percentages and the end event in order. Both are
 * emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import type { JobOptions } from '@/platform/files'
import { cancelDownload, DOWNLOAD_CANCELLED, downloadFiles } from './folder-download'

/**
 * Hoisted because the mock's factory, which uses it, runs before the module's ordinary statements.
 */
const disk = vi.hoisted(() => new Set<string>())

// An address with "stall" never answers; every other one gives as many bytes as it declares.
vi.mock('@/platform/files', () => ({
  makeFolder: async () => {},
  remove: async (path: string) => disk.delete(path),
  async download(url: string, path: string, { signal, onProgress }: Required<JobOptions>) {
    // Rejects with the abort's reason, so the caller gets the very string passed to `abort`.
    if (url.includes('stall')) await new Promise((_, reject) => (signal.onabort = () => reject(signal.reason)))
    const size = Number(new URL(url).searchParams.get('size'))
    onProgress({ loaded: size, total: size })
    disk.add(path)
    return { size }
  },
}))

let heard: unknown[]
eventBus.on(EVENT_BUS_ENUM.FILE_DOWNLOAD_PROGRESS, (percent) => heard.push(percent))
eventBus.on(EVENT_BUS_ENUM.FILE_DOWNLOAD_END, () => heard.push('end'))
beforeEach(() => {
  heard = []
  disk.clear()
})

const address = (name: string, size = 100) => `http://phone/file?filename=${name}&size=${size}`

test('progress counts over the whole list, and no name leads out of the folder', async () => {
  const download = { dirPath: '/to', fileList: [address('a'), address('../../b', 300)] }
  await downloadFiles(download)
  // The dialog also cancels when the phone leaves afterwards.
  cancelDownload(download)
  // The first file gives 100 of 400 bytes, so 25; the second adds 300, so 100. The late cancel
  // adds nothing, since no download is running by then.
  expect(heard).toEqual([25, 100, 'end'])
  expect([...disk]).toEqual(['/to/a', '/to/b'])
})

test('a cancelled download deletes what it has written, and spares the files that it never touched', async () => {
  disk.add('/to/mine')
  const download = { dirPath: '/to', fileList: ['a', 'stall', 'mine'].map((name) => address(name)) }
  const running = downloadFiles(download)
  // Cancelling now hits the stalled second file, so the third, `mine`, is never begun.
  await vi.waitUntil(() => disk.has('/to/a'))
  cancelDownload(download)
  await expect(running).rejects.toBe(DOWNLOAD_CANCELLED)
  expect([[...disk], heard.at(-1)]).toEqual([['/to/mine'], 'end'])
})
