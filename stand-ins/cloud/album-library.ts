/** The cloud album's lists: the items and albums of the account, their counts, and what has changed since a version. */
import { randomUUID } from 'node:crypto'
import type { Routes } from './service.ts'

/**
 * Values of `navType` in a list request. Any other number lists the live items without narrowing
 * them by place.
 */
const [CAMERA, VIDEOS, FOLDER, IMPORTS, RECYCLE_BIN] = [2, 3, 4, 5, 6]
const [LIVE, RECYCLED] = [2, 3]
const VIDEO = 3
const FROM_PHONE = 0
const FOLDER_REMOVED = 1

/** The other fields of the pre-upload record are kept as they came. */
export interface Meta {
  metaId: string
  fileName: string
  mediaType?: number
  folderId?: string
  clientSource?: number
  clientPathAlias?: string
  clientCreateTime?: number
}

interface ListQuery {
  navType: number
  folderId?: string
  mediaType?: number | ''
  pageNum: number
  pageSize: number
}

type Versioned = { version: number }
type Listed = Meta & Versioned & { status: number }
type Folder = Versioned & { folderId: string; clientBucketId: string; folderName: string; status: number }

/**
 * Items and folders draw their versions from one counter, which rises with each change. A client
 * remembers the last version it saw and asks for what came later. Removal just changes the status,
 * since a deleted record could not be reported as a change.
 */
export class AlbumLibrary {
  private readonly metas = new Map<string, Listed>()
  private readonly folders = new Map<string, Folder & { createTime: number }>()
  private version = 0

  readonly routes: Routes = {
    '/api/suite/web/meta/maxVersion.do': () => ({ metaVersion: this.version, folderVersion: this.version }),
    '/api/suite/web/meta/changes.do': ({ body }) => this.changes('metaList', this.metas, body),
    '/api/suite/web/folder/folderChanges.do': ({ body }) => this.changes('folderList', this.folders, body),
    '/api/suite/web/folder/folderList.do': () => ({
      folderList: [...this.folders.values()].filter(({ status }) => status !== FOLDER_REMOVED).toReversed(),
    }),
    '/api/suite/web/meta/list.do': ({ body }) => {
      const { pageNum, pageSize } = body as ListQuery
      const all = this.list(body as ListQuery)
      // Pages count from 1: page 2 of size 50 takes the items at 50 to 99, and there is more if
      // the list is longer than 100.
      const fileList = all.slice((pageNum - 1) * pageSize, pageNum * pageSize)
      return { fileList, preMetaId: fileList.at(-1)?.metaId, hasMore: all.length > pageNum * pageSize }
    },
    '/api/suite/web/meta/count.do': ({ body }) => {
      // An item without a media type counts as an image. A kind with no items is left out of the
      // counts.
      const kinds = Map.groupBy(this.list(body as ListQuery), (meta) => (meta.mediaType === VIDEO ? 'VIDEO' : 'IMG'))
      return { counts: [...kinds].map(([mediaType, { length }]) => ({ mediaType, count: length })) }
    },
  }

  add(meta: Partial<Meta> & { fileName: string }): string {
    const { metaId = randomUUID() } = meta
    const defaults = { clientSource: FROM_PHONE, clientCreateTime: Date.now() }
    // The caller's fields override the defaults, and a given `metaId` is kept, so adding the same
    // id again replaces the item under a new version.
    this.metas.set(metaId, { ...defaults, ...meta, metaId, status: LIVE, version: ++this.version })
    return metaId
  }

  recycle(metaId: string) {
    // An unknown id changes a throwaway object, so nothing fails, though the version still rises.
    Object.assign(this.metas.get(metaId) ?? {}, { status: RECYCLED, version: ++this.version })
  }

  addFolder(folderName: string): string {
    const folderId = randomUUID()
    const folder = { folderId, clientBucketId: folderId, folderName, createTime: Date.now(), status: 0 }
    this.folders.set(folderId, { ...folder, version: ++this.version })
    return folderId
  }

  removeFolder(folderId: string) {
    Object.assign(this.folders.get(folderId) ?? {}, { status: FOLDER_REMOVED, version: ++this.version })
  }

  /** Newest first. */
  private list({ navType, folderId, mediaType }: ListQuery): Listed[] {
    const belongs: Record<number, (meta: Meta) => boolean> = {
      [CAMERA]: (meta) => meta.clientPathAlias === '相机',
      [VIDEOS]: (meta) => meta.mediaType === VIDEO,
      [FOLDER]: (meta) => meta.folderId === folderId,
      [IMPORTS]: (meta) => meta.clientSource !== FROM_PHONE,
    }
    // Copies the values first, so sorting leaves the map as it is. A `mediaType` of '' or
    // undefined sets no limit.
    return [...this.metas.values()]
      .filter(({ status }) => status === (navType === RECYCLE_BIN ? RECYCLED : LIVE))
      .filter((meta) => (belongs[navType]?.(meta) ?? true) && (!mediaType || meta.mediaType === mediaType))
      .sort((a, b) => b.clientCreateTime! - a.clientCreateTime!)
  }

  private changes(listName: string, records: Map<string, Versioned>, request: unknown) {
    const { length, version = 0 } = request as { length: number; version?: number }
    const changed = [...records.values()].filter((record) => record.version > version)
    // Sorting by version lets the caller go on from `preVersion` without missing anything; the
    // map's order won't do, as an updated record keeps its old place. With versions 3, 5 and 8, a
    // request for one record since 3 gets 5, and the next one, since 5, gets 8. With nothing new,
    // the caller's version comes back.
    const chunk = changed.sort((a, b) => a.version - b.version).slice(0, length)
    return { [listName]: chunk, preVersion: chunk.at(-1)?.version ?? version }
  }
}
