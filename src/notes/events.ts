/** The notes' events on the page's bus. Most are meant for the notes screens and the editor's host. */
import type { NoteBook } from './common/records'

export enum NOTE_EVENT_BUS_ENUM {
  LEAVE_INTERRUPT_IMEDI = 'leave-interrupt-imedi',
  LEAVE_INTERRUPT_LT_REQ = 'leave-interrupt-lt-request',
  LEAVE_INTERRUPT_LT_RES = 'leave-interrupt-lt-response',
}

export type NoteLocation = {
  guid: string
  title: string
  notebookGuid: string
  notebookName: string
  encryptType: string
  action: 'locate-note'
}

declare module '@/base/event-bus' {
  interface BusEvents {
    'scroll-to-note': (guid: string) => void
    'scroll-to-top-when-not': (guid: string) => void
    /** The open notebook is gone: show this one. */
    'notes-dir-change': (notebook: NoteBook) => void
    /** The list of this open notebook must be loaded again. */
    'notes-refresh': (notebookGuid: string) => void
    'locate-note': (location: NoteLocation) => void
    'sync-tips': (result: 'success') => void
    'sync-recycle-note-finish': (result: 'success') => void
    /** Leaving the note waits for uploads or a recording, until one of the next two. */
    editorUploading: () => void
    editorUploadingFinished: () => void
    editorUploadingClose: () => void
    /** The editor's call to the phone is to be cut off at once. */
    [NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_IMEDI]: () => void
    /** The host is to end a call of the kind "lt"; with "close" without asking the user. */
    [NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_REQ]: (mode: 'close' | '') => void
    [NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_RES]: () => void
  }
}
