/** The office documents in the notes cloud. They have an update count of their own. */
import { ALREADY_EXISTS } from '../../src/notes/common/cloud-sync.ts'
import type { RecycleBinQuery } from '../../src/notes/common/database-methods.ts'
import type { DocumentChunk, DocumentRecord } from '../../src/notes/common/documents.ts'
import { noteRoutes } from './note-gateway.ts'
import { Refusal } from './service.ts'

type Stored = DocumentRecord & { updateSequenceNum: number }
type Guids = string[]

/**
 * The field `deleted` gives a document's state: 1 for one in use, 0 for one in the recycle bin, -1
 * for one that is expunged. Expunged documents stay in the map, so that `chunk` can tell other
 * devices of them.
 */
export class CloudDocuments {
  readonly needsLogin = true
  updateCount = 0
  readonly stored = new Map<string, Stored>()

  /** Those that only documents have. The notes' service passes on the requests of the shared routes. */
  readonly routes = noteRoutes({
    '/document/getTotalNum': () => this.inState(1).length,
    '/document/getList': ({ maxEntries }: { maxEntries: number }) => this.inState(1).slice(0, maxEntries),
    '/document/get': ({ guid }: Stored) => this.stored.get(guid) ?? {},
    '/document/create': ({ syncUp }: { syncUp: DocumentRecord[] }) => {
      // Checked before anything is stored, so one known guid refuses the whole request. Documents
      // in the bin and expunged ones count as known too.
      if (syncUp.some(({ guid }) => this.stored.has(guid))) throw new Refusal(ALREADY_EXISTS, 'a document exists')
      return syncUp.map((each) => this.put(each))
    },
    '/document/update': ({ syncUp }: { syncUp: DocumentRecord[] }) =>
      syncUp.filter(({ guid }) => this.stored.has(guid)).map((each) => this.put(each)),
    '/document/expunge': (request: { remove?: Guids; delete?: Guids }) => [
      ...this.mark(request.remove, 0),
      ...this.mark(request.delete, -1),
    ],
    '/officeOnlineInner/getEditUrl': ({ type, fileId }: Record<string, string>) =>
      `https://office.example/${type}/${fileId}`,
  })

  /** Adds or changes a document, as another device would. */
  put(document: DocumentRecord) {
    const receipt = { guid: document.guid, updateSequenceNum: ++this.updateCount }
    // A new document counts as in use and as last changed when it was created, unless it says
    // otherwise.
    const before = this.stored.get(document.guid) ?? { deleted: 1, updateTime: document.createTime }
    // Fields that the document leaves out keep their earlier values. The receipt comes last, so an
    // update number sent by the client has no effect.
    this.stored.set(document.guid, { ...before, ...document, ...receipt })
    return receipt
  }

  mark(guids: Guids = [], deleted: number) {
    // Unknown guids vanish here, as an empty array adds nothing to the result.
    const known = guids.flatMap((guid) => this.stored.get(guid) ?? [])
    return known.map((document) => this.put({ ...document, deleted, updateTime: Date.now() }))
  }

  chunk(afterUsn = 0): DocumentChunk {
    const changed = (deleted: number) => ({
      documents: this.inState(deleted).filter(({ updateSequenceNum }) => updateSequenceNum > afterUsn),
    })
    // After 5, with a count of 7, this gives the documents whose last change was number 6 or 7,
    // sorted by state. One changed twice appears once, in its latest state.
    return { ...changed(1), remove: changed(0), delete: changed(-1), updateCount: this.updateCount }
  }

  binned({ beforeUsn, maxEntries = 50 }: RecycleBinQuery) {
    // Pages run from the newest back. With 9, 7 and 4 in the bin and two to a page, the first
    // request gives 9 and 7, and one with `beforeUsn` 7 gives 4. A missing or zero bound means no
    // bound.
    const older = this.inState(0).filter(({ updateSequenceNum }) => updateSequenceNum < (beforeUsn || Infinity))
    return older.slice(0, maxEntries)
  }

  /** The last changed comes first. */
  private inState(deleted: number) {
    const found = [...this.stored.values()].filter((document) => document.deleted === deleted)
    return found.sort((a, b) => b.updateSequenceNum - a.updateSequenceNum)
  }
}
