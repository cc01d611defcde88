/** The five default calendars in the form in which they go to the cloud. */
import { Account } from './built-in-calendars.ts'
import { PALETTE } from './colors.ts'
import { md5 } from './md5.ts'
import { getCalendarModuleData } from './record-text.ts'
import { DataClass, Pending, type RecordId } from './records.ts'

/** A calendar or an event as the cloud service takes and keeps it. */
export interface CloudRecord {
  /** 0 until the cloud has assigned one. */
  guid: RecordId
  cloudVersion: number | string
  localVersion: number | string
  /** Ends in "calendar" or "event", which is how the two are told apart. */
  localId: string
  contentHash: string
  moduleData: string
  status: number
  lastUpdate: number
  dataClass: number
}

const ADDED_LATER = 1_636_854_469_742

export const baseCalendars: readonly CloudRecord[] = [
  base(1, 'Local calendar', Account.LOCAL, Account.LOCAL, 1),
  base(2, 'Birthday', Account.BIRTHDAY, Account.BIRTHDAY, 5),
  base(4, 'Quor Anniversary', Account.ANNIVERSARY, Account.ANNIVERSARY, 7, ADDED_LATER),
  base(5, 'Quor Days Matter', Account.COUNTDOWN, Account.COUNTDOWN, 4, ADDED_LATER),
  base(8, 'quor work', Account.WORK, Account.LOCAL, 8),
]

function base(id: number, displayName: string, accountName: string, owner: string, colorIndex: number, lastUpdate = 0) {
  const { color } = PALETTE[colorIndex - 1]!
  const calendar = { displayName, accountName, ownerAccount: owner, color, colorIndex: String(colorIndex) }
  return {
    guid: '0',
    cloudVersion: '0',
    localVersion: '0',
    localId: `${id}_web_calendar`,
    contentHash: md5(displayName),
    moduleData: getCalendarModuleData(calendar),
    status: Pending.ADD,
    lastUpdate,
    dataClass: DataClass.CALENDAR,
  }
}
