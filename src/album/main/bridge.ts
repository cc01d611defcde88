/** The handlers of the bridge module "album". Every call is answered, also one that fails. */
import type { SyncCommand } from '@/base/common/sync-messages'
import type { BridgeHandlers } from '@/base/main/bridge'
import { databaseOperations, runDataBaseMethod } from '@/data/main/database-operations'
import { on } from '@/platform/main/channels'
import { createAlbumDao, type AlbumDao } from './dao/album-dao'
import { AlbumDatabase } from './dao/album-database'
import {
  analysisLocalFile,
  exists,
  existsFile,
  getLocalFileMd5,
  getLocalFileStatInfo,
  getVideoMetadata,
} from './files/facts'
import { copysData, movesData, saveGroups } from './files/row-files'
import { saveData } from './files/save-as'
import { settleEdits, tellOfEdits } from './files/settle-edits'
import { copyData, getThumb, makeDir, moveData, removeFile } from './files/single-files'

/** Hands a command to the sync service, or queues it while the service is down. */
export type SendCommand = (command: SyncCommand) => Promise<void>

/** For the methods with exactly one reply. */
const answering =
  <Request, Answer>(method: (request: Request) => Promise<Answer>) =>
  async (request: Request, reply: (answer: Answer) => void) =>
    reply(await method(request))

/** The handlers, once what an earlier run has left half done is settled. */
export async function startAlbum(sendCommand: SendCommand) {
  const database = new AlbumDatabase()
  // Both steps are awaited before a handler exists, so no page's call can mix with them. If one
  // rejects, `startAlbum` rejects too.
  await settleEdits(database)
  await tellOfEdits(database, sendCommand)
  return albumBridge(sendCommand, database)
}

/**
 * The operations and the file handlers must share this one `database`: its `pending` holds the
 * edits that the first record and the others work on. Nothing left by an earlier run is settled
 * here.
 */
export function albumBridge(sendCommand: SendCommand, database: AlbumDatabase) {
  const dao = createAlbumDao(database)
  // The keys are the list of names that a page may call, so whatever `createAlbumDao` returns is
  // open to pages without further registration.
  const operations = databaseOperations(() => dao, Object.keys(dao) as (keyof AlbumDao)[])

  return {
    runDataBaseMethod: runDataBaseMethod(() => operations, __log),

    async triggerOperateMessage(command, reply) {
      await sendCommand(command)
      // Comes after the hand-over, so that an edit whose command failed to go out isn't marked as
      // told.
      database.pending.confirmTold(command.recordIdTable)
      reply({ msg: '通知完成' })
    },

    makeDir: answering(makeDir),
    saveData: answering(saveData),
    // Needs the database besides the page's rows, as do `movesData` and `saveGroups`, because the
    // stored rows decide the paths.
    copysData: async (rows, reply) => reply(await copysData(database, rows)),
    moveData: answering(moveData),
    movesData: async (rows, reply) => reply(await movesData(database, rows)),
    getThumb: answering(getThumb),
    saveGroups: async (rows, reply) => reply(await saveGroups(database, rows)),
    existsFile: answering(existsFile),
    existFile: async ({ save_dir, original_data }, reply) => reply(await exists(save_dir + original_data)),
    getLocalFileStatInfo: answering(getLocalFileStatInfo),
    getVideoMetadata: answering(getVideoMetadata),
    analysisLocalFile: answering(analysisLocalFile),
    removeFile: answering(removeFile),

    async copyData(transfer, reply) {
      const cancel = new AbortController()
      // The message names no copy, so it cancels all copies that are running.
      const stopListening = on('albumCancelImport', () => cancel.abort())
      const job = { signal: cancel.signal, onProgress: () => reply({ message: 1 }) }
      // The listener goes whether the copy succeeds or fails; otherwise one would remain for each
      // copy ever made.
      reply(await copyData(transfer, job).finally(stopListening))
    },

    async getLocalFileMd5({ path }, reply) {
      // Replies several times: first with progress alone, and finally with what the function
      // returns.
      reply(await getLocalFileMd5(path, (progress) => reply({ progress })))
    },

    removeCancledUploadFile({ filePath, thumbPath }, reply) {
      // Not awaited, so "ok" says nothing about the outcome. `removeFile` answers a failure with
      // "error" instead of throwing.
      for (const path of [filePath, thumbPath]) void removeFile({ path })
      reply({ data: 'ok' })
    },
  } satisfies Required<BridgeHandlers<'album'>>
}
