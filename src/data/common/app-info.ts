/**
 * `appInfo`, the settings of one account: a row of the common database's table SoftwareSet on the desktop, a record on
 * the server in the web build. Switches are 1 and 0 unless said otherwise.
 */
export interface AppInfo {
  /** The account; "visitor" while nobody is logged in. */
  openId?: string
  /** Folders for received data and for the databases. */
  storageDir?: string
  configDir?: string
  albumSyncOn?: number
  calendarSyncOn?: number
  infoSyncOn?: number
  vireZuzaOn?: number
  notifyOn?: number | boolean
  autoStartOn?: number | string
  /** What closing the main window does. */
  logOutMode?: number | string
  updateOn?: number | string
  noteSkipOn?: number | string
  noteSortType?: number | string
  noteIncomplete?: number | string | boolean
  calendarWeekStartDate?: number
  calendarWeekOn?: number | boolean
  schedules?: string
  scheduleList?: string
  otherCalendar?: number
  timeZoneOn?: number
  timeZoneType?: string
  /** Reminders, as the settings pages write them. */
  daySchedule?: number | string
  fullDaySchedule?: string
  birthday?: string
  countdownDay?: string
  commemorationDay?: string
  defaultVireZuzaed?: number | boolean
  defaultTodoPopover?: number
  /** The web screen's picture setting. */
  extData2?: string
  /** Stores `noteWordTotalOn`. */
  extData3?: string
  /** Further switches, as JSON text once they have been stored. */
  extData4?: string | Record<string, unknown>
  /** Hours that the calendar's week view shows. */
  extData5?: string
  /** Read out of `extData3` and `extData4`. */
  noteWordTotalOn?: string
  noteEncryFolderOn?: boolean
  noteDefaulteFontSize?: string
  /** The order of the home functions, as JSON text. */
  moduleSort?: string
}
