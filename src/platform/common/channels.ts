/**
 * The tables of all named channels between window pages and the main process. Each feature adds its own rows beside
 * its channel names, as a function type: what goes with the message, and what comes back from a request.
 *
 *     declare module '@/platform/common/channels' {
 *       interface ToMain { [FILE_MESSAGE_ENUM.OPEN_PC_FILE]: (path: string) => void }
 *     }
 */

/** From a page to the main process: one-way messages, and requests that are answered. */
export interface ToMain {}

/** From the main process to one page. */
export interface ToPage {}

/** Questions that a page asks the main process and has answered at once. For a question now and then: each takes some 3 ms. */
export interface Lookups {}

export type Args<F> = F extends (...args: infer A) => unknown ? A : never
export type Answer<F> = F extends (...args: never[]) => infer R ? Awaited<R> : never
export type Listener<F> = (...args: Args<F>) => void
