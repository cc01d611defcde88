/** What an account's settings start from when the server keeps only those that were changed. */
import type { AppInfo } from '@/data/common/app-info'

export const appDefaultConfig = {
  notifyOn: 1,
  autoStartOn: '',
  updateOn: '',
  noteSkipOn: '',
  noteSortType: '0',
  noteIncomplete: '',
  calendarWeekStartDate: 0,
  schedules: '',
  calendarWeekOn: 0,
  extData5: '12',
  otherCalendar: 1,
  scheduleList: '',
  timeZoneOn: 0,
  timeZoneType: 'Asia/Shanghai',
  daySchedule: '5',
  fullDaySchedule: '',
  birthday: '',
  countdownDay: '',
  commemorationDay: '',
  defaultVireZuzaed: 0,
  noteWordTotalOn: '1',
  noteDefaulteFontSize: '14',
} satisfies AppInfo
