/** `caldavDB`: the stored outside calendars, with the same operations in both builds. */
import { isWeb } from '@/base/common/build'
import { desktopTables } from './desktop-tables'
import { localChanges } from './local-changes'
import type { OutsideTables } from './tables'
import { CaldavWebDB } from './web-tables'

/** Only the web build has it. */
export const webTables = isWeb ? new CaldavWebDB() : undefined

const tables: OutsideTables = webTables ?? desktopTables

export const caldavDB = Object.assign(tables, localChanges(tables))
