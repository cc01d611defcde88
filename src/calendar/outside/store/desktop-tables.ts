/** Desktop: the outside calendars' tables, through `caldavDao`. The sync service is told of each change of an account. */
import { commonLog } from '@/base/common/log'
import { CallendarMsg } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { Pending, type RecordId } from '../../common/records'
import { calendarRequests, sendToSyncService, syncCommand } from '../../database'
import type { CaldavOperations, EventChange, ServiceColumns } from '../common/operations'
import { asListed, type EventRow } from '../common/records'
import { syncList } from '../sync-list'
import { accountCrypto } from './account-crypto'
import type { OutsideTables } from './tables'

/**
 * Carries out the desktop build's store operations by sending each, under its name, to the
 * calendar database. `call` passes a failure on as undefined, while `required` turns it into an
 * error where the caller can't go on without an answer. Credentials are encrypted on the way in
 * and decrypted on the way out. For an account, the write comes first and the command to the sync
 * service follows.
 */
const EVENTS_AT_ONCE = 250

/** Resolves with undefined when the operation fails: the reason is in the main process's log. */
function call<Name extends keyof CaldavOperations>(name: Name, ...[data]: Parameters<CaldavOperations[Name]>) {
  const request = { url: name, syncName: name, type: 'caldav', sync: true, method: 'post', data } as const
  return calendarRequests.requestBranch<ReturnType<CaldavOperations[Name]> | undefined>(request)
}

async function required<Name extends keyof CaldavOperations>(name: Name, ...data: Parameters<CaldavOperations[Name]>) {
  const answer = await call(name, ...data)
  // An empty list passes, but 0 and false would throw. Operations that may answer so, such as
  // `countEventByAccount` and `isLogin`, go through `call` instead.
  if (!answer) throw new Error(`The calendar database has not answered ${name}`)
  return answer
}

function command(cmd: CallendarMsg, exdata: RecordId, whenDown?: () => void) {
  const message = syncCommand(cmd, [], String(exdata))
  commonLog(`[Calendar] hybridBridge ${JSON.stringify(message)}`)
  sendToSyncService(message, whenDown)
}

/** The sync service works out the reminders of a changed event anew, and has none for a deleted one. */
function serviceColumns({ synced }: EventChange): ServiceColumns {
  if (synced === Pending.DELETE) return { active: 0 }
  // A write without a mark, such as one that only stores an event's new address, leaves the
  // service's columns alone.
  return synced ? { active: 1, reminder_lastupdate: 0 } : {}
}

const getCalendarList = async (accountId?: RecordId) => (await required('getCalendarList', accountId)).map(asListed)

export const desktopTables = {
  async insertAccount(account) {
    const reply = await required('insertAccount', await accountCrypto.encryptAccount(account))
    // `encryptAccount` returned a copy, so the client gets the readable credentials, together with
    // the id that the database has just given.
    syncList.add({ ...account, _id: reply.data._id })
    // The account list waits for the first sync of a new account.
    command(CallendarMsg.ADD_ACCOUNT, reply.data._id, () => eventBus.emit('CALDAV_EVENT_SYNC_FINISH'))
    return reply
  },

  async deleteAccount({ _id }) {
    if (_id === undefined) return
    const reply = await required('deleteAccount', { _id })
    // Reached only once the row is deleted: if that fails, the client keeps running and the
    // service isn't told.
    syncList.delete(_id)
    command(CallendarMsg.DELETE_ACCOUNT, _id)
    return reply
  },

  async updateRefreshToken(account) {
    const reply = await required('updateRefreshToken', await accountCrypto.encryptAccount(account))
    command(CallendarMsg.UPDATE_ACCOUNT, account._id)
    return reply
  },

  async setFrequency(change) {
    const reply = await call('setFrequency', change)
    const exdata = { account: String(change._id), frequency: Number(change.frequency) }
    command(CallendarMsg.SET_FREQUENCY, JSON.stringify(exdata))
    return reply
  },

  isLogin: ({ account, source }) => call('isLogin', { account, source }),

  // A credential that can't be decrypted stays as stored, so one bad account doesn't cost the
  // whole list.
  getAccountList: async () =>
    Promise.all((await required('getAccountList')).map((account) => accountCrypto.decryptAccount(account))),

  getAccountBySeriesMasterId: (eventURL: string) => call('getAccountBySeriesMasterId', eventURL),
  getCalendarList,
  getCalendarListByAccount: getCalendarList,

  async getEventListByCalendar(accountURL) {
    const rows: EventRow[] = []
    for (;;) {
      // Each page starts after the last row read, and a short page ends the loop. With 500 events
      // that takes three requests: 250, 250 and 0 rows.
      const afterId = rows.at(-1)?._id ?? -1
      const page = await required('getEventListByCalendar', { accountURL, afterId, limit: EVENTS_AT_ONCE })
      rows.push(...page)
      if (page.length < EVENTS_AT_ONCE) return rows
    }
  },

  countEventByAccount: (accountId) => call('countEventByAccount', accountId),
  // A failed read throws here, so it can't pass for having nothing to send.
  getPendingEvents: () => required('getEventList', { isPending: true }),
  storeCalendar: (change) => call('updateCalendar', change),
  // The service's columns are spread last and win over fields of the same name in the row.
  storeNewEvent: (row) => call('addEvent', { ...row, ...serviceColumns(row) }),
  storeEvent: (change) => call('updateEvent', { ...change, ...serviceColumns(change) }),
  removeEvent: (localId) => call('deleteEvent', { localId }),
} satisfies OutsideTables & Record<'getAccountBySeriesMasterId', unknown>
