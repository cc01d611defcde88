/** For tests: puts the real note bridge and a real database behind the page, in the place of the main process. */
import { beforeEach, vi } from 'vitest'
import type { BridgeRequest } from '@/base/common/bridge'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { useCommonStore } from '@/state/common-store'
import { localData } from '../cache/local-data'
import type { Note } from '../common/records'
import { fetchNoteListService } from '../services/fetch-notes'
import { readLatestNote } from '../services/open-note'
import { initialNoteState } from '../store/note-state'
import { useNoteStore } from '../store/note-store'

type Row = { guid: string } & Record<string, unknown>

/** As `main/database.ts` has it. Pages can't see its types, which are Node's. */
interface TestDatabase {
  file: { exec(sql: string): void }
  put(table: string, ...rows: Row[]): void
  row(table: string, guid: string): Row | undefined
  refuse(statement: string, when?: string): () => void
}

export function resetNotesPage() {
  localData.clearAllInLocalData()
  Object.assign(useNoteStore().$state, initialNoteState())
  useCommonStore().appInfo = { noteSortType: '0' }
  sessionStorage.clear()
  globalThis.$editor = undefined
}

export async function desktopPage() {
  type Run = (call: unknown, reply: (data?: unknown) => void) => Promise<void>
  const { testDatabase } = await vi.importActual<{ testDatabase(): TestDatabase }>('./main/database')
  const { runNoteMethod } = await vi.importActual<{ runNoteMethod: Run }>('../main/database-calls')
  /** The bridge calls of other modules. They get no reply. */
  const otherCalls: BridgeRequest[] = []
  let receive: (text: string) => void
  const send = (channel: string, ...args: unknown[]) => receive(encode({ channel, args }))

  connectShell({
    receive: (listener) => (receive = listener),
    ask: () => '{}',
    post(text) {
      const { channel, args } = decode(text) as { channel: string; args: [BridgeRequest] }
      const [request] = args
      if (channel !== 'postMessage') return
      if (request.bridgeName !== 'note/runDataBaseMethod') otherCalls.push(request)
      else void runNoteMethod(request.data, (data) => send('receiveMessage', { ...request, data }))
    },
  })
  beforeEach(resetNotesPage)
  return { ...testDatabase(), otherCalls, send }
}

/** Lists all notes, as a notes screen would. */
export async function showList(): Promise<Note[]> {
  return useNoteStore().SET_NOTE_LIST((await fetchNoteListService({})).notes)
}

export async function openNote(guid: string) {
  await readLatestNote(guid)
  useNoteStore().SET_ACTIVE_NOTE({ guid })
}

export const listed = () => useNoteStore().noteList.map(({ guid }) => guid)
