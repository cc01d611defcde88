/** Every operation on the album's database, under the name by which pages call it. */
import type { Arrival } from '../../common/requests'
import type { AlbumDatabase } from './album-database'
import { renameRepeatFileInDel } from './arriving-names'
import { copyMetas, moveMetas, moveMetasReplaceAll, moveMetasSaveAll } from './conflicts'
import { updateDataForCopy } from './copy-rows'
import { folderOperations } from './folders'
import { itemLookUps, itemWrites } from './items'
import { listOperations } from './lists'
import { updateDataForMove } from './move-rows'
import { saveGroups, updateSaveGroupInfo } from './split-group'
import { readConflicts, readGroup, readSingles, readSources } from './stored-rows'

/**
 * The keys of the returned object are what pages call, so renaming one breaks its callers.
 */
export function createAlbumDao(database: AlbumDatabase) {
  type Step<Request, Result> = (database: AlbumDatabase, request: Request) => Promise<Result>
  // Wraps an operation that changes several rows. `readAgain` replaces the rows in the page's
  // request with the stored ones, which may have changed since the page read them. It runs inside
  // `record`, just before the operation, so that reading and writing belong to the same recorded
  // edit.
  function edit<Request, Result>(readAgain: Step<Request, Request>, operation: Step<Request, Result>) {
    return (request: Request) =>
      database.pending.record(async () => operation(database, await readAgain(database, request)))
  }

  return {
    ...listOperations(database),
    ...itemLookUps(database),
    ...itemWrites(database),
    ...folderOperations(database),
    // Isn't recorded as an edit and takes its request as it comes: an arrival isn't a stored row
    // yet, so there is nothing to read again.
    renameRepeatFileInDel: (arrival: Arrival) => renameRepeatFileInDel(database, arrival),
    moveMetas: edit(readSources, moveMetas),
    copyMetas: edit(readSources, copyMetas),
    moveMetasSaveAll: edit(readConflicts, moveMetasSaveAll),
    moveMetasReplaceAll: edit(readConflicts, moveMetasReplaceAll),
    updateDataForMove: edit(readSources, updateDataForMove),
    updateDataForCopy: edit(readSources, updateDataForCopy),
    saveGroups: edit(readGroup, saveGroups),
    updateSaveGroupInfo: edit(readSingles, updateSaveGroupInfo),
  }
}

export type AlbumDao = ReturnType<typeof createAlbumDao>
