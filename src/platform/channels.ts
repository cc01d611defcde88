/**
 * A page's side of the named channels to the main process. Without a main process behind the page (the web build, a
 * page's test) messages go nowhere, listeners hear nothing, and a request stays unanswered.
 */
import type { Answer, Args, Listener, Lookups, ToMain, ToPage } from './common/channels'
import { decode, encode } from './common/wire'

/** What the start script of a window offers its page; see `main/chromium/start-script.ts`. */
export interface ShellLink {
  /** Sends a string to the main process. */
  post(text: string): void
  /** Registers the function that receives strings from the main process. */
  receive(listener: (text: string) => void): void
  /** Asks synchronously, and returns the answer. */
  ask(text: string): string
  /** JSON of the look-up answers that the page gets at its start. */
  known?: string
}

type AnyListener = (...args: unknown[]) => void

/** The main process drops a message of 256 MB, and a character may take six bytes on the way. */
const LONGEST_REQUEST = 40_000_000

/**
 * How long a message waits for its channel's first listener. A page is loaded by the message that it is to show, and
 * much later nobody would expect what a message brings about.
 */
const WAIT_MS = 30_000

/** A channel stays here when its last listener has gone: from then on its messages are dropped. */
const listeners = new Map<string, Set<AnyListener>>()
let unheard: { channel: string; args: unknown[]; since: number }[] = []
const pending = new Map<number, { resolve: (value: unknown) => void; reject: (error: unknown) => void }>()
let lastRequest = 0
let link = (globalThis as { __shellLink?: ShellLink }).__shellLink
link?.receive(receive)
const known = decode(link?.known ?? '{}') as Record<string, unknown>

/** For tests of page code: puts a main process of the test's own behind the page. */
export function connectShell(other: ShellLink | undefined) {
  link = other
  link?.receive(receive)
}

/** Whether there is a main process behind the page. */
export const hasShell = () => link !== undefined

export function send<C extends keyof ToMain>(channel: C, ...args: Args<ToMain[C]>) {
  link?.post(encode({ channel, args }))
}

export function invoke<C extends keyof ToMain>(channel: C, ...args: Args<ToMain[C]>): Promise<Answer<ToMain[C]>> {
  return new Promise((resolve, reject) => {
    const request = ++lastRequest
    const text = encode({ channel, args, request })
    if (text.length > LONGEST_REQUEST) throw new RangeError(`The request "${channel}" is too large`)
    pending.set(request, { resolve: resolve as (value: unknown) => void, reject })
    link?.post(text)
  })
}

/** Listens until the returned function is called. */
export function on<C extends keyof ToPage>(channel: C, listener: Listener<ToPage[C]>): () => void {
  const heard = listener as unknown as AnyListener
  const all = listeners.get(channel) ?? new Set()
  // Later, so that messages of several channels arrive in the order in which they were sent.
  if (!listeners.has(channel) && unheard.length) queueMicrotask(deliverUnheard)
  listeners.set(channel, all.add(heard))
  return () => all.delete(heard)
}

export function once<C extends keyof ToPage>(channel: C, listener: Listener<ToPage[C]>): () => void {
  const stop = on(channel, ((...args: Args<ToPage[C]>) => {
    stop()
    listener(...args)
  }) as Listener<ToPage[C]>)
  return stop
}

/** Asks the main process synchronously. Undefined where there is no main process. */
export function lookUp<Q extends keyof Lookups>(question: Q, ...args: Args<Lookups[Q]>): Answer<Lookups[Q]> {
  if (!link) return undefined as Answer<Lookups[Q]>
  if (question in known) return known[question] as Answer<Lookups[Q]>
  const { answer, error } = decode(link.ask(encode({ question, args }))) as { answer?: unknown; error?: Error }
  if (error) throw error
  return answer as Answer<Lookups[Q]>
}

interface Incoming {
  channel?: string
  args?: unknown[]
  request?: number
  answer?: unknown
  error?: Error
}

function receive(text: string) {
  const { channel, args = [], request, answer, error } = decode(text) as Incoming
  if (request !== undefined) {
    const waiting = pending.get(request)
    pending.delete(request)
    if (error) waiting?.reject(error)
    else waiting?.resolve(answer)
    return
  }
  unheard.push({ channel: channel!, args, since: performance.now() })
  deliverUnheard()
}

function deliverUnheard() {
  const messages = unheard.filter(({ since }) => performance.now() - since < WAIT_MS)
  unheard = []
  for (const message of messages) {
    if (listeners.has(message.channel)) tell(message.channel, message.args)
    else unheard.push(message)
  }
}

function tell(channel: string, args: unknown[]) {
  for (const listener of [...(listeners.get(channel) ?? [])]) {
    try {
      listener(...args)
    } catch (failure) {
      // A listener that throws doesn't stop the others; its error goes to the page's error handler.
      reportError(failure)
    }
  }
}
