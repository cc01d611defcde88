/** The request and the result of the search over notes, to-dos and documents. Hits mark the keyword with `<em>`. */
import type { NoteRecord, Resource } from './records'

export interface ContentType {
  /** "todo", "document", "reminder", "hdw", or a kind of attachment such as "video" or "table". */
  key: string
  category?: number
  mimeList?: string[]
}

export interface SearchRequest {
  keyword?: string
  tagName?: string
  contentType?: ContentType
  /** Counts from 0. */
  page: number
  /** Hits of each kind. */
  pageSize: number
}

export interface NoteHit extends NoteRecord {
  /** Oldest first. */
  tagNames: string[]
  tagCreateTimes: string | null
  tagGuids: string | null
  /** All empty when the note has no picture. */
  firstImage: Partial<Pick<Resource, 'guid' | 'mime' | 'resourceKey' | 'domainAddr' | 'fileID' | 'sort' | 'name'>>
}

export interface TodoHit {
  guid: string
  deleted: number
  content: string | null
  todoType: number
  bgColor: number | string | null
  sort: number
  alarmTime: number | null
}

export interface DocumentHit {
  guid: string
  deleted: number
  name: string | null
  updateTime: number
  documentSize: number
  mime: string
  content: string | null
}

export type SearchKind = 'note' | 'todo' | 'document'

export interface SearchResult {
  page: number
  pageSize: number
  hasMore: Partial<Record<SearchKind, boolean>>
  notes: NoteHit[]
  todos: TodoHit[]
  documents: DocumentHit[]
}
