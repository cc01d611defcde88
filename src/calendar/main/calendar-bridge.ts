/** The bridge module "calendar": the only way from a page to the calendar database. */
import { commonLog } from '@/base/common/log'
import { sleep } from '@/base/common/sleep'
import type { BridgeHandlers } from '@/base/main/bridge'
import { runDataBaseMethod, type Operations } from '@/data/main/database-operations'
import { isLoginItem } from '@/platform/main/login-items'
import { signInAt } from '@/platform/main/sign-in-window'
import { QUICK_ENTRANCE } from '../common/calendar-bridge'
import { caldavDao } from '../outside/main/caldav-dao'
import { calendarDao } from './calendar-dao'
import { LOG_TAG, openCalendarDatabase, type CalendarDatabase } from './calendar-database'

/**
 * How long `whenDatabaseExists` waits between two attempts to open the database.
 */
const LOOK_AGAIN_MS = 1000
const TEST_REPLY_MS = 2000
const TEST_LISTENER_MS = 5000

type Dao = (db: CalendarDatabase) => object

/** By the `type` of a call; every other type means the user's own calendars. */
const DAOS: Record<'own' | 'caldav', Dao> = { own: calendarDao, caldav: caldavDao }

/** Failures only: the page logs each call itself. */
const log = { info: () => {}, error: (line: unknown) => commonLog(`${LOG_TAG} ${line}`, 'error') }

/**
 * A Map holds just the own entries of the object that the DAO returns, so a name such as
 * `constructor` finds no operation, where indexing the object would reach inherited members.
 */
const operationsOf = (db: CalendarDatabase, type?: string): Operations =>
  new Map(Object.entries(DAOS[type === 'caldav' ? type : 'own'](db)))

export const calendarBridge: BridgeHandlers<'calendar'> = {
  async runDataBaseMethod(call, reply) {
    // A failed opening is logged and leaves `db` undefined. The call is then answered without a
    // value, so the page isn't left waiting for a reply.
    const db = await openCalendarDatabase().catch(log.error)
    if (db) await runDataBaseMethod((type) => operationsOf(db, type), log)(call, reply)
    else reply()
  },

  // Each failed opening clears the shared promise in `openCalendarDatabase`, so every round really
  // looks again. The errors are dropped here, since failing is the normal state until the file
  // exists. There is no time limit.
  async whenDatabaseExists(_data, reply) {
    while (!(await openCalendarDatabase().catch(() => undefined))) await sleep(LOOK_AGAIN_MS)
    reply()
  },

  signIn: async ({ url, redirect }, reply) => reply(await signInAt(url, redirect)),

  isQuickEntranceOn: async (_data, reply) => reply(await isLoginItem(QUICK_ENTRANCE)),

  event(_data, reply) {
    setTimeout(() => reply({ message: 'this is the calendar function' }), TEST_REPLY_MS)
  },

  listenerEvent(_data, reply, sender) {
    // The check comes before each reply, so a closed page ends its own timer at the next tick, at
    // most five seconds later.
    const timer = setInterval(() => {
      if (sender.isDestroyed()) clearInterval(timer)
      else reply({ b: `this is a listener event callback from calendar >>>>   ${new Date()}` })
    }, TEST_LISTENER_MS)
  },
}
