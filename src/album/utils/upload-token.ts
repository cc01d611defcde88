/** The short-lived token that every request to the album's file service carries. */
import { errorText } from '@/base/common/error-text'
import { albumApi } from '../album-api'
import { storeStsToken } from '../stored-token'
import { log } from './log'

/** The stored token is renewed this long before it ends, since the web build's picture addresses use it. */
const RENEW_BEFORE_MS = 60_001

let renewal: ReturnType<typeof setInterval> | undefined

async function fetchToken() {
  const reply = await albumApi.getStsToken()
  // The reply is empty when the login has expired.
  if (!reply) throw new Error('The album gave no upload token')
  storeStsToken(reply.stsToken)
  return reply
}

export async function getValidStsToken(): Promise<string> {
  const { stsToken, stsRemaining } = await fetchToken()
  clearInterval(renewal)
  const period = stsRemaining - RENEW_BEFORE_MS
  const renew = () => fetchToken().catch((error) => log(`getValidStsToken renewal error: ${errorText(error)}`, 'error'))
  if (period > 0) renewal = setInterval(renew, period)
  return stsToken
}
