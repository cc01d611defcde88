/** The office documents: each is a `Document` row that points to the `File` row of its local copy. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import type { DocumentReceipt, DocumentRecord } from '../../common/documents'
import { BINNED, ERASED, LIVE } from '../../common/records'
import { renameDocumentFiles, undoRenames, type Rename } from './document-files'
import { LIST, type Methods } from './methods'

/**
 * The left join keeps documents that have no file row; their path is then empty. By default
 * `documentKey` is empty for them too, but with `d.fileID` the document's own pointer shows even
 * if its file row is missing. `updateSequenceNum` is filled from the update time, not from the
 * column of that name.
 */
const records = (fileId = 'f.guid') => `SELECT d.guid, d.deleted, d.name, d.mime, d.documentSize, d.createTime,
    d.updateTime, f.status, coalesce(${fileId}, '') AS documentKey, coalesce(f.path, '') AS domainAddr,
    coalesce(d.updateTime, 0) AS updateSequenceNum
  FROM Document d LEFT JOIN File f ON f.guid = d.fileID`
/**
 * On an empty table this still yields one row, with nulls.
 */
const NEWEST = `SELECT max(updateTime) AS updated, max(createTime) AS created, max(updateSequenceNum) AS usn
  FROM Document`
/**
 * Takes the new state, the time and the guids, in this order.
 */
const MOVE = `UPDATE Document SET deleted = ?, updateTime = ?, dirty = 1 WHERE guid IN ${LIST}`

/** From the last read of the update count. Receipts carry it, so that a page's own write looks like no news to it. */
let lastSequenceNumber = 0

/**
 * For example, time 5 after a read that found sequence number 7 gives `5-7`. Before the first
 * successful read of the update count the second part is 0.
 */
const updateCountAt = (time = 0) => `${time}-${lastSequenceNumber}`
const receipt = (guid: string, time?: number): DocumentReceipt => ({ guid, updateSequenceNum: updateCountAt(time) })
const asRecords = (guids: string[] = []) => ({ documents: guids.map((guid) => ({ guid })) })

/**
 * Logs a value and hands it back, so it can wrap a request or a result in place.
 */
function logged<T>(tag: string, value: T): T {
  commonLog(`${tag}#${JSON.stringify(value)}`)
  return value
}

/** Returns undefined after a failure. */
function read<T>(method: string, reading: Promise<T>): Promise<T | undefined> {
  // `void` turns the log call into undefined, by which callers tell a failure from an empty
  // result.
  return reading.catch((error: unknown) => void commonLog(`${method}_error#${errorText(error)}`, 'error'))
}

/**
 * Runs the work in one transaction, so an error in any step undoes the rows of all steps. Callers
 * get a fixed message per method, with the real error as its cause.
 */
async function write(database: SqliteDatabase, method: string, failure: string, work: () => Promise<void>) {
  try {
    await database.transaction(work)
  } catch (cause) {
    commonLog(`${method}_error#${errorText(cause)}`, 'error')
    throw new Error(failure, { cause })
  }
}

export const documentReads = {
  async doc_getDocSyncState() {
    const newest = await read('doc_getDocSyncState', this.get<Record<string, number | null>>(NEWEST))
    // After a failure the last known sequence number is kept for the receipts.
    if (!newest) return { updateCount: 0 }
    lastSequenceNumber = newest.usn ?? 0
    // The nulls of an empty table become time 0 here.
    const times = [newest.updated, newest.created].map((time) => new Date(time ?? 0).getTime())
    return { updateCount: updateCountAt(Math.max(...times)) }
  },

  async doc_getDocSyncChunk({ chunks } = {}) {
    const guids = chunks?.documents ?? []
    const sql = `${records()} WHERE d.guid IN ${LIST}`
    // Without guids the database isn't asked, and the empty list counts as a success. Only a
    // failed read leaves `found` undefined and so sets `hasFailed` below.
    const found = guids.length
      ? await read('doc_getDocSyncChunk', this.allWithParams<DocumentRecord>(sql, [guids]))
      : []
    // The `delete` and `remove` guids come straight from the request, reshaped into records; no
    // row is looked up for them.
    return {
      documents: found ?? [],
      delete: asRecords(chunks?.delete?.documents),
      remove: asRecords(chunks?.remove?.documents),
      updateCount: chunks?.lastUpdateCount || 0,
      ...(!found && { hasFailed: true as const }),
    }
  },

  async doc_getTotalNum() {
    const sql = `SELECT count(guid) AS total FROM Document WHERE deleted = ${LIVE}`
    const row = await read('doc_getTotalNum', this.get<{ total: number }>(sql))
    return row ? logged('doc_getTotalNum_result', row.total) : 0
  },

  async doc_getDocList() {
    const list = await read('doc_getDocList', this.all<DocumentRecord>(`${records()} WHERE d.deleted = ${LIVE}`))
    if (list) logged('doc_getDocList_result', list.length)
    return list ?? []
  },

  async doc_getDoc({ guid }) {
    const finding = this.get<object>(`${records('d.fileID')} WHERE d.guid = ?`, [guid]).then((row) => {
      // Thrown inside the chain so that `read` logs it. A missing document therefore gives the
      // same empty object as a failed read.
      if (!row) throw new Error(`No document has the id ${guid}`)
      // Columns that are null reach the caller as empty strings, for example the `status` of a
      // document without a file row.
      return Object.fromEntries(Object.entries(row).map(([field, value]) => [field, value ?? '']))
    })
    return (await read('doc_getDoc', finding)) ?? {}
  },
} satisfies Methods

export const documentWrites = {
  async doc_createDoc(request) {
    const { syncUp } = logged('doc_createDoc_body', request)
    await write(this, 'doc_createDoc', 'createDoc failed', async () => {
      for (const { guid, createTime, name, mime, documentKey, documentSize } of syncUp) {
        const file = { name, mime, fileID: documentKey, documentSize }
        // The update time starts out equal to the creation time, which is why the receipt below
        // can be made from `createTime`.
        await this.insert('Document', { guid, createTime, updateTime: createTime, ...file, deleted: LIVE, dirty: 1 })
      }
    })
    return syncUp.map(({ guid, createTime }) => receipt(guid, createTime))
  },

  async doc_updateDoc({ syncUp }) {
    // Declared outside the transaction so that the catch block knows which files to rename back.
    let renames: Rename[] = []
    try {
      await write(this, 'doc_updateDoc', 'updateDoc note failed', async () => {
        // Only now, with the write lock taken: a quit while it is waited for leaves the files alone as well.
        renames = await renameDocumentFiles(syncUp)
        // Only documents whose file was renamed get new rows. One whose name was refused is
        // skipped and has no receipt, so the caller sees the refusal by its absence.
        for (const { document, to } of renames) {
          const { guid, name, updateTime, documentKey } = document
          await this.update('Document', { guid, name, updateTime, dirty: 1 }, 'guid')
          await this.update('File', { guid: documentKey, path: to }, 'guid')
        }
      })
    } catch (error) {
      // The transaction restores rows but not files, so the files are renamed back here before the
      // error goes on to the caller.
      await undoRenames(renames)
      throw error
    }
    if (!renames.length) return []
    // Each receipt also carries the new path, since the old one no longer leads to the file.
    const receipts = renames.map(({ document, to }) => ({
      ...receipt(document.guid, document.updateTime),
      domainAddr: to,
    }))
    return logged('doc_updateDoc_result', receipts)
  },

  async doc_expungeDoc(request) {
    const { remove = [], delete: erase = [], updateTime } = logged('doc_expungeDoc_body', request)
    await write(this, 'doc_expungeDoc', 'doc_expungeDoc failed', async () => {
      await this.run(MOVE, [BINNED, updateTime, remove])
      // Runs after the binning, so a guid in both lists ends up erased. The update time isn't set
      // here.
      await this.run(`UPDATE Document SET deleted = ${ERASED}, dirty = 1 WHERE guid IN ${LIST}`, [erase])
    })
    const receipts = [...remove, ...erase].map((guid) => receipt(guid, updateTime))
    return logged('doc_expungeDoc_result', receipts)
  },

  async doc_recoverDoc(request) {
    const { documents, updateTime } = logged('doc_recoverDoc_body', request)
    await write(this, 'doc_recoverDoc', 'doc_recoverDoc failed', async () => {
      // The same statement as for binning, with the live state instead.
      await this.run(MOVE, [LIVE, updateTime, documents])
    })
    // Made from the request's guids, so a guid that matches no row gets a receipt as well.
    const receipts = documents.map((guid) => receipt(guid, updateTime))
    return logged('doc_recoverDoc_result', receipts)
  },
} satisfies Methods
