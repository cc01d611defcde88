/** Listeners that end with the component which sets them up. */
import { onScopeDispose } from 'vue'
import { eventBus } from './event-bus'
import { on } from '@/platform/channels'

export const useChannel: typeof on = (channel, listener) => endWithComponent(on(channel, listener))

export const useBusEvent: typeof eventBus.on = (names, handler) => endWithComponent(eventBus.on(names, handler))

function endWithComponent(stop: () => void) {
  onScopeDispose(stop)
  return stop
}
