/** A page's way through the built program to the album's database, its files and the sync service. */
import { mkdtempSync, readFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { EditedRow, ListPage } from '@/album/common/requests'
import { PORTS } from '@/base/common/ports'
import { makeDatabases } from '../stand-ins/databases'
import { startSyncService } from '../stand-ins/sync-service'
import { Program } from './program'

interface Page {
  hybridBridgeAsync(name: string, data: unknown): Promise<unknown>
}

test('a video is copied into an album, and the sync service gives it its cloud id', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'brolane', 'database')
  // The databases must exist before the service and the program start, as both work on this
  // folder.
  makeDatabases(folder)
  const service = await startSyncService(PORTS.syncService, folder)
  onTestFinished(() => service.stop())
  const customSavePath = await service.album.fill(data)
  const program = await Program.start({ data })
  // Hooks registered this way run in reverse order, so the program stops before the service it
  // talks to.
  onTestFinished(() => program.stop())

  const call = async <T>(method: string, request: unknown) =>
    (await program.page.evaluate(
      (name, argument) => (globalThis as never as Page).hybridBridgeAsync(name, argument),
      `album/${method}`,
      request,
    )) as T
  // Database methods take their request as JSON text inside another request, whereas the other
  // methods take it as it is.
  const run = <T>(methodName: string, request: unknown) =>
    call<T>('runDataBaseMethod', { methodName, data: JSON.stringify(request) })
  const videos = async () => (await run<ListPage>('getAlbumList', { navType: 3, pageNum: 1, pageSize: 100 })).fileList

  await run('setSaveDir', data)
  const sourceMetaIdList = await videos()
  const target = { destFolderId: 'folder-200', clientPath: '/Trip', clientBucketId: 200 }
  // Copying takes two steps: this one makes the rows, and `copysData` below needs them to copy the
  // files.
  const { updateData } = await run<{ updateData: EditedRow[] }>('copyMetas', { ...target, sourceMetaIdList })
  expect(await call('copysData', { updateData, customSavePath })).toBeUndefined()
  // The folder comes from the target's `clientPath`, and the file keeps its name.
  const path = `${customSavePath}/Trip/VID_1.mp4`
  expect(readFileSync(path)).toEqual(readFileSync(sourceMetaIdList[0]!.filePath))
  expect(await call('getVideoMetadata', { path })).toMatchObject({ date: { width: 320, duration: 1 } })
  expect(await call('getLocalFileStatInfo', { filePath: path })).toMatchObject({ stat: { type: 'video/mp4' } })

  const command = { moduleId: 0, cmd: 'COPY_PIC', taskId: 0, recordIdTable: [updateData[0]!._id] }
  expect(await call('triggerOperateMessage', command)).toEqual({ msg: '通知完成' })
  // The reply above only says that the service was notified. The id arrives later, so the list is
  // polled until its first video has one of 36 hex digits and dashes.
  await expect.poll(async () => (await videos())[0]!.metaId).toMatch(/^[\da-f-]{36}$/)
})
