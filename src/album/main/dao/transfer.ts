/** What moving and copying items into an album have in common. */
import type { ArrivalName, ConflictRow, TransferRequest } from '../../common/requests'
import { PathMode, type AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'
import { handleRename, renameRepeatFileInDel } from './arriving-names'

/** The target album as a pre-upload record names it. */
export function targetFields(request: TransferRequest) {
  const { destFolderId, clientPath, clientPathAlias, clientBucketId, clientBucketDisplayName } = request
  const clientPathMode = PathMode.FOLDER
  return { destFolderId, clientPath, clientPathAlias, clientPathMode, clientBucketId, clientBucketDisplayName }
}

/** The columns that place an item of this name in the target album. */
export function targetColumns(
  { destFolderId, clientPath, clientPathAlias, clientBucketId }: TransferRequest,
  fileName: string,
) {
  return {
    fileName,
    original_data: `${clientPath}/${fileName}`,
    folderId: destFolderId,
    clientPathAlias,
    clientPathMode: PathMode.FOLDER,
    clientBucketId,
  }
}

/** With renaming on, an item always gets a free name. With renaming off, it may turn out to repeat a live item. */
export async function nameInTarget(
  database: AlbumDatabase,
  { fileName }: AlbumRow,
  { clientBucketId }: TransferRequest,
  isRenaming: boolean,
): Promise<ArrivalName> {
  if (isRenaming) return { newFileName: await handleRename(database, fileName, clientBucketId) }
  return renameRepeatFileInDel(database, { fileName, clientBucketId })
}

/** The rest of the row's burst group, in its own album. */
export function otherMembers(database: AlbumDatabase, { groupId, clientBucketId, indexInGroup }: AlbumRow) {
  return database.items(
    'groupId = ? AND clientBucketId = ? AND indexInGroup != ?',
    groupId,
    clientBucketId,
    indexInGroup,
  )
}

/** The name of the arriving item that the row stands in the way of. */
export const contestedName = (row: ConflictRow) => row.sourceFileName || row.fileName

/** The sources that the conflicts are about. Each name serves one source, the first. */
export function sourcesInConflict(sources: AlbumRow[], conflicts: ConflictRow[]): AlbumRow[] {
  const names = new Set(conflicts.map(contestedName))
  return sources.filter(({ fileName }) => names.delete(fileName))
}
