/** `display`: makes the rows of the documents screen, `docList` in the note store, from the stored documents. */
import type { DocumentRow } from '../common/documents'
import type { DocSort } from '../store/note-state'
import { useNoteStore } from '../store/note-store'
import { documentCache, isLive, statusFields, type DisplayDocument } from './document-cache'
import { formatDate, HOUR_MS } from './texts'
import { objectSplit } from './utilities'

const FIRST_ROWS = 50
const MORE_ROWS = 10
/** A document up to this position is in view without scrolling; for a later one, some rows follow it. */
const LAST_POSITION_IN_VIEW = 6
const ROWS_FROM_POSITION = 4
const OUTCOME_AFTER_MS = 800
const OUTCOME_GONE_MS = 1200

const ROW_FIELDS = [
  ...(['guid', 'displayName', 'displayExt', 'displaySize', 'mimeType', 'domainAddr', 'documentKey'] as const),
  ...(['displayStatus', 'dispalyStatusDesc', 'sortNumber'] as const),
]

type Order = (a: DisplayDocument, b: DisplayDocument) => number

const { compare } = new Intl.Collator()
const ASCENDING: Record<DocSort['key'], Order> = {
  name: (a, b) => compare(a.displayName, b.displayName),
  size: (a, b) => Number(a.documentSize) - Number(b.documentSize),
  time: (a, b) => a.sortNumber - b.sortNumber,
}

function orderOf({ key, value }: DocSort): Order {
  const chosen = (value === 'up' || value === 'down') && ASCENDING[key]
  const sign = chosen && value === 'up' ? 1 : -1
  return (a, b) => sign * (chosen || ASCENDING.time)(a, b) || compare(a.guid, b.guid)
}

let visibleCount = FIRST_ROWS

/** Whether the upload worked, for the rows that show it as under way and as ended. They outlive cancelled timers. */
const loading = new Map<string, boolean>()
const finished = new Map<string, boolean>()
let statusTimers: ReturnType<typeof setTimeout>[] = []

function showStatus(outcomes: Map<string, boolean>, statusOf: (hasWorked: boolean) => DocumentRow['displayStatus']) {
  const store = useNoteStore()
  const marked = (row: DocumentRow) => ({ ...row, ...statusFields(statusOf(outcomes.get(row.guid)!)) })
  store.SET_DOC_LIST(store.docList.map((row) => (outcomes.has(row.guid) ? marked(row) : row)))
}

function showOutcomes() {
  showStatus(loading, (hasWorked) => (hasWorked ? 'success' : 'fail'))
  for (const [guid, hasWorked] of loading) finished.set(guid, hasWorked)
  loading.clear()
}

function clearSuccesses() {
  showStatus(finished, (hasWorked) => (hasWorked ? '' : 'fail'))
  finished.clear()
}

export const display = {
  render() {
    const { docFilterType, docSort, SET_DOC_LIST } = useNoteStore()
    const shown = documentCache.data.documents
      .filter((document) => isLive(document) && ['all', document.mimeType].includes(docFilterType))
      .sort(orderOf(docSort))
      .slice(0, visibleCount)
    SET_DOC_LIST(shown.map((each) => ({ ...objectSplit(each, ROW_FIELDS), displayTime: formatDate(each.sortNumber) })))
  },

  loadMore() {
    visibleCount = Math.max(FIRST_ROWS, Math.min(visibleCount + MORE_ROWS, documentCache.data.documents.length))
    display.render()
  },

  /** Has the next rendering reach this document. */
  setIndex(guid: string) {
    const position = documentCache.data.documents.findIndex((document) => document.guid === guid)
    if (position > LAST_POSITION_IN_VIEW) visibleCount = position + ROWS_FROM_POSITION
  },

  resetIndex() {
    visibleCount = FIRST_ROWS
  },

  resetRender() {
    display.resetIndex()
    useNoteStore().SET_DOC_FILTER_TYPE('all')
  },

  /** One empty row, so that the screen doesn't say that there are no documents. */
  clearRender: () => useNoteStore().SET_DOC_LIST([{} as DocumentRow]),

  /** Drops the removed rows, and renews the times that count seconds or minutes. */
  fresh(removed: Record<string, unknown> = {}) {
    const store = useNoteStore()
    const renewed = (row: DocumentRow) =>
      Date.now() - row.sortNumber < HOUR_MS ? { ...row, displayTime: formatDate(row.sortNumber) } : row
    store.SET_DOC_LIST(store.docList.filter(({ guid }) => !Object.hasOwn(removed, guid)).map(renewed))
  },

  /** Shows an upload that has ended as under way for a moment, and then its outcome. Only a failure stays. */
  freshSyncStatus(guids: string[], hasWorked: boolean) {
    if (!guids.length) return
    statusTimers.forEach(clearTimeout)
    for (const { guid } of useNoteStore().docList) if (guids.includes(guid)) loading.set(guid, hasWorked)
    showStatus(loading, () => 'loading')
    statusTimers = [setTimeout(showOutcomes, OUTCOME_AFTER_MS), setTimeout(clearSuccesses, OUTCOME_GONE_MS)]
  },
}
