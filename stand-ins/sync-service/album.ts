/** The module "album": `npm run stand-in sync-service album` brings a small album down, and edits are "uploaded". */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { Commands } from '../control-route.ts'
import { openAlbumDatabase } from './album-tables.ts'
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'
import { addSampleAlbum } from './sample-album.ts'

const ALBUM = 0
/** The commands that announce items which the cloud doesn't know yet. */
const NEW_ITEMS = ['ADD_PIC', 'COPY_PIC', 'MOVE_PIC']

export class AlbumModule implements SyncModule {
  private readonly host: SyncHost

  readonly commands: Commands = { album: (folder) => this.fill(folder) }

  constructor(host: SyncHost) {
    this.host = host
  }

  async receive({ moduleId, msg }: SyncFrame) {
    if (moduleId !== ALBUM || !NEW_ITEMS.includes(msg.cmd)) return
    await this.withDatabase((database) => {
      const giveCloudId = database.prepare('UPDATE AlbumFront SET metaId = ? WHERE _id = ? AND metaId = original_data')
      for (const id of (msg.recordIdTable ?? []) as number[]) giveCloudId.run(randomUUID(), id)
    })
  }

  /** Fills an empty album; the files go into "Album" in the folder. Returns that path. */
  async fill(folder = join(this.host.folder, '..')) {
    const saveDir = `${folder}/Album`
    await this.withDatabase(async (database) => {
      if (database.prepare('SELECT 1 FROM AlbumFront').get()) throw new Error('The album has items already')
      this.host.send(ALBUM, 'HAS_NEW_DATA', '', 0, { recordIdTable: await addSampleAlbum(database, saveDir) })
    })
    return saveDir
  }

  private async withDatabase(work: (database: DatabaseSync) => unknown) {
    const database = openAlbumDatabase(this.host.folder)
    try {
      await work(database)
    } finally {
      database.close()
    }
  }
}
