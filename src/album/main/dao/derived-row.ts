/** Stores a new item that is made from another one: a copy, or a single photo out of a burst group. */
import type { RowValues } from '@/data/main/sqlite-database'
import { nameFormat } from '../../common/names'
import type { EditedRow } from '../../common/requests'
import { pathsOf, type AlbumRow } from '../../common/rows'
import type { AlbumDatabase } from './album-database'

/** Returns the stored row with its source's files, or undefined when another row bears its `metaId`. */
export async function insertDerivedRow(
  database: AlbumDatabase,
  columns: RowValues & Pick<AlbumRow, 'metaId'>,
  source: AlbumRow,
): Promise<EditedRow | undefined> {
  const id = await database.insertWithResult('AlbumFront', columns)
  const [stored, twin] = await database.items('metaId = ?', columns.metaId)
  if (!stored || twin) {
    // Nobody will make a file for this row, so it must not stay in the lists.
    await database.delete('AlbumFront', id, '_id')
    return undefined
  }
  const row = { ...stored, thumb_data: `/thumb/${nameFormat(id)}` }
  await database.updateItem(id, { thumb_data: row.thumb_data })
  const { thumbUrl, originUrl } = pathsOf(source)
  const edited = { ...row, ...pathsOf(row), old_thumb_data: thumbUrl, oldFilePath: originUrl }
  database.pending.add(edited, { _id: id }, source._id)
  return edited
}
