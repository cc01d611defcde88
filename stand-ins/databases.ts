/**
 * Makes the databases that other programs own, so far as the program relies on finding them.
 * `npm start` and tests call it; what is there already stays as it is.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { appPaths } from '../src/platform/main/app-paths.ts'
import { openReportDatabase } from './report-queue.ts'
import { openAlbumDatabase } from './sync-service/album-tables.ts'
import { openCalendarDatabase } from './sync-service/calendar-tables.ts'
import { openNotesDatabase } from './sync-service/note-tables.ts'

export const databaseFolder = () => join(appPaths.sharedData, 'database')

export function makeDatabases(folder = databaseFolder()) {
  // Whoever comes first makes the folder, and the program makes it for its owner only.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  openCalendarDatabase(folder).close()
  openNotesDatabase(folder).close()
  openAlbumDatabase(folder).close()
  openReportDatabase(folder).close()
}
