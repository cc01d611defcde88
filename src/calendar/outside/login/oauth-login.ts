/** The sign-ins that run on the provider's own pages. Each gives the new account, or undefined when the user gives up. */
import { createRandomStr } from '@/base/random'
import { JSON_BODY, type RequestHeaders } from '../clients/http'
import type { TokenReply } from '../clients/oauth-client'
import { AccountStatus, DEFAULT_FREQUENCY, type NewAccount, type Source } from '../common/records'
import { sha256 } from '../helpers'
import { DINGTALKINFO, EXCHANGEINFO, GOOGLEINFO, MESSAGE } from '../providers'
import { askForCode } from './authorization-code'
import { basicAuthorization } from './caldav-login-check'
import { OutsideLoginBase } from './login-base'

/**
 * RFC 7636 allows a code verifier of 43 to 128 characters, and 64 lies between.
 */
const VERIFIER_LENGTH = 64

/** Its message is meant for the user. */
export class LoginRefusal extends Error {}

class OAuthLogin extends OutsideLoginBase {
  constructor(type: Source, authCodeUrl: string) {
    super(type)
    this.authCodeUrl = authCodeUrl
  }

  /**
   * With a body this is a POST, without one a GET. `request` turns an answered status other than
   * 200 into `error`, so a 401 throws the `MESSAGE` text for 401, or the general one where there
   * is none. As a `LoginRefusal`, that text reaches the user in the login receiver's toast.
   */
  async ask<T>(url: string, body?: string, headers?: RequestHeaders) {
    const reply = await this.request<T>(url, body ? 'POST' : 'GET', body, headers)
    if (reply.error) throw new LoginRefusal(MESSAGE[reply.error] ?? MESSAGE.other)
    return reply
  }

  /**
   * Trades the code for tokens in a form-encoded request. `grant_type` comes after `fields`, so
   * they can't replace it. Without an access token the login ends here, while `refresh_token` may
   * be undefined.
   */
  async redeem(url: string, fields: Record<string, string>) {
    const grant = new URLSearchParams({ ...fields, grant_type: 'authorization_code' })
    const { access_token, refresh_token } = await this.ask<TokenReply>(url, String(grant))
    return { authorization: `Bearer ${present(access_token)}`, refresh_token }
  }
}

/**
 * An empty string counts as missing too. The error is no `LoginRefusal`, so the user gets the
 * general failure text and this one goes to the log.
 */
function present(value: string | undefined): string {
  if (!value) throw new Error("The provider's reply is incomplete")
  return value
}

const accountAt = (provider: { source: Source; URL: { syncURL: string } }, name: string | undefined) => ({
  account: present(name),
  source: provider.source,
  syncURL: provider.URL.syncURL,
  frequency: DEFAULT_FREQUENCY,
  status: AccountStatus.SIGNED_IN,
})

async function google() {
  const { client_id, client_secret, redirect_uri, scope, URL } = GOOGLEINFO
  const login = new OAuthLogin('google', URL.login)
  const code = await askForCode(login.authCodeUrl, {
    client_id,
    redirect_uri,
    scope,
    // Google gives a refresh token only with these two.
    access_type: 'offline',
    prompt: 'consent',
  })
  if (!code) return undefined
  const tokens = await login.redeem(URL.token, { client_id, client_secret, redirect_uri, code })
  const { email } = await login.ask<{ email: string }>(URL.userinfo, undefined, { Authorization: tokens.authorization })
  return { ...accountAt(GOOGLEINFO, email), ...tokens }
}

async function exchange() {
  const { client_id, redirect_uri, scopes: scope, URL } = EXCHANGEINFO
  // The page's address carries only the hash of the verifier. The verifier itself goes out later,
  // with the code in `redeem`, and shows that both requests come from the same client.
  const code_verifier = createRandomStr(VERIFIER_LENGTH)
  // SHA-256 gives 32 bytes, which make 44 Base64 characters with one "=" at the end. The
  // replacements below turn them into the 43 characters of the URL alphabet that S256 requires.
  const digest = btoa(String.fromCharCode(...(await sha256(code_verifier))))
  const login = new OAuthLogin('exchange', `${URL.login}/oauth2/v2.0/authorize`)
  const code = await askForCode(login.authCodeUrl, {
    client_id,
    redirect_uri,
    scope,
    prompt: 'select_account',
    code_challenge: digest.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', ''),
    code_challenge_method: 'S256',
  })
  if (!code) return undefined
  const tokens = await login.redeem(URL.token, { client_id, redirect_uri, scope, code, code_verifier })
  const user = await login.ask<{ mail: string; userPrincipalName: string }>(`${URL.syncURL}/me`, undefined, {
    Authorization: tokens.authorization,
  })
  return { ...accountAt(EXCHANGEINFO, user.mail || user.userPrincipalName), ...tokens }
}

/** The token only serves to fetch a CalDAV password, with which the account then syncs. */
async function dingtalk() {
  const { client_id, clientSecret, device, redirect_uri, URL } = DINGTALKINFO
  const login = new OAuthLogin('dingtalk', URL.login)
  const code = await askForCode(login.authCodeUrl, { client_id, redirect_uri, scope: 'openid', prompt: 'consent' })
  if (!code) return undefined
  // This grant goes as JSON with field names of its own, so `ask` is called directly: `redeem`
  // would send a form.
  const grant = JSON.stringify({ clientId: client_id, clientSecret, code, grantType: 'authorization_code' })
  const { accessToken } = await login.ask<{ accessToken: string }>(URL.userAccessToken, grant, JSON_BODY)
  const { username, password } = await login.ask<{ username: string; password: string }>(
    URL.caldavAccounts,
    JSON.stringify({ device }),
    { ...JSON_BODY, 'x-acs-dingtalk-access-token': present(accessToken) },
  )
  return {
    ...accountAt(DINGTALKINFO, username),
    authorization: basicAuthorization(present(username), present(password)),
  }
}

/**
 * For a source without an entry, the login receiver can only store an account that comes with the
 * event, and a repeated login opens the account settings instead.
 */
export const OAUTH_LOGINS: Partial<Record<Source, () => Promise<NewAccount | undefined>>> = {
  google,
  exchange,
  dingtalk,
}
