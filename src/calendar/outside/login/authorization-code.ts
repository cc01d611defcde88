/** Shows a provider's sign-in page in a window of its own, and brings back the authorization code (RFC 6749, 4.1). */
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { createRandomStr } from '@/base/random'
import '../common/operations'

const POP_UP = 'popup,width=520,height=680'
const CLOSED_LOOK_MS = 500

/** Undefined when the user declines or closes the window. */
export async function askForCode(page: string, fields: { redirect_uri: string; [name: string]: string }) {
  const state = createRandomStr()
  const url = `${page}?${new URLSearchParams({ response_type: 'code', ...fields, state })}`
  if (isWeb) return codeFromPopUp(url)

  const end = await hybridBridgeAsync('calendar/signIn', { url, redirect: fields.redirect_uri })
  if (typeof end !== 'string') return undefined
  const answer = new URL(end).searchParams
  if (answer.get('state') !== state) throw new Error('The answer belongs to another sign-in')
  return answer.get('authCode') ?? answer.get('code') ?? undefined
}

/** The pop-up ends on the program's own page, which posts the code as it stands in the address, and closes. */
function codeFromPopUp(url: string): Promise<string | undefined> {
  const popUp = window.open(url, '_blank', POP_UP)
  if (!popUp) throw new Error('The browser has blocked the sign-in window')
  return new Promise((resolve) => {
    function end(code?: string) {
      clearInterval(watch)
      window.removeEventListener('message', take)
      resolve(code)
    }
    function take({ origin, source, data }: MessageEvent) {
      // A window that has closed already is named as null.
      const isFromPopUp = origin === location.origin && (source ?? popUp) === popUp
      if (isFromPopUp && data?.key === 'authCode') end(decodeURIComponent(data.value))
    }
    // The message may still be on its way when the window has closed.
    const watch = setInterval(() => popUp.closed && setTimeout(end, CLOSED_LOOK_MS), CLOSED_LOOK_MS)
    window.addEventListener('message', take)
  })
}
