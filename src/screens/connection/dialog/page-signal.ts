/** For pages that wait for answers: one that comes after the page has gone must open no page and start no timer. */
import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'

/** Aborted as soon as the page is removed. */
export function usePageSignal(): AbortSignal {
  const life = new AbortController()
  onScopeDispose(() => life.abort())
  return life.signal
}

/** Polls while the page is shown, until the answer says that it is done. */
export function usePoll(ask: () => Promise<{ isDone: boolean }>, every: number) {
  const signal = usePageSignal()
  const timer = useTimeoutFn(async () => {
    const { isDone } = await ask()
    if (!isDone && !signal.aborted) timer.start()
  }, every)
}
