/** Desktop: reads the rows that the sync service has changed back from the database. */
import { isWeb } from '@/base/common/build'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { noRecords, RECORD_KINDS, type GoneRecords, type NoteChangeSet, type RecordChanges } from '../common/cloud-sync'
import { LIVE } from '../common/records'
import { guidsOf } from '../list-helpers'
import { getNotesByGuidsService } from '../services/fetch-notes'

/** A thousand notes in one reply are megabytes, which would hold up the main process and the page alike. */
const ROWS_AT_ONCE = 25

export function batchesOf(guids: string[] = []): string[][] {
  const count = Math.ceil(guids.length / ROWS_AT_ONCE)
  return Array.from({ length: count }, (_, at) => guids.slice(at * ROWS_AT_ONCE, (at + 1) * ROWS_AT_ONCE))
}

async function inBatches<Row>(guids: string[] | undefined, read: (guids: string[]) => Promise<Row[] | undefined>) {
  const rows: Row[] = []
  for (const batch of batchesOf(guids)) rows.push(...(await answered(read(batch))))
  return rows
}

/** The notes come without their content: it is read when it can be taken in at once. */
export async function findAllDataFromSqlite(changes: NoteChangeSet): Promise<RecordChanges> {
  if (isWeb) return { ...noRecords(), delete: noRecords(), remove: noRecords() }
  const notes = await inBatches(changes.notes, getNotesByGuidsService)
  const live = guidsOf(notes.filter(({ deleted }) => deleted === LIVE))
  const gone = [...(changes.remove?.notes ?? []), ...(changes.notes ?? [])].filter((guid) => !live.includes(guid))
  return {
    noteBooks: await inBatches(changes.noteBooks, noteApi.findNoteBooks),
    notes,
    tags: await inBatches(changes.tags, noteApi.findTags),
    resources: await inBatches(changes.resources, noteApi.findResources),
    delete: asRecords(changes.delete),
    // The service reports a note as changed also when it has binned it, or removed its row.
    remove: asRecords({ ...changes.remove, notes: gone }),
  }
}

const asRecords = (guids: NoteChangeSet['delete']): GoneRecords =>
  Object.fromEntries(RECORD_KINDS.map((kind) => [kind, (guids?.[kind] ?? []).map((guid) => ({ guid }))]))
