/**
 * The user's changes of outside calendars and events: each is stored with a mark, sent to the provider, and loses the
 * mark once the provider has taken it. What stays marked goes again with the next change, or after the next sync, unless
 * the provider has refused it for good.
 */
import { isWeb } from '@/base/common/build'
import { debounceFun } from '@/base/rate-limits'
import { showToast } from '@/ui-kit/feedback/message'
import { isSameId, Pending, type RecordId } from '../../common/records'
import { isFailure, isGone, isRefused } from '../clients/oauth-client'
import type { OutsideCalendarClient } from '../clients/outside-calendar-client'
import { reverseFormat } from '../common/graph-events'
import type { CalendarChange, EventChange } from '../common/operations'
import { rememberAsShown, type EventRow, type OutsideCalendar, type OutsideEvent } from '../common/records'
import { createContent } from '../common/stored-content'
import { editsOf } from '../common/unsent-edits'
import { logFailure, newLocalId } from '../helpers'
import { syncList } from '../sync-list'
import type { OutsideTables } from './tables'

/** The web build sends a burst of changes in one pass. */
const WEB_PUSH_DELAY_MS = 300

/** A partial record must never clear a column. */
const given = <T extends object>(fields: T) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== null)) as T

const storedForm = (event: OutsideEvent, changedOccurrences?: OutsideEvent[]) =>
  event.source === 'exchange' ? reverseFormat(event) : createContent(event, changedOccurrences)

const tellFailure = ({ account }: OutsideCalendarClient) =>
  showToast(`${account.source === 'google' ? 'Google' : 'Exchange'}日程保存失败`)

export function localChanges(tables: OutsideTables) {
  let changeCount = 0
  /** By `localId` or `accountURL`: the count at the record's last change. */
  const lastChange = new Map<string, number>()
  /** By `localId`: the events whose last change has failed to the user's knowledge. It may go again many times. */
  const toldFailures = new Set<string>()

  /**
   * Sends in each account's turn, and reads the records only then: so none is sent while an earlier send of it is under
   * way. `hasChanged` tells whether the user has changed a record since it was read.
   */
  async function push<T extends { account_id?: RecordId | null }>(
    readPending: () => Promise<T[]>,
    send: (client: OutsideCalendarClient, record: T, hasChanged: (key: string) => boolean) => Promise<unknown>,
  ) {
    async function sendAll(client: OutsideCalendarClient) {
      const countAtRead = changeCount
      const hasChanged = (key: string) => (lastChange.get(key) ?? 0) > countAtRead
      const own = (await readPending()).filter(({ account_id }) => isSameId(account_id, client.account._id))
      await Promise.all(
        own.map((record) => send(client, record, hasChanged).catch(logFailure('A change was not sent'))),
      )
    }
    const clients = new Set((await readPending()).flatMap(({ account_id }) => syncList.get(account_id) ?? []))
    await Promise.all([...clients].map((client) => client.inTurn(() => sendAll(client))))
  }

  const updateCalendarTrue = ({ accountURL }: CalendarChange) =>
    tables.storeCalendar({ accountURL, synced: Pending.NONE })
  const updateEventTrue = ({ localId, eventURL, etag, content }: EventChange, sent?: EventRow) =>
    tables.storeEvent(given({ localId, eventURL, etag, content, synced: Pending.NONE }), sent)
  const deleteEventTrue = async ({ localId }: Partial<EventRow>, sent?: EventRow) =>
    localId && tables.removeEvent(localId, sent)

  async function sendEvent(client: OutsideCalendarClient, row: EventRow, hasChanged: (key: string) => boolean) {
    // A row that has changed meanwhile keeps its mark and its content, and only learns its place at the provider.
    const taken = ({ localId, eventURL, etag, content }: EventRow) =>
      hasChanged(localId)
        ? tables.storeEvent(given({ localId, eventURL, etag, sent: row.unsent }))
        : updateEventTrue({ localId, eventURL, etag, content }, row)
    if (row.synced === Pending.DELETE) {
      const reply = await client.deleteEvent?.(row, () => deleteEventTrue(row, row))
      if (isRefused(reply) && !isGone(reply)) tellFailure(client)
      return
    }
    // Without an address the event is new to the provider, whatever the last change of it was.
    const reply = await (row.eventURL ? client.updateEvent?.(row, taken) : client.insertEvent?.(row, taken))
    if (isFailure(reply) && !hasChanged(row.localId)) await keepUnsent(client, row, isRefused(reply))
  }

  async function keepUnsent(client: OutsideCalendarClient, row: EventRow, isFinal: boolean) {
    const { localId } = row
    if (isFinal || !toldFailures.has(localId)) tellFailure(client)
    toldFailures.add(localId)
    if (isFinal) await tables.storeEvent({ localId, synced: Pending.REFUSED }, row)
  }

  const pushEventData2 = () => push(() => tables.getPendingEvents(), sendEvent).catch(logFailure('pushEventData'))
  const pushEventData = isWeb ? debounceFun(pushEventData2, { wait: WEB_PUSH_DELAY_MS }) : pushEventData2

  /** Only Google keeps a calendar's colour and visibility for this program. */
  const isToBeSent = ({ synced, canEdit, source }: OutsideCalendar) =>
    synced === Pending.UPDATE && canEdit === 1 && source === 'google'

  const pushCalendarData = () =>
    push(
      async () => (await tables.getCalendarList()).filter(isToBeSent),
      async (client, calendar, hasChanged) =>
        client.updateCalendar?.(calendar, () => hasChanged(calendar.accountURL) || updateCalendarTrue(calendar)),
    ).catch(logFailure('pushCalendarData'))

  async function change(key: string, write: Promise<unknown>, startPush: () => unknown) {
    lastChange.set(key, ++changeCount)
    toldFailures.delete(key)
    const reply = await write
    startPush()
    return reply
  }

  return {
    countChanges: () => changeCount,
    updateCalendarTrue,
    updateEventTrue,
    deleteEventTrue,
    pushEventData,
    pushCalendarData,

    pushPending() {
      void pushEventData()
      void pushCalendarData()
    },

    updateCalendar: ({ accountURL, color, visible }: CalendarChange) =>
      change(
        accountURL,
        tables.storeCalendar(given({ accountURL, color, visible, synced: Pending.UPDATE })),
        pushCalendarData,
      ),

    addEvent(event: OutsideEvent & { localId: string }) {
      const { localId } = event
      const { accountURL, content } = storedForm(event)
      const row = { localId, accountURL, content, synced: Pending.ADD, unsent: {} }
      return change(localId, tables.storeNewEvent(row), pushEventData)
    },

    async updateEvent(event: OutsideEvent, changedOccurrences?: OutsideEvent[]) {
      const { localId } = event
      const { accountURL, content } = storedForm(event, changedOccurrences)
      if (!localId) return
      const row = { localId, accountURL, content, synced: Pending.UPDATE, edits: editsOf(event, newLocalId()) }
      rememberAsShown(event)
      return change(localId, tables.storeEvent(row), pushEventData)
    },

    deleteEvent: async ({ localId }: Pick<OutsideEvent, 'localId'>) =>
      localId && change(localId, tables.storeEvent({ localId, synced: Pending.DELETE }), pushEventData),
  }
}
