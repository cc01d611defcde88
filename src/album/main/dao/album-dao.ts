/** Every operation on the album's database, under the name by which pages call it. */
import { TaskQueue } from '@/data/main/task-queue'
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
  const edits = new TaskQueue()

  /** Edits run one after the other: two at once would find the same name or group id free. */
  function edit<Request, Result>(operation: (database: AlbumDatabase, request: Request) => Promise<Result>) {
    return (request: Request) => edits.add(() => operation(database, request))
  }

  return {
    ...listOperations(database),
    ...itemLookUps(database),
    ...itemWrites(database),
    ...folderOperations(database),
    renameRepeatFileInDel: edit(renameRepeatFileInDel),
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
