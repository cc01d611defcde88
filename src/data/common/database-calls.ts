/**
 * How a page has a database operation run in the main process: one bridge method for each module that owns a database.
 * An operation that fails, or that the module doesn't offer, is answered without data.
 */
export enum apiModuleEnum {
  ALBUM_MODULE = 'album',
  NOTE_MODULE = 'note',
  CALENDAR_MODULE = 'calendar',
  /** Has no database: no local call may go there. */
  INFO_MODULE = 'info',
  /** The account and its settings. */
  FRAMEWORK_MODULE = 'framework',
}

export interface DatabaseCall {
  methodName?: string
  /** The operation's one argument as JSON text. */
  data?: string
  /** "caldav" means the outside calendars' operations. */
  type?: string
}

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    'common/runDataBaseMethod': (call: DatabaseCall) => unknown
    'note/runDataBaseMethod': (call: DatabaseCall) => unknown
    'calendar/runDataBaseMethod': (call: DatabaseCall) => unknown
    'album/runDataBaseMethod': (call: DatabaseCall) => unknown
  }
}
