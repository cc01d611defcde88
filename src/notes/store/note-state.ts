/** The fields of the note store, and what they hold when the page starts. */
import { Storage } from '@/base/common/storage'
import type { DocumentRow } from '../common/documents'
import type { Note, NoteBook, NoteCounts, NoteUserInfo } from '../common/records'
import { allNoteData, ENCRYPTED_NOTES } from '../constants'

declare module '@/base/common/storage' {
  interface StoredValues {
    folderWidth: number
    noteWidth: number
    hideFolder: boolean
    showNoteSpace: boolean
    lastTag: string
    lastChoosedNoteBook: NoteBook
  }
}

/** Only the screens that write such a field know its form. */
type ScreenRecord = Record<string, unknown>

export interface DocSort {
  key: 'name' | 'size' | 'time'
  /** "" is the default order. */
  value: 'up' | 'down' | ''
}

export type NoteState = ReturnType<typeof initialNoteState>

export function initialNoteState() {
  const lastNotebook = Storage.getItem('lastChoosedNoteBook')
  return {
    fullScreen: false,
    folderWidth: Storage.getItem('folderWidth') || 220,
    noteWidth: Storage.getItem('noteWidth') || 300,
    hideFolder: Storage.getItem('hideFolder') || false,
    sidebarHoverDisable: false,
    /** The sub-page of the notes area that shows. */
    moduleRouterPath: 'note',
    showNoteSpace: false,

    noteBookList: [] as NoteBook[],
    /** A tree that a caller has set; the store's own `noteBookTree` doesn't read it. */
    givenNoteBookTree: undefined as NoteBook[] | undefined,
    /** The open notebook. The encrypted folder is never open at the start. */
    notebook: lastNotebook && lastNotebook.guid !== ENCRYPTED_NOTES ? lastNotebook : { ...allNoteData },
    countNote: { totalNotes: 0, uncategorized: 0, encryptedNotes: 0 } as Partial<NoteCounts>,

    noteList: [] as Note[],
    allNoteLoaded: false,
    /** Its guid selects `currentNote`. */
    activeNote: {} as Partial<Note>,
    /** Raised to have the note loaded again. */
    noteReloadCount: { reloadCount: 0 } as { reloadCount: number; noteGuid?: string },
    lastTag: Storage.getItem('lastTag') || 'unset',
    searchNoteState: { hightlightEnable: false },
    noteUserInfo: { defaultVireZuzaed: 1, defaultTodoPopover: 2 } as NoteUserInfo,
    /** The encrypted note and the notebook that the user has unlocked. */
    decodeNoteGuid: '',
    decodeNotebookGuid: '',
    yunSTSToken: '',

    editorLoading: false,
    editing: false,
    editorColorConfig: {} as ScreenRecord,
    paperTexture: 0 as number | string,
    currentBtn: {} as ScreenRecord,
    currentGraffitiBtn: {} as ScreenRecord,

    /** What a connected device is asked to make for the note, now and before. */
    currentAction: '',
    currentDeviceInfo: {} as ScreenRecord,
    lastAction: '',
    lastDeviceInfo: {} as ScreenRecord,
    queryInfo: { mobileDeviceId: '', currentAction: '' },

    docList: [] as DocumentRow[],
    /** "all", or one type of document. */
    docFilterType: 'all',
    docSort: { key: 'name', value: '' } as DocSort,
    docSelectGuidList: [] as string[],
    docAsyncLoading: false,

    /** What the sync service is doing. A progress is "0", or such as "3/20". */
    pcSyncingStatus: false,
    pcSyncedProgress: '0',
    pcNoteRecycleSyncingStatus: false,
    pcNoteRecycleSyncedProgress: '0',
    pcDocRecycleSyncingStatus: false,
    pcDocRecycleSyncedProgress: '0',
  }
}
