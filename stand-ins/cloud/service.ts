/** What each service of the cloud stand-in is made of: its routes, and what they get and give. */
import type { IncomingHttpHeaders } from 'node:http'
import type { Commands } from '../control-route.ts'

export interface CloudRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  /** The parsed body when it came as JSON, the text when it is text or a form, else undefined. */
  body: unknown
  bytes: Buffer
}

/** A whole HTTP answer. A string body is sent as HTML, a Buffer as it is, anything else as JSON. */
export interface CloudAnswer {
  status?: number
  body?: unknown
  headers?: Record<string, string | string[]>
  /** The request is carried out all the same, as when its usual answer is lost on the way. */
  isCarriedOut?: boolean
}

/** Returned by a route that answers in a form of its own, not as `{ code: 0, data }`. */
export class RawAnswer {
  readonly answer: CloudAnswer

  constructor(answer: CloudAnswer) {
    this.answer = { body: '', ...answer }
  }
}

/** Thrown by a route to answer `{ code, msg }` with a code other than 0. */
export class Refusal extends Error {
  readonly code: number

  constructor(code: number, message: string) {
    super(message)
    this.code = code
  }
}

/** Returns the reply's `data`. The signal fires when the caller no longer waits. */
export type Route = (request: CloudRequest, left: AbortSignal) => unknown

/** By path. A path that ends in "/*" serves everything below it. */
export type Routes = Record<string, Route>

export interface CloudService {
  readonly routes: Routes
  /** Its routes are for somebody who is signed in. */
  readonly needsLogin?: boolean
  /** What `npm run stand-in cloud` offers for this service. */
  readonly commands?: Commands
}
