/** A provider's OAuth server: a consent page, codes that count once, and tokens that run out or are revoked. */
import { createHash, randomUUID } from 'node:crypto'
import { RawAnswer, type CloudRequest, type Route } from './service.ts'

const TOKEN_SECONDS = 3600

export const json = (body: unknown, status = 200) => new RawAnswer({ status, body })
export const refusal = (status: number, error: string) => json({ error }, status)

/** The change is meant for another state of the resource. */
export const isOutdated = ({ 'if-match': expected }: CloudRequest['headers'], etag?: string) =>
  expected !== undefined && expected !== etag

export class OAuthServer {
  /** Each code's PKCE challenge, if it has one. */
  private readonly codes = new Map<string, string | undefined>()
  /** When each access token runs out. */
  private readonly accessTokens = new Map<string, number>()
  private readonly refreshTokens = new Set<string>()

  consentPage(provider: string, { query }: CloudRequest, codeName = 'code') {
    // Real codes hold a slash too, which arrives encoded.
    const code = `4/${randomUUID()}`
    this.codes.set(code, query.code_challenge)
    const link = (label: string, fields: Record<string, string>) => {
      const url = new URL(query.redirect_uri!)
      url.search = String(new URLSearchParams({ ...fields, state: query.state ?? '' }))
      return `<p><a href="${url}">${label}</a>`
    }
    return json(`<!doctype html><meta charset="utf-8"><title>${provider} stand-in</title>
      <body style="font: 16px system-ui; text-align: center"><h3>Tolvane asks for your ${provider} calendars</h3>
      ${link('Allow', { [codeName]: code })}${link('Decline', { error: 'access_denied' })}`)
  }

  /** Whether the code is good. It is used up either way. */
  redeem(code = '', verifier = ''): boolean {
    const challenge = this.codes.get(code)
    return (
      this.codes.delete(code) && (!challenge || challenge === createHash('sha256').update(verifier).digest('base64url'))
    )
  }

  readonly token: Route = ({ body }) => {
    const grant = Object.fromEntries(new URLSearchParams(String(body)))
    const isRenewal = grant.grant_type === 'refresh_token'
    const isGood = isRenewal
      ? this.refreshTokens.has(grant.refresh_token!)
      : this.redeem(grant.code, grant.code_verifier)
    if (!isGood) return refusal(400, 'invalid_grant')
    const refresh_token = `refresh-${randomUUID()}`
    this.refreshTokens.add(refresh_token)
    return json({ access_token: this.newAccessToken(), expires_in: TOKEN_SECONDS, refresh_token })
  }

  newAccessToken(): string {
    const token = `access-${randomUUID()}`
    this.accessTokens.set(token, Date.now() + TOKEN_SECONDS * 1000)
    return token
  }

  accepts(token: unknown): boolean {
    return (this.accessTokens.get(String(token)) ?? 0) > Date.now()
  }

  /** The route, for those who bring a good token. */
  guard(route: Route): Route {
    return (request, left) =>
      this.accepts(request.headers.authorization?.replace('Bearer ', ''))
        ? route(request, left)
        : refusal(401, 'invalid_token')
  }

  expire() {
    this.accessTokens.clear()
  }

  revoke() {
    this.expire()
    this.refreshTokens.clear()
  }
}
