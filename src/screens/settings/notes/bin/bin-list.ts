/** One tab of the recycle bin: its rows as far as they are fetched, and which of them are selected. */
import { computed, ref, shallowRef } from 'vue'
import { isWeb } from '@/base/common/build'
import { answered } from '@/notes/api/client'
import { noteApi } from '@/notes/api/note-api'
import type { RecycleBinPage } from '@/notes/common/database-methods'
import type { SyncedRecord, SyncType } from '@/notes/common/records'
import { guidsOf, without } from '@/notes/list-helpers'

const MAX_ENTRIES = 20

export type Modifiers = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>
export type BinList<Row extends SyncedRecord = SyncedRecord> = ReturnType<typeof binList<Row>>

const firstPager = () => ({
  /** Where the cloud goes on. */
  beforeUsn: Number.MAX_SAFE_INTEGER,
  /** Full pages that brought nothing new, since rows have come into the bin above those shown. */
  knownPages: 0,
})

function except(set: Set<string>, guids: string[]) {
  const rest = new Set(set)
  for (const guid of guids) rest.delete(guid)
  return rest
}

export function binList<Row extends SyncedRecord>(type: SyncType, rowsOf: (page: RecycleBinPage) => Promise<Row[]>) {
  const fetched = shallowRef<Row[]>([])
  /** Recovered or deleted on this page. */
  const gone = shallowRef(new Set<string>())
  const selected = shallowRef(new Set<string>())
  const rows = computed(() => without(fetched.value, gone.value))
  const isAtEnd = ref(false)
  const isLoading = ref(false)
  let pager = firstPager()

  /** Rejects when the page can't be fetched. */
  async function fetchRecentList() {
    if (isAtEnd.value || isLoading.value) return
    const own = pager
    // The database pages by offset, and rows that have left the bin no longer count there.
    const page = Math.floor(rows.value.length / MAX_ENTRIES) + 1 + own.knownPages
    const query = { type, beforeUsn: own.beforeUsn, maxEntries: MAX_ENTRIES, ...(!isWeb && { page }) }
    isLoading.value = true
    try {
      const found = await rowsOf(await answered(noteApi.getRecentDeleted(query)))
      if (own !== pager) return
      const fresh = without(found, guidsOf(fetched.value))
      fetched.value = [...fetched.value, ...fresh]
      setPager(found, fresh.length > 0)
    } finally {
      if (own === pager) isLoading.value = false
    }
  }

  function setPager(found: Row[], hasNewRows: boolean) {
    pager.beforeUsn = found.at(-1)?.updateSequenceNum ?? pager.beforeUsn
    pager.knownPages = hasNewRows ? 0 : pager.knownPages + 1
    isAtEnd.value = found.length < MAX_ENTRIES
  }

  /** A page that is still on its way is dropped. */
  function reset() {
    pager = firstPager()
    fetched.value = []
    gone.value = new Set()
    isAtEnd.value = isLoading.value = false
  }

  const selectedRows = () => rows.value.filter(({ guid }) => selected.value.has(guid))

  function noteItemClickHandler(guid: string, { shiftKey, ctrlKey, metaKey }: Modifiers) {
    if (isWeb || !(shiftKey || ctrlKey || metaKey)) selected.value = new Set([guid])
    else if (shiftKey) selected.value = new Set(rangeTo(guid))
    else selected.value = selected.value.has(guid) ? except(selected.value, [guid]) : new Set([...selected.value, guid])
  }

  /** A row above the selection becomes its start; one within or below it becomes its end. */
  function rangeTo(guid: string): string[] {
    const guids = guidsOf(rows.value)
    const clicked = guids.indexOf(guid)
    const first = guids.findIndex((each) => selected.value.has(each))
    const last = guids.findLastIndex((each) => selected.value.has(each))
    if (first < 0) return [guid]
    return clicked > first ? guids.slice(first, clicked + 1) : guids.slice(clicked, last + 1)
  }

  /** The menu is for the whole selection when the row is in it. */
  function selectForMenu(guid: string) {
    if (!selected.value.has(guid)) selected.value = new Set([guid])
  }

  /** Takes the rows off the list, and gives the function that brings them back. */
  function takeOut(guids: string[]) {
    gone.value = new Set([...gone.value, ...guids])
    selected.value = new Set()
    return () => void (gone.value = except(gone.value, guids))
  }

  return {
    type,
    rows,
    selected,
    isAtEnd,
    isLoading,
    fetchRecentList,
    reset,
    selectedRows,
    noteItemClickHandler,
    selectForMenu,
    takeOut,
  }
}
