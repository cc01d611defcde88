/** The requests of the providers that work with access tokens, which run out and are renewed on the way. */
import { isJsonObject } from '@/base/common/json'
import { showToast } from '@/ui-kit/feedback/message'
import type { EventRow } from '../common/records'
import { asSentOver, unsentPart } from '../common/unsent-edits'
import { logFailure } from '../helpers'
import { followed, FORM_BODY, JSON_BODY, send, type RequestHeaders } from './http'
import { OutsideCalendarClient } from './outside-calendar-client'

/** The HTTP status of a refusal, or 0 when the server gave no answer. */
export interface Failure {
  errorCode: number
  /** The server's reason, as it is written. */
  text?: string
}

export interface TokenReply {
  access_token?: string
  refresh_token?: string
}

export const isFailure = (reply: unknown): reply is Failure => isJsonObject(reply) && 'errorCode' in reply

export const hasStatus = (reply: unknown, ...statuses: number[]) =>
  isFailure(reply) && statuses.includes(reply.errorCode)

/** Somebody has deleted it there. */
export const isGone = (reply: unknown) => hasStatus(reply, 404, 410)

/** Google uses 403 for it too. */
const isTooFast = ({ errorCode, text }: Failure) => errorCode === 429 || /rateLimitExceeded/i.test(text ?? '')

/** Somebody may be changing the resource at the same time. */
const MOST_ATTEMPTS = 3
const CHANGED_MEANWHILE = 412

/** No answer, a login that has run out, an answer that took too long, and a resource that others keep changing. */
const PASSING = [0, 401, 408, CHANGED_MEANWHILE]

/** The provider may never have seen the request, or can't take it at the moment, so it must go again. */
export const mustGoAgain = (reply: unknown) =>
  hasStatus(reply, ...PASSING) || (isFailure(reply) && (reply.errorCode >= 500 || isTooFast(reply)))

/** The same request would be refused again. */
export const isRefused = (reply: unknown) => isFailure(reply) && !mustGoAgain(reply)

/** A reply that is neither a failure nor, say, the sign-in page of a hotel's network. */
export const isResource = <T>(reply: T | Failure | string): reply is T => isJsonObject(reply) && !isFailure(reply)

export abstract class OAuthClient extends OutsideCalendarClient {
  isRefreshing = false
  /** The requests that have met 401 and wait for the renewal of the token. */
  requests: { resend: () => void; fail: (error: unknown) => void }[] = []
  /** The requests whose server error the user knows of. Most go again by themselves. */
  private readonly toldErrors = new Set<string>()

  /** The address and the fields of the refresh-token grant. */
  protected abstract refreshGrant(): [url: string, fields: Record<string, string>]

  /** Rejects only when the token can't be renewed or the reply is broken JSON. */
  async request<T>(
    url: string,
    method = 'GET',
    body?: string,
    headers?: RequestHeaders,
  ): Promise<T | Failure | string> {
    const attempt = () => send(url, method, body, { ...FORM_BODY, ...this.accountHeaders(), ...headers })
    const { authorization } = this.account
    let reply = await attempt()
    if (reply.status === 401) {
      // Another request may have renewed the token since this one left.
      if (authorization === this.account.authorization) await this.renewal()
      reply = await attempt()
    }
    this.tellServerError(`${method} ${url}`, reply.status)
    return reply.status && reply.status < 300 ? parse<T>(reply.text) : { errorCode: reply.status, text: reply.text }
  }

  /** Ends the renewal, and lets the waiting requests go again. */
  clearReuests() {
    for (const { resend } of this.endRenewal()) resend()
  }

  async getTokenSilent() {
    const [url, fields] = this.refreshGrant()
    const grant = { ...fields, grant_type: 'refresh_token', refresh_token: this.account.refresh_token ?? '' }
    const { status, text } = await send(url, 'POST', String(new URLSearchParams(grant)), FORM_BODY)
    if (!status) throw new Error('The token endpoint gives no answer')
    if (status >= 300) throw this.refused(status)
    const reply = parse<TokenReply>(text)
    if (!isResource(reply) || !reply.access_token) return
    this.account.authorization = `Bearer ${reply.access_token}`
    this.account.refresh_token = reply.refresh_token ?? this.account.refresh_token
    this.storeAccount().catch(logFailure('A renewed token was not stored'))
  }

  protected accountHeaders(): RequestHeaders {
    return { Authorization: this.account.authorization ?? '' }
  }

  /**
   * Changes a resource only as it stands there now: an earlier request that got no answer may still be on its way, and
   * would undo the newer one. `changed` gives the request's body.
   */
  protected async change<T extends { etag?: string; '@odata.etag'?: string }>(
    url: string,
    method: 'PUT' | 'PATCH',
    changed: (present: T) => string | Promise<string>,
  ): Promise<T | Failure | string> {
    for (let attempt = 1; ; attempt++) {
      const present = await this.request<T>(url)
      if (!isResource(present)) return present
      const etag = present.etag ?? present['@odata.etag']
      const headers = { ...JSON_BODY, ...(etag && { 'If-Match': etag }) }
      const reply = await this.request<T>(url, method, await changed(present), headers)
      if (!hasStatus(reply, CHANGED_MEANWHILE) || attempt === MOST_ATTEMPTS) return reply
    }
  }

  /** What an update sends of an event. `whole` is the request for all of it. */
  protected async changesOf({ localId, unsent }: Partial<EventRow>, whole: string, atProvider: object) {
    if (!unsent) return whole
    // The answer may be lost.
    if (localId) await this.host.tables.storeEvent({ localId, edits: asSentOver(unsent, atProvider) })
    return unsentPart(unsent, atProvider)
  }

  /** Reads a listing to its end, and rejects when a page is missing. */
  protected async readPages<Page>(url: string, nextUrl: (page: Page) => string | undefined): Promise<Page[]> {
    const pages: Page[] = []
    for (let next: string | undefined = url; next; next = nextUrl(pages.at(-1)!)) {
      const reply: Page | Failure | string = await this.request<Page>(followed(next, url))
      if (!isResource(reply)) throw new Error(`A listing failed: ${isFailure(reply) ? reply.errorCode : 'no JSON'}`)
      pages.push(reply)
    }
    return pages
  }

  private tellServerError(request: string, status: number) {
    if (status < 500) return void (status && this.toldErrors.delete(request))
    if (!this.toldErrors.has(request)) showToast(`${this.account.source}服务器内部错误`)
    this.toldErrors.add(request)
  }

  /** Waits for a new token. Only the first request to ask starts the renewal. */
  private renewal() {
    if (!this.isRefreshing) {
      this.isRefreshing = true
      this.getTokenSilent().then(
        () => this.clearReuests(),
        (error) => this.endRenewal().forEach(({ fail }) => fail(error)),
      )
    }
    return new Promise<void>((resend, fail) => this.requests.push({ resend, fail }))
  }

  private endRenewal() {
    this.isRefreshing = false
    return this.requests.splice(0)
  }
}

function parse<T>(text: string): T | string {
  try {
    return text.startsWith('{') ? JSON.parse(text) : text
  } catch {
    // The error of `JSON.parse` quotes the text, which may hold a token.
    throw new Error('The reply is broken JSON')
  }
}
