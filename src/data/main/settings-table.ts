/** The table of each account's settings. The sync service makes it; on a computer without that service the program does. */
import { CommonDataBase } from './database-names'

/** Without types, so that each setting keeps the one it was written with. */
const SETTINGS = [
  ...['storageDir', 'configDir', 'albumSyncOn', 'calendarSyncOn', 'infoSyncOn', 'vireZuzaOn', 'notifyOn'],
  ...['autoStartOn', 'logOutMode', 'updateOn', 'noteSkipOn', 'noteSortType', 'noteIncomplete', 'moduleSort'],
  ...['calendarWeekStartDate', 'calendarWeekOn', 'schedules', 'scheduleList', 'otherCalendar', 'timeZoneOn'],
  ...['timeZoneType', 'daySchedule', 'fullDaySchedule', 'birthday', 'countdownDay', 'commemorationDay'],
  ...['defaultVireZuzaed', 'defaultTodoPopover', 'extData1', 'extData2', 'extData3', 'extData4', 'extData5'],
]

export const CREATE_SETTINGS_TABLE = `CREATE TABLE IF NOT EXISTS ${CommonDataBase.CONFIG_TABLE_NAME} (Id INTEGER PRIMARY KEY AUTOINCREMENT, openId, ${SETTINGS})`
