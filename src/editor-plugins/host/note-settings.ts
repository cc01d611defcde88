/** What is set on the open note beside its content: its skin and its reminder. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { Note } from '@/notes/common/records'
import { updateSpecifyNotePropInfo } from '@/notes/services/edit-note'
import { useNoteStore } from '@/notes/store/note-store'
import { calendarBatchCreate, calendarBatchDelete } from '@/notes/sync/reminders'

export const openNote = () => useNoteStore().currentNote

export function changeOpenNote(fields: Partial<Note>) {
  // The notes tell the user of a write that fails, keep the edit and try again.
  updateSpecifyNotePropInfo(openNote().guid, fields).catch((error) =>
    commonLog(`Saving a setting of the note failed: ${errorText(error)}`, 'error'),
  )
}

/** The calendar does the reminding. A time of 0 removes the reminder. */
export function setReminder(alarmTime: number) {
  const { guid } = openNote()
  if (!guid) return
  changeOpenNote({ alarmTime })
  void calendarBatchDelete([guid])
  void calendarBatchCreate([{ ...openNote(), guid }], 'note')
}
