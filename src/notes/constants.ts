/** The pseudo notebooks, the note attributes, and the cloud's update count as far as this page has seen it. */
import { useCommonStore } from '@/state/common-store'
import { NO_NOTEBOOK, type NoteBook } from './common/records'

export const ALL_NOTES = '-1'
export const ENCRYPTED_NOTES = '-2'
export const PSEUDO_NOTEBOOKS = [ALL_NOTES, NO_NOTEBOOK, ENCRYPTED_NOTES]

/** A note may move to any notebook and still belong to the list of one of these. */
export const spansNotebooks = (guid: string) => guid === ALL_NOTES || guid === ENCRYPTED_NOTES

const pseudo = { updateTime: 0, createTime: 0, iconColor: 'yellow', parentGuid: null, sort: 0 }
const allNotes = { ...pseudo, guid: ALL_NOTES, name: '全部笔记', isFunctionNote: true }

export const allNoteData: NoteBook = { ...allNotes, parentGuid: 'null', nameNew: '' }
/** @public */
export const encryptNoteData: NoteBook = { ...pseudo, guid: ENCRYPTED_NOTES, name: '加密笔记', isFunctionNote: true }

/** @public */
export const functionNotesData: { noteBooks: NoteBook[] } = {
  noteBooks: [
    { ...allNotes, updateTime: 1, createTime: 1, defaultNoteBook: 1 },
    { ...pseudo, guid: NO_NOTEBOOK, name: '未分类笔记' },
    { ...encryptNoteData },
  ],
}

/** The names of the routes of the notes screens. */
export const NOTES_ROUTE = 'note_notes'
export const TODOS_ROUTE = 'note_todos'
export const DOCS_ROUTE = 'note_docs'

export const DEFAULT_NOTE_PREFIX = 'defaultnote'
/** @public */
export const getDefaultNoteGuid = () => DEFAULT_NOTE_PREFIX + useCommonStore().userInfo.openId

export const NOTE_PROPS = {
  /** Changing one of these sets `attrUpdateTime`. */
  ALL_PROPS: [
    ...['stickTop', 'importantLevel', 'tags', 'noteBookGuid', 'encryptType', 'bgColor', 'alarmTime'],
    ...['pictureMode', 'paperTexture', 'pageMargins', 'conflictTime'],
  ],
  /** These set `updateTime` too. */
  NEED_ATTR_UPDATE_TIME_CHANGE_PROPS: ['bgColor', 'alarmTime', 'pictureMode', 'paperTexture', 'pageMargins'],
}

const UPDATE_COUNT_KEY = 'lastUpdateCount'

/** They outlast the page, after which another account may use the browser tab. */
interface UpdateCounts {
  openId?: string
  lastUpdateCount?: number
  /** Set while writes of this page have taken the count beyond what it has pulled. */
  pulledUpTo?: number
}

function readCounts(): UpdateCounts {
  try {
    const counts: UpdateCounts = { ...JSON.parse(sessionStorage.getItem(UPDATE_COUNT_KEY) ?? '{}') }
    return counts.openId === useCommonStore().userInfo.openId ? counts : {}
  } catch {
    return { lastUpdateCount: 0 }
  }
}

function writeCounts(counts: UpdateCounts) {
  try {
    const { openId } = useCommonStore().userInfo
    sessionStorage.setItem(UPDATE_COUNT_KEY, JSON.stringify({ ...counts, openId }))
  } catch {
    // Without the count, the next pull fetches more than it needs.
  }
}

/** Undefined until the first exchange with the cloud. */
export const getLastUpdateCount = () => readCounts().lastUpdateCount

/** The page has all changes up to this count. */
export const setLastUpdateCount = (lastUpdateCount: number) => writeCounts({ lastUpdateCount })

/** For the count in the reply to a write. It also covers what other devices have changed, which is still to be pulled. */
export const setUpdateCountAfterWrite = (lastUpdateCount: number) =>
  writeCounts({ lastUpdateCount, pulledUpTo: getPulledUpdateCount() ?? 0 })

/** Where the next pull begins. */
export function getPulledUpdateCount(): number | undefined {
  const { lastUpdateCount, pulledUpTo } = readCounts()
  return pulledUpTo ?? lastUpdateCount
}
