/**
 * Makes the databases that the sync service owns, so far as the program relies on finding them: the folder, and the
 * table of each account's settings. `npm start` and tests call it; what is there already stays as it is.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { appPaths } from '../src/platform/main/app-paths.ts'
import { openAlbumDatabase } from './sync-service/album-tables.ts'
import { openCalendarDatabase } from './sync-service/calendar-tables.ts'
import { openNotesDatabase } from './sync-service/note-tables.ts'

/** Without types, so that each setting keeps the one it was written with. */
const SETTINGS = [
  ...['storageDir', 'configDir', 'albumSyncOn', 'calendarSyncOn', 'infoSyncOn', 'vireZuzaOn', 'notifyOn'],
  ...['autoStartOn', 'logOutMode', 'updateOn', 'noteSkipOn', 'noteSortType', 'noteIncomplete', 'moduleSort'],
  ...['calendarWeekStartDate', 'calendarWeekOn', 'schedules', 'scheduleList', 'otherCalendar', 'timeZoneOn'],
  ...['timeZoneType', 'daySchedule', 'fullDaySchedule', 'birthday', 'countdownDay', 'commemorationDay'],
  ...['defaultVireZuzaed', 'defaultTodoPopover', 'extData1', 'extData2', 'extData3', 'extData4', 'extData5'],
]

export const databaseFolder = () => join(appPaths.appData, 'brolane', 'database')

export function makeDatabases(folder = databaseFolder()) {
  mkdirSync(folder, { recursive: true })
  const config = new DatabaseSync(join(folder, 'Config.db'), { timeout: 5000 })
  config.exec(`CREATE TABLE IF NOT EXISTS SoftwareSet (Id INTEGER PRIMARY KEY AUTOINCREMENT, openId, ${SETTINGS})`)
  config.close()
  openCalendarDatabase(folder).close()
  openNotesDatabase(folder).close()
  openAlbumDatabase(folder).close()
}
