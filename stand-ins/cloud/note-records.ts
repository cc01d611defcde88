/** One account's notes as the cloud keeps them. Every change gives its record the account's next update count. */
import { noRecords, RECORD_KINDS } from '../../src/notes/common/cloud-sync.ts'
import type { Chunk, Receipt, RecordKind, RecordSet, UploadedNote } from '../../src/notes/common/cloud-sync.ts'

type Stored<K extends RecordKind> = RecordSet[K][number] & Receipt

/** What only means something to the client that sent it. */
const CLIENT_FIELDS = [
  ...['dirty', 'tags', 'resources', 'contentKey', 'contentLoaded', 'originContent', 'hdwContent', 'needUpdate'],
  ...['isMultiSelectd', 'bookColor', 'clientType', 'url', 'count', 'ex1'],
]

export class NoteRecords {
  updateCount = 0
  private readonly tables = Object.fromEntries(RECORD_KINDS.map((kind) => [kind, new Map()]))

  all<K extends RecordKind>(kind: K): Stored<K>[] {
    return [...this.tables[kind]!.values()]
  }

  live<K extends RecordKind>(kind: K): Stored<K>[] {
    return this.all(kind).filter(({ deleted }) => deleted === 1)
  }

  get<K extends RecordKind>(kind: K, guid: string): Stored<K> | undefined {
    return this.tables[kind]!.get(guid)
  }

  /** Stores a new record, or the given fields of a known one. */
  put<K extends RecordKind>(kind: K, given: Partial<RecordSet[K][number]> & { guid: string }): Receipt {
    const { guid, contentKey } = given as UploadedNote
    const fields = Object.entries(given).filter(([field]) => !CLIENT_FIELDS.includes(field))
    const receipt = { guid, updateSequenceNum: ++this.updateCount }
    const record = { deleted: 1, ...this.get(kind, guid), ...Object.fromEntries(fields), ...receipt }
    this.tables[kind]!.set(guid, contentKey === '0' ? { ...record, content: '' } : record)
    return receipt
  }

  /** Changes those of the records that exist. */
  change(kind: RecordKind, guids: string[] = [], fields: object): Receipt[] {
    return guids.filter((guid) => this.get(kind, guid)).map((guid) => this.put(kind, { ...fields, guid }))
  }

  /** A note as lists show it: with tags and resources, without content. */
  listed({ content: _content, ...note }: Stored<'notes'>) {
    const own = <K extends 'tags' | 'resources'>(kind: K) => this.live(kind).filter((r) => r.noteGuid === note.guid)
    return { ...note, tags: own('tags'), resources: own('resources') }
  }

  /** The oldest changes after the given number. Notes come without their content. */
  chunk(afterUsn = 0, maxEntries = 200): Chunk {
    const changes = RECORD_KINDS.flatMap((kind) => this.all(kind).map((record) => ({ kind, record })))
      .filter(({ record }) => record.updateSequenceNum > afterUsn)
      .sort((a, b) => a.record.updateSequenceNum - b.record.updateSequenceNum)
      .slice(0, maxEntries)
    const chunk = { ...noRecords(), delete: noRecords(), remove: noRecords() }
    for (const { kind, record } of changes) {
      const part = record.deleted === 1 ? chunk : record.deleted === 0 ? chunk.remove : chunk.delete
      const list: object[] = part[kind]
      list.push({ ...record, content: undefined })
    }
    const chunkHighUsn = changes.at(-1)?.record.updateSequenceNum ?? this.updateCount
    return { ...chunk, updateCount: this.updateCount, chunkHighUsn }
  }
}
