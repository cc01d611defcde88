/** Keeps a page's tips true: the computer's adapters are looked at again and again while the page is there. */
import { useIntervalFn } from '@vueuse/core'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'

export const POLL_TIMES = { adapters: 3000 }

/** Starts with the page, and ends with it. `resume` begins a new round at once. */
export function useAdapterPoll() {
  return useIntervalFn(checkAdapters, POLL_TIMES.adapters, { immediateCallback: true })
}

/** The screens follow the status that this leaves; a failure leaves one, too. */
export const checkAdapters = () =>
  ConnectionStrategy.getInstance()
    .checkBleWlanModule()
    .catch(() => undefined)
