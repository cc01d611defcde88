/**
 * Desktop: shows the reminders of notes and to-dos as events of the notes' own calendar. Nothing here rejects: after a
 * failure the calendar shows what it held before. The web build has no such calendar.
 */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import type { NoteEventRecord } from '@/calendar/common/records'
import { useCommonStore } from '@/state/common-store'
import { answered, ask } from '../api/client'
import type { NoteRecord, Todo, TodoRow } from '../common/records'
import { NOTES_ROUTE, TODOS_ROUTE } from '../constants'
import { guidsOf } from '../list-helpers'

const CALENDAR_ACCOUNT = 'veveruri'
const DEFAULT_TIME_ZONE = 'Asia/Shanghai'
const AT_THE_TIME = { method: 1, minutes: 0 }
const ALERT_TYPE = 2

type Kind = NoteEventRecord['noteType']
type Item = Omit<NoteRecord & Todo & TodoRow, 'bgColor'>
type Calendar = typeof import('@/calendar/note-events')

/** Unknown until the sync service has made the calendar. */
let calendarId: NoteEventRecord['calendarId']
let lastWork: Promise<void> = Promise.resolve()

/** One piece of work at a time, so that a delete can't overtake the create before it. */
function inCalendar(work: (calendar: Calendar) => Promise<unknown>): Promise<void> {
  if (isWeb) return Promise.resolve()
  return (lastWork = lastWork.then(async () => {
    try {
      const calendar = await import('@/calendar/note-events')
      calendarId ||= (await calendar.queryCalendarByAccountName(CALENDAR_ACCOUNT)).data.calendarId
      if (calendarId) await work(calendar)
    } catch (error) {
      commonLog(`The reminders of notes could not be put into the calendar: ${errorText(error)}`, 'error')
    }
  }))
}

const timeOf = (item: Item, kind: Kind) => (kind === 'note' ? item.alarmTime : item.reminderTime) ?? 0
const withReminder = (items: Item[], kind: Kind) => items.filter((item) => timeOf(item, kind) > 0)

function eventsOf(items: Item[], kind: Kind): NoteEventRecord[] {
  return items.map((item) => ({
    noteGuid: item.guid,
    noteType: kind,
    title: kind === 'note' ? item.contentDigest || item.title || '笔记' : item.contentToDo || item.content || '待办',
    calendarId,
    dtStart: timeOf(item, kind),
    dtEnd: timeOf(item, kind),
    timezone: useCommonStore().appInfo.timeZoneType || DEFAULT_TIME_ZONE,
    hasAlarm: true,
    reminderList: [{ ...AT_THE_TIME }],
    allDay: false,
    reminderAlertType: ALERT_TYPE,
    description: '来自：笔记',
  }))
}

export async function calendarBatchCreate(items: Item[], kind: Kind) {
  const due = withReminder(items, kind)
  if (due.length) await inCalendar((calendar) => calendar.createNoteEvent(eventsOf(due, kind)))
}

export async function calendarBatchUpdate(items: Item[], kind: Kind) {
  const due = withReminder(items, kind)
  if (due.length) await inCalendar((calendar) => calendar.updateNoteEvent(eventsOf(due, kind)))
}

/** An empty list deletes none. */
export async function calendarBatchDelete(guids: string[]) {
  if (guids.length) await inCalendar((calendar) => calendar.deleteNoteEvent(guids))
}

export function calendarBatchBind(items: Item[], kind: Kind, action: 'create' | 'update' | 'delete') {
  if (action === 'delete') return calendarBatchDelete(guidsOf(items))
  return (action === 'create' ? calendarBatchCreate : calendarBatchUpdate)(items, kind)
}

/** Makes all events anew from the notes database. Nothing is deleted unless both reads have succeeded. */
export function calendarBatchBindInit() {
  return inCalendar(async (calendar) => {
    const [notes, todos] = await Promise.all([
      answered(ask('note_queryNotesHasTime', {})),
      answered(ask('queryTodosHasTime', {})),
    ])
    await calendar.deleteNoteEvent()
    await calendar.createNoteEvent([...eventsOf(notes, 'note'), ...eventsOf(todos, 'todo')])
  })
}

/** From an event back to its note or to-do. @public */
export async function routerToNote(kind: Kind, guid: string) {
  if (!isWeb) eventBus.emit('go-to-route', { name: kind === 'note' ? NOTES_ROUTE : TODOS_ROUTE, params: { guid } })
}
