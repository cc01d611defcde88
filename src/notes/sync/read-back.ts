/** Desktop: reads the rows that the sync service has changed back from the database. */
import { isWeb } from '@/base/common/build'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import type { NoteField } from '../cache/pure-note'
import { unsavedEdits } from '../cache/unsaved-edits'
import { noRecords, RECORD_KINDS, type GoneRecords, type RecordChanges } from '../common/cloud-sync'
import type { NoteChangeSet } from './change-merger'

/** A thousand notes in one reply are megabytes, which would hold up the main process and the page alike. */
const ROWS_AT_ONCE = 25

export interface ReadBack extends RecordChanges {
  /** The fields of a note that the user has changed after it was read: its row here is out of date in them. */
  editedSince?: (guid: string) => NoteField[]
}

export async function inBatches<Row>(guids: string[], read: (guids: string[]) => Promise<Row[] | undefined>) {
  const rows: Row[] = []
  for (let at = 0; at < guids.length; at += ROWS_AT_ONCE) {
    rows.push(...(await answered(read(guids.slice(at, at + ROWS_AT_ONCE)))))
  }
  return rows
}

export async function findAllDataFromSqlite(changes: NoteChangeSet): Promise<ReadBack> {
  if (isWeb) return { ...noRecords(), delete: noRecords(), remove: noRecords() }
  return {
    editedSince: unsavedEdits.watch(),
    noteBooks: await inBatches(changes.noteBooks ?? [], noteApi.findNoteBooks),
    notes: await inBatches(changes.notes ?? [], noteApi.findNotes),
    tags: await inBatches(changes.tags ?? [], noteApi.findTags),
    resources: await inBatches(changes.resources ?? [], noteApi.findResources),
    delete: asRecords(changes.delete),
    remove: asRecords(changes.remove),
  }
}

const asRecords = (guids: NoteChangeSet['delete']): GoneRecords =>
  Object.fromEntries(RECORD_KINDS.map((kind) => [kind, (guids?.[kind] ?? []).map((guid) => ({ guid }))]))
