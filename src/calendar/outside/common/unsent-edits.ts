/**
 * Finds out what the user has changed of an outside event. Only that is sent: everything else may have changed at the
 * provider since the event was shown here.
 */
import { requestBodies } from './google-events.ts'
import { reverseFormat } from './graph-events.ts'
import type { EventRow, OutsideEvent, UnsentEdits } from './records.ts'

type Fields = Record<string, unknown>

/** Fields of a request that are changed only together. */
const TIME = ['start', 'end', 'isAllDay']
const REMINDER = ['isReminderOn', 'reminderMinutesBeforeStart']
/** Graph refuses a series that doesn't begin on the first day of its recurrence. */
const TIME_OF_GRAPH_SERIES = [...TIME, 'recurrence']

/** Null clears a field at the provider. */
const pick = (request: Fields, names: string[]): Fields =>
  Object.fromEntries(names.map((name) => [name, request[name] ?? null]))

/** A form may turn a missing text into an empty one. */
const isSame = (...values: [unknown, unknown]) => {
  const [a, b] = values.map((value) => JSON.stringify(value, (_name, part) => part || undefined))
  return a === b
}

function requestOf(event: OutsideEvent): Fields {
  const isExchange = event.source === 'exchange'
  const { timezone: _timezone, ...request } = JSON.parse(
    isExchange ? reverseFormat(event).content : requestBodies(event).body,
  )
  return request
}

/** `edit` is a new id. */
export function editsOf(event: OutsideEvent, edit: string): UnsentEdits {
  const before = event.shown ? requestOf({ ...event, ...event.shown }) : {}
  const after = requestOf(event)
  const groups = [event.source === 'exchange' && event.rule ? TIME_OF_GRAPH_SERIES : TIME, REMINDER]
  const groupOf = (name: string) => groups.find((group) => group.includes(name))?.[0] ?? name
  const parts = Object.entries(Object.groupBy(Object.keys({ ...before, ...after }), groupOf))
  const changed = parts.filter(([, names = []]) => names.some((name) => !isSame(before[name], after[name])))
  return Object.fromEntries(changed.map(([group, names = []]) => [group, { edit, fields: pick(after, names) }]))
}

/**
 * The body of the request. An earlier one that got no answer may have arrived, so what has changed at the provider since
 * then is that change, or a newer one.
 */
export function unsentPart(unsent: UnsentEdits, atProvider: object): string {
  const stillMissing = Object.values(unsent).filter(
    ({ fields, sentOver }) => !sentOver || isSame(sentOver, pick(atProvider as Fields, Object.keys(fields))),
  )
  return JSON.stringify(Object.assign({}, ...stillMissing.map(({ fields }) => fields)))
}

/** Notes what stands at the provider as the changes first go there. */
export const asSentOver = (unsent: UnsentEdits, atProvider: object): UnsentEdits =>
  Object.fromEntries(
    Object.entries(unsent).map(([group, part]) => [
      group,
      { sentOver: pick(atProvider as Fields, Object.keys(part.fields)), ...part },
    ]),
  )

/** What is to be sent of a stored event after further edits or attempts, or once `sent` has arrived. */
export function nextUnsent(stored: Partial<EventRow>, edits: UnsentEdits = {}, sent: UnsentEdits = {}) {
  const earlier = stored.synced ? stored.unsent : {}
  if (!earlier) return undefined
  // The user may have changed the same again since the attempt began.
  const valid = Object.entries(edits).filter(
    ([group, { edit, sentOver }]) => !sentOver || earlier[group]?.edit === edit,
  )
  const all = Object.entries({ ...earlier, ...Object.fromEntries(valid) })
  return Object.fromEntries(all.filter(([group, { edit }]) => edit !== sent[group]?.edit))
}
