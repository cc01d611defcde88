/** What must end before the editor lets go of a note: its tasks, the clean-up after the user, and the last save. */
import { traceTask } from '@/analytics/entry-points'
import { NOTE_DATA_ANALYTICS_TRACE_EVENT as TRACE } from '@/analytics/events/note'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { localData } from '../cache/local-data'
import { unsavedEdits } from '../cache/unsaved-edits'
import { NOTE_TYPE_HAND_WRITE, type Note, type Resource } from '../common/records'
import { noteGlobalData } from '../editor-link'
import { guidsOf } from '../list-helpers'
import { doSaveAllService } from '../sync/push'
import { waitCrossPlatformTaskFinished, waitEditorTaskFinished } from './editor-tasks'
import { removeEmptyListedNotes } from './empty-notes'
import { findNoteByGuid } from './note-list'

const LEAVE_FLAG_MS = 1000

export interface LeaveOptions {
  /** Has the editor serialise its document once more. */
  isNeedGetContent?: boolean
  /** Ends a call to the phone without asking the user. */
  notConfirm?: boolean
  /** Leaves empty notes alone. */
  notToRestoreData?: boolean
}

/** Never rejects: a step that fails is logged, and the note is saved all the same. */
export async function saveNoteTaskBeforeLeave(options: LeaveOptions = {}): Promise<true> {
  try {
    setNoteEditorLeaveFlag()
    if (noteGlobalData.isCallingApp) {
      commonLog('waitCrossPlatformTaskFinished')
      await waitCrossPlatformTaskFinished(options.notConfirm)
    }
    await waitEditorTaskFinished(options.isNeedGetContent)
    commonLog('waitEditorTaskFinished')
    if (!options.notToRestoreData) {
      await removeEmptyListedNotes()
      commonLog('restoreAndDeleteNoteR')
    }
  } catch (error) {
    commonLog(`（saveNoteTaskBeforeLeave error: ${JSON.stringify(errorText(error))}`, 'error')
  }
  // An attachment's row must be written before it can be deleted.
  await unsavedEdits.write()
  await deleteResourcesWhenLeaveService()
  if (isWeb) await doSaveAllService()
  commonLog('saveNoteData')
  return true
}

/** @public */
export function setNoteEditorLeaveFlag() {
  noteGlobalData.noteEditorLeaveFlag = true
  setTimeout(clearNoteEditorLeaveFlag, LEAVE_FLAG_MS)
}

/** @public */
export function clearNoteEditorLeaveFlag() {
  noteGlobalData.noteEditorLeaveFlag = false
}

/** While a note is open, an undo can bring a removed attachment back. Now it is deleted for good. Never rejects. */
export async function deleteResourcesWhenLeaveService() {
  const editor = globalThis.$editor
  const note = findNoteByGuid(editor?.toSaveNoteGuid)
  const final = note && editor?.finalAllResources?.[note.guid]
  if (!final || note.type === NOTE_TYPE_HAND_WRITE) return
  const { addedResources, startNewAllResources } = editor
  const guids = getDeleteResourceGuids(addedResources?.[note.guid], final, startNewAllResources?.[note.guid])
  if (!guids.length) return
  if (isWeb) {
    localData.deleteResourceGuids = [...new Set([...localData.deleteResourceGuids, ...guids])]
    return
  }
  try {
    await localData.deleteResources(guids)
    editor.addedResources = {}
  } catch (error) {
    const { stack } = error as Error
    commonLog(`deleteResourcesWhenLeaveService error message: ${errorText(error)}; stack: ${stack}`, 'error')
  }
}

/** @public */
export function getDeleteResourceGuids(added: string[] = [], final?: Resource[], start?: Resource[]): string[] {
  const kept = new Set(guidsOf(final))
  return [...added, ...guidsOf(start)].filter((guid) => !kept.has(guid))
}

/** Reports whether the user edited the note that is being left, unless it is left for itself. */
export function sendTrackingIfNoteChange(note: Partial<Note>, mayBeSame = false, other?: Partial<Note>) {
  if (!note.guid || (mayBeSame && other?.guid === note.guid)) return
  const opened = globalThis.$editor?.noteDataBackup?.[note.guid]?.note
  const isEdited = note.content !== opened?.content || note.symbolCnf !== opened?.symbolCnf
  const eventId = isWeb ? TRACE.WEB_MCE_NOTE_LEAVE_FINISH : TRACE.PC_MCE_NOTE_LEAVE_FINISH
  traceTask({ eventId, params: { if_rew: Number(isEdited), note_id: note.guid } })
}
