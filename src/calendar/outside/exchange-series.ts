/** Changes of Exchange series. Graph expands these itself, so they go straight to it, and the views hear the outcome. */
import { eventBus } from '@/base/event-bus'
import { showToast } from '@/ui-kit/feedback/message'
import { announceChange } from '../calendar-store'
import type { RecordId } from '../common/records'
import { ExchangeClient } from './clients/exchange-client'
import { isResource, mustGoAgain } from './clients/oauth-client'
import { format, reverseFormat } from './common/graph-events'
import type { OutsideEvent } from './common/records'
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

/** A recurrence goes to Graph only when it has changed: the record can't hold all that Graph knows of it. */
async function changesOf(event: OutsideEvent, client: ExchangeClient) {
  const row = reverseFormat(event)
  if (!event.rule) return row
  const atGraph = await client.getEventDetail(row.accountURL, row.eventURL)
  if (!isResource(atGraph)) return row
  const { rule, dtStart, dtEnd } = format(atGraph, {})
  if (rule !== event.rule || dtStart !== event.dtStart || dtEnd !== event.dtEnd) return row
  const unchanged = { start: undefined, end: undefined, recurrence: undefined }
  return { ...row, content: JSON.stringify({ ...JSON.parse(row.content), ...unchanged }) }
}

/** Changes a whole series, or one occurrence. Resolves with true when Graph has taken the change. */
export async function updateInGraph(event: OutsideEvent, isSeries: boolean): Promise<boolean> {
  const client = clientOf(event)
  const row = await changesOf(event, client)
  const reply = await client.updateEvent(row)
  if (!isResource(reply)) {
    showToast('Exchange日程保存失败')
    return false
  }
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
