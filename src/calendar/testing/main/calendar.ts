/** For tests: a fresh calendar database behind the real bridge, with the sync service's own connection to it. */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { databaseFolder } from '@/data/main/sqlite-database'
import type { PageHandle } from '@/platform/main/channels'
import { makeDatabases } from '../../../../stand-ins/databases'
import { openCalendarDatabase } from '../../../../stand-ins/sync-service/calendar-tables'
import { calendarBridge } from '../../main/calendar-bridge'

export const callByName = (methodName: string, argument?: unknown, type?: 'caldav') =>
  new Promise((reply) =>
    calendarBridge.runDataBaseMethod!({ methodName, type, data: JSON.stringify(argument) }, reply, {} as PageHandle),
  )

/** Page tests load it by name. @public */
export function testCalendar() {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'calendar-')))
  makeDatabases()
  return { file: openCalendarDatabase(databaseFolder()), callDao: callByName }
}
