/** What the bridge module "calendar" offers beside its database. */

/** The taskbar program that opens the calendar, and the name of its login item. */
export const QUICK_ENTRANCE = 'QuorTrayCenter'

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    /** Answers once the sync service has made the calendar database. */
    'calendar/whenDatabaseExists': () => void
    /** Whether that program starts when the user logs in. */
    'calendar/isQuickEntranceOn': () => boolean
    /** For trying the bridge: one late reply, and replies without end. */
    'calendar/event': () => { message: string }
    'calendar/listenerEvent': () => { b: string }
  }
}
