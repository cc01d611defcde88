/** For tests: the sample album in a folder of its own, and the album's bridge as a page would call it. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, vi } from 'vitest'
import type { BridgeData } from '@/base/common/bridge'
import { fakeLogByWeb } from '@/base/common/log'
import { databaseFolder } from '@/data/main/sqlite-database'
import { appPaths } from '@/platform/main/app-paths'
import { insertRow, openAlbumDatabase } from '../../../../stand-ins/sync-service/album-tables'
import { addSampleAlbum } from '../../../../stand-ins/sync-service/sample-album'
import type { AlbumRow } from '../../common/rows'
import { albumBridge, startAlbum } from '../../main/bridge'
import { createAlbumDao } from '../../main/dao/album-dao'
import { AlbumDatabase } from '../../main/dao/album-database'

/**
 * Each test starts with: 1 IMG_1, 2 IMG_2, 3 to 5 a burst, 6 a video and 7 the recycled IMG_3 on the camera (bucket 100),
 * and 8 another IMG_1 in the album "Trip" (bucket 200).
 */
export function testAlbum() {
  const root = mkdtempSync(join(tmpdir(), 'album-'))
  const files = join(root, 'files')
  vi.stubEnv('TOLVANE_DATA', root)
  vi.stubGlobal('__log', fakeLogByWeb())
  for (const folder of [databaseFolder(), appPaths.userData]) mkdirSync(folder, { recursive: true })
  const database = openAlbumDatabase(databaseFolder())
  const shared = new AlbumDatabase()
  const dao = createAlbumDao(shared)
  const bridge = albumBridge(async () => {}, shared)

  beforeEach(async () => {
    rmSync(files, { recursive: true, force: true })
    for (const table of ['AlbumFront', 'AlbumFolder', 'AlbumLocal', 'sqlite_sequence'])
      database.exec(`DELETE FROM ${table}`)
    await addSampleAlbum(database, `${files}/Album`)
    await dao.setSaveDir(files)
    for (const edit of shared.pending.all()) shared.pending.confirm(edit)
    shared.pending.confirmTold(shared.pending.untold())
  })

  afterAll(() => {
    database.close()
    try {
      rmSync(root, { recursive: true, force: true })
    } catch {
      // Windows removes no file that the database thread has open.
    }
  })

  return {
    dao,
    database,
    files,
    saveDir: `${files}/Album`,
    insert: (row: Parameters<typeof insertRow>[2], table = 'AlbumFront') => insertRow(database, table, row),
    row: (id: number) => ({ ...database.prepare('SELECT * FROM AlbumFront WHERE _id = ?').get(id) }) as AlbumRow,

    /** What the program does with the album at its next start. Resolves with its commands to the sync service. */
    async startAgain() {
      const commands: [cmd: string, ids?: unknown[]][] = []
      await startAlbum(async ({ cmd, recordIdTable }) => void commands.push([cmd, recordIdTable]))
      return commands
    },

    /** Resolves with all replies to the call. */
    async call<M extends keyof typeof bridge>(method: M, data: BridgeData<`album/${M}`>, onReply?: () => void) {
      const replies: unknown[] = []
      const handler = bridge[method] as (data: unknown, reply: (answer: unknown) => void) => unknown
      await handler(data, (answer) => {
        replies.push(answer)
        onReply?.()
      })
      return replies
    },
  }
}
