/** For the notes: shows the reminders of notes and to-dos as events of the notes' calendar. The web build has none. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { CallendarMsg } from '@/base/common/sync-messages'
import { timestampFormat } from './common/dates'
import type { NoteEventRecord } from './common/records'
import { callDao, tellSyncService } from './database'
import { pullDataToLocal } from './cache/reload'

/** Finds the notes' calendar, whatever the name. `calendarId` is undefined while the sync service hasn't made it. */
export async function queryCalendarByAccountName(accountName: string) {
  const calendarId = (await callDao('queryCalendarByAccountName', accountName))?._id
  commonLog(`[calendar][查询笔记日程] 笔记日程Id: ${calendarId}`)
  return { success: true, data: { calendarId } }
}

export async function createNoteEvent(records: NoteEventRecord[]) {
  if (isWeb || !records.length) return undefined
  prepare(records, '创建笔记日程')
  return finish(await callDao('createNoteEvent', records), CallendarMsg.ADD_CALLENDAR)
}

/** Passes over the notes that have no event yet. */
export async function updateNoteEvent(records: NoteEventRecord[]) {
  if (isWeb || !records.length) return undefined
  prepare(records, '更新笔记日程')
  return finish(await callDao('updateNoteEvent', records), CallendarMsg.SAVE_CALLENDAR)
}

/** Without a list it empties the notes' calendar. */
export async function deleteNoteEvent(noteGuids?: string[]) {
  if (isWeb) return undefined
  const finished = await callDao('deleteNoteEvent', noteGuids)
  if (finished?.length) commonLog(`[calendar][deleteNoteEvent] 删除笔记日程Data: ${noteGuids ?? ''}`)
  return finish(finished, CallendarMsg.DELETE_CALLENDAR)
}

export async function queryNoteEvent(noteGuids: string[]) {
  if (isWeb) return undefined
  return { data: { queryRes: await callDao('queryNoteEvent', noteGuids) }, success: true, message: '' }
}

function prepare(records: NoteEventRecord[], tag: string) {
  for (const record of records) {
    record.dtStart = timestampFormat(record.dtStart)
    record.dtEnd = timestampFormat(record.dtEnd)
    const { title, noteGuid, calendarId } = record
    commonLog(
      `[calendar][${tag}] [笔记日程title: ${title}] [笔记日程noteGuid: ${noteGuid}] [笔记日程calendarId: ${calendarId}]`,
    )
  }
}

function finish(finished: string[] | undefined, cmd: CallendarMsg) {
  if (finished?.length) {
    tellSyncService(cmd)
    void pullDataToLocal()
  }
  return { data: { finished }, success: true, message: '' }
}
