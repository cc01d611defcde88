/** Polls the computer's adapters while a page is shown, to keep its tips up to date. */
import { useIntervalFn } from '@vueuse/core'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'

const POLL_MS = 3000

/** Starts with the page, and ends with it. `resume` begins a new round at once. */
export function useAdapterPoll() {
  return useIntervalFn(checkAdapters, POLL_MS, { immediateCallback: true })
}

/** The screens read the status that this stores. A failure stores a status too. */
export const checkAdapters = () =>
  ConnectionStrategy.getInstance()
    .checkBleWlanModule()
    .catch(() => undefined)
