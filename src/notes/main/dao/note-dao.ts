/**
 * The notes database with all its data-access methods, each under the name by which pages call it. The sync service owns
 * the tables and uploads the rows that are marked `dirty`.
 */
import { storedLogin } from '@/base/common/user'
import { Note_DB } from '@/data/main/database-names'
import { SqliteDatabase } from '@/data/main/sqlite-database'
import type { NoteMethods, NoteReads, NoteWrites } from '../../common/database-methods'
import { documentReads, documentWrites } from './documents'
import { fileReads, fileWrites } from './files'
import type { Implemented } from './methods'
import { noteListReads } from './note-lists'
import { notebookReads, notebookWrites } from './notebooks'
import { noteReads, noteWrites } from './notes'
import { recycleBinReads, recycleBinWrites } from './recycle-bin'
import { resourceReads, resourceWrites } from './resources'
import { searchReads } from './search'
import { CREATE_NOTE_TABLES } from './tables'
import { tagReads, tagWrites } from './tags'
import { todoReads, todoWrites } from './todos'

export const reads: Implemented<NoteReads> = {
  ...documentReads,
  ...notebookReads,
  ...noteListReads,
  ...noteReads,
  ...recycleBinReads,
  ...tagReads,
  ...resourceReads,
  ...todoReads,
  ...searchReads,
  ...fileReads,
}

export const writes: Implemented<NoteWrites> = {
  ...documentWrites,
  ...notebookWrites,
  ...noteWrites,
  ...recycleBinWrites,
  ...tagWrites,
  ...resourceWrites,
  ...todoWrites,
  ...fileWrites,
}

class NoteDatabase extends SqliteDatabase {
  constructor() {
    super(Note_DB)
    // They go into the file's queue ahead of all other statements. `run` logs a failure.
    for (const sql of CREATE_NOTE_TABLES) this.run(sql).catch(() => {})
  }

  getUserId(): string | undefined {
    const user = storedLogin()
    if (!user) throw new Error('Nobody is logged in')
    return user.openId
  }
}

export type NoteDao = NoteDatabase & Implemented<NoteMethods>

let instance: NoteDao | undefined

export const NoteDao = {
  getInstance: (): NoteDao => (instance ??= Object.assign(new NoteDatabase(), reads, writes)),
}
