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

export function createAlbumDao(database: AlbumDatabase) {
  function edit<Request, Result>(operation: (database: AlbumDatabase, request: Request) => Promise<Result>) {
    return (request: Request) => database.pending.record(() => operation(database, request))
  }

  return {
    ...listOperations(database),
    ...itemLookUps(database),
    ...itemWrites(database),
    ...folderOperations(database),
    renameRepeatFileInDel: (arrival: Arrival) => renameRepeatFileInDel(database, arrival),
    moveMetas: edit(moveMetas),
    copyMetas: edit(copyMetas),
    moveMetasSaveAll: edit(moveMetasSaveAll),
    moveMetasReplaceAll: edit(moveMetasReplaceAll),
    updateDataForMove: edit(updateDataForMove),
    updateDataForCopy: edit(updateDataForCopy),
    saveGroups: edit(saveGroups),
    updateSaveGroupInfo: edit(updateSaveGroupInfo),
  }
}

export type AlbumDao = ReturnType<typeof createAlbumDao>
