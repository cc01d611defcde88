/** `AlbumSync.db`, the mirror of the account's cloud album that the sync service fills. All album operations share it. */
import { ALBUM_DB } from '@/data/main/database-names'
import type { SqlValue } from '@/data/main/database-protocol'
import { SqliteDatabase, type RowValues } from '@/data/main/sqlite-database'
import type { AlbumRow, FolderRow } from '../../common/rows'
import { PendingEdits } from './pending-edits'

/**
 * Takes a list as one bound value, so that a selection of any length fits into a statement. The plus sign has SQLite compare
 * by the column's type: without it, the number 5 isn't found in a column of strings.
 */
export const IN_LIST = 'IN (SELECT +value FROM json_each(?))'

export type FilePlace = Pick<AlbumRow, '_id' | 'save_dir' | 'original_data'>

export class AlbumDatabase extends SqliteDatabase {
  /** Where the files of copied and moved items go. Until the page sets it, they stay below their own `save_dir`. */
  saveDir = ''
  readonly pending = new PendingEdits(this)

  constructor() {
    super(ALBUM_DB)
  }

  items(condition: string, ...values: SqlValue[]): Promise<AlbumRow[]> {
    return this.allWithParams(`SELECT * FROM AlbumFront WHERE ${condition}`, values)
  }

  /** The other items whose rows name this path. Most drives ignore the case of names. */
  otherItemsAt({ _id, save_dir, original_data }: FilePlace): Promise<AlbumRow[]> {
    return this.items('_id != ? AND save_dir = ? AND original_data = ? COLLATE NOCASE', _id, save_dir, original_data)
  }

  /** Newest first. */
  folders(condition: string, ...values: SqlValue[]): Promise<FolderRow[]> {
    return this.allWithParams(`SELECT * FROM AlbumFolder WHERE ${condition} ORDER BY createTime DESC`, values)
  }

  async updateItem(_id: number, changes: RowValues): Promise<void> {
    await this.update('AlbumFront', { ...changes, _id }, '_id')
  }

  /** For records whose field names come from a page. */
  async assertItemColumns(record: RowValues): Promise<void> {
    const columns = await this.all<{ name: string }>(`SELECT name FROM pragma_table_info('AlbumFront')`)
    const stranger = Object.keys(record).find((field) => !columns.some(({ name }) => name === field))
    if (stranger !== undefined) throw new Error(`AlbumFront has no column ${JSON.stringify(stranger)}`)
  }
}
