/** The last trace events of the page's session. Each new one names them, so that the service sees the user's path. */
import { getJsonParse, isJsonObject } from '@/base/common/json'
import { sessionStorage } from './facts/storage'
import type { Fields } from './records'

const KEY = '@quor_pulsa_trace_pre_params'
const DEPTH = 5

/** Oldest first. */
function read(): Fields[] {
  const stack = getJsonParse(sessionStorage.getItem(KEY), 'array')
  return Array.isArray(stack) ? stack.filter(isJsonObject) : []
}

export const traceStack = {
  /** Each name has one "@" for every step that its event lies back. */
  previousParams(): Fields | null {
    const stack = read()
    const named = stack.flatMap(({ preParams }, at) =>
      Object.entries(preParams ?? {}).map(([name, value]) => ['@'.repeat(stack.length - at) + name, value]),
    )
    return stack.length ? Object.fromEntries(named) : null
  },

  traceId(): string | null {
    const ids = read().map(({ eventId }) => eventId)
    return ids.length ? ids.join('-') : null
  },

  push(eventId: string, preParams?: Fields | null) {
    const stack = read()
    if (stack.at(-1)?.eventId === eventId) return
    sessionStorage.setItem(KEY, JSON.stringify([...stack, { eventId, preParams }].slice(-DEPTH)))
  },
}
