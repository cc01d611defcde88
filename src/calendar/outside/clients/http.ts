/** One plain request to a provider or to the relay. It carries nothing of the user's own account. */

export type RequestHeaders = Record<string, string>

export const FORM_BODY = { 'Content-Type': 'application/x-www-form-urlencoded' }
export const JSON_BODY = { 'Content-Type': 'application/json' }

/** Long enough for a large calendar. A request without an end would hold up all later ones of its account. */
const ANSWER_MS = 120_000

/** The status is 0 when no whole answer came. */
export async function send(url: string, method: string, body: string | undefined, headers: RequestHeaders) {
  try {
    const response = await fetch(url, {
      method,
      body,
      headers,
      cache: 'no-store',
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    return { status: response.status, text: await response.text() }
  } catch {
    return { status: 0, text: '' }
  }
}
