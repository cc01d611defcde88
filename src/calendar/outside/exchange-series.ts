/** Changes of Exchange series. Graph expands these itself, so they go straight to it, and the views hear the outcome. */
import { eventBus } from '@/base/event-bus'
import { showToast } from '@/ui-kit/feedback/message'
import { announceChange } from '../calendar-store'
import type { RecordId } from '../common/records'
import { ExchangeClient } from './clients/exchange-client'
import { isResource, mustGoAgain } from './clients/oauth-client'
import { reverseFormat } from './common/graph-events'
import { rememberAsShown, type OutsideEvent } from './common/records'
import { editsOf } from './common/unsent-edits'
import { logFailure, newLocalId } from './helpers'
import { syncList } from './sync-list'

function clientOf({ accountId }: OutsideEvent): ExchangeClient {
  const client = syncList.get(accountId)
  if (!(client instanceof ExchangeClient)) throw new Error('The event belongs to no Exchange account')
  return client
}

export async function insertSeries(event: OutsideEvent) {
  const client = clientOf(event)
  const row = { ...reverseFormat(event), localId: newLocalId() }
  const first = await client.insertEvent(row)
  // Only the reply may have been lost. By the same id Graph recognises the series, and doesn't create a second one.
  const reply = mustGoAgain(first) ? await client.insertEvent(row) : first
  // No row keeps the series for a second try.
  if (!isResource(reply)) return showToast('Exchange日程保存失败')
  eventBus.emit(
    'exchangeRecurrenceEventInsert',
    await client.getEventInstances(row.accountURL, reply.id),
    row.accountURL,
  )
  announceChange()
}

/** Changes a whole series, or one occurrence. Resolves with true when Graph has taken the change. */
export async function updateInGraph(event: OutsideEvent, isSeries: boolean): Promise<boolean> {
  const client = clientOf(event)
  const row = { ...reverseFormat(event), unsent: editsOf(event, newLocalId()) }
  const reply = await client.updateEvent(row)
  if (!isResource(reply)) {
    showToast('Exchange日程保存失败')
    return false
  }
  rememberAsShown(event)
  const instances = isSeries ? await client.getEventInstances(row.accountURL, reply.id) : [reply]
  eventBus.emit('exchangeRecurrenceEventUpdate', instances, row.accountURL, isSeries)
  return true
}

export function deleteInGraph(event: OutsideEvent, eventId: RecordId, all: boolean) {
  const calendarId = String(event.calendarId)
  eventBus.emit('exchangeRecurrenceEventDelete', { calendarId, eventId, all })
  // A CalDAV server is only read.
  if (event.source !== 'exchange') return
  clientOf(event)
    .deleteEvent({ accountURL: calendarId, eventURL: String(eventId) })
    .catch(logFailure('An Exchange event was not deleted'))
}
