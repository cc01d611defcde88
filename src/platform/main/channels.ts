/**
 * The main process's side of the named channels: listeners for what pages send, and answers to their requests and
 * look-ups. Only the program's own pages get here; the window layer checks that before it delivers.
 */
import type { Answer, Args, Lookups, ToMain, ToPage } from '../common/channels'

/** One window's page as the main process sees it. */
export interface PageHandle {
  /** The number of the page's window. */
  readonly id: number
  isDestroyed(): boolean
  /** Changes each time the page is loaded anew. */
  readonly documentId: number
  send<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>): void
}

/** Sends nothing when the page is missing or destroyed. */
export function sendStableIpcMessage<C extends keyof ToPage>(
  page: PageHandle | undefined,
  channel: C,
  ...args: Args<ToPage[C]>
) {
  if (page && !page.isDestroyed()) page.send(channel, ...args)
}

type ToMainListener<C extends keyof ToMain> = (sender: PageHandle, ...args: Args<ToMain[C]>) => void
type Handler<C extends keyof ToMain> = (
  sender: PageHandle,
  ...args: Args<ToMain[C]>
) => Answer<ToMain[C]> | Promise<Answer<ToMain[C]>>
type AnyListener = (sender: PageHandle, ...args: unknown[]) => unknown

const listeners = new Map<string, Set<AnyListener>>()
const handlers = new Map<string, AnyListener>()
const lookups = new Map<string, AnyListener>()

/** Listens until the returned function is called. */
export function on<C extends keyof ToMain>(channel: C, listener: ToMainListener<C>): () => void {
  const heard = listener as AnyListener
  const all = listeners.get(channel) ?? new Set()
  listeners.set(channel, all.add(heard))
  return () => all.delete(heard)
}

export function once<C extends keyof ToMain>(channel: C, listener: ToMainListener<C>): () => void {
  const stop = on(channel, (sender, ...args) => {
    stop()
    listener(sender, ...args)
  })
  return stop
}

export function removeAllListeners(channel: keyof ToMain) {
  listeners.get(channel)?.clear()
}

/** Answers a channel's requests; a later handler replaces an earlier one. */
export function handle<C extends keyof ToMain>(channel: C, handler: Handler<C>) {
  handlers.set(channel, handler as AnyListener)
}

/** Answers a page's synchronous look-up. The page blocks meanwhile, so the answer must be ready. */
export function answerLookup<Q extends keyof Lookups>(
  question: Q,
  answer: (sender: PageHandle, ...args: Args<Lookups[Q]>) => Answer<Lookups[Q]>,
) {
  lookups.set(question, answer as AnyListener)
}

const atStart = new Set<keyof Lookups>()

/** Like `answerLookup`, for an answer that is constant while a page lives. It is sent with the page's start script. */
export function answerAtStart<Q extends keyof Lookups>(
  question: Q,
  answer: (sender: PageHandle, ...args: Args<Lookups[Q]>) => Answer<Lookups[Q]>,
) {
  answerLookup(question, answer)
  atStart.add(question)
}

export function answersAtStart(sender: PageHandle): Record<string, unknown> {
  return Object.fromEntries([...atStart].map((question) => [question, answerQuestion(sender, question, [])]))
}

/** Delivers a page's message to every listener. One listener's failure is logged and keeps nothing from the others. */
export function deliver(sender: PageHandle, channel: string, args: unknown[]) {
  for (const listener of [...(listeners.get(channel) ?? [])]) {
    try {
      const done = listener(sender, ...args)
      if (done instanceof Promise) done.catch((error) => logFailure(channel, error))
    } catch (error) {
      logFailure(channel, error)
    }
  }
}

export async function answerRequest(sender: PageHandle, channel: string, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error(`No handler for "${channel}"`)
  return handler(sender, ...args)
}

export function answerQuestion(sender: PageHandle, question: string, args: unknown[]): unknown {
  const answer = lookups.get(question)
  if (!answer) throw new Error(`No answer to "${question}"`)
  return answer(sender, ...args)
}

let logFailure = (channel: string, error: unknown) => console.error(`Listener of ${channel} failed:`, error)

export function onListenerFailure(log: (channel: string, error: unknown) => void) {
  logFailure = log
}
