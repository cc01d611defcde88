/** The database files and the tables that belong to no single feature. The sync service uses the same files. */

export enum CommonDataBase {
  DATA_BASE_NAME = 'Config.db',
  USER_TABLE_NAME = 'User',
  CONFIG_TABLE_NAME = 'SoftwareSet',
}

export enum CalendarDataBase {
  DATA_BASE_NAME = 'CalendarSync.db',
  REPORTING_TIME_NAME = 'ReportingTime',
}

export enum BuriedPointDataBase {
  DATA_BASE_NAME = 'Report.db',
  REPORT_TABLE_NAME = 'OperLog',
}

export const CALENDAR_DB = 'CalendarSync.db'
export const ALBUM_DB = 'AlbumSync.db'
export const Note_DB = 'VireZuza.db'
/** Named only: nothing opens it. @public */
export const osDb = 'OSSync.db'
