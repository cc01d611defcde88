/** Leads a bare window through a sign-in, and catches its last address before the code in it leaves the computer. */
import { reachableAddress } from '../cloud-address'
import { showCentred } from './bare-window'
import type { DevtoolsPipe } from './devtools-pipe'
import type { Target } from './first-target'

export const SIGN_IN_SIZE = { width: 520, height: 680 }

export async function signIn({ browser }: DevtoolsPipe, { session, close }: Target, url: string, redirect: string) {
  const { promise: ended, resolve, reject } = Promise.withResolvers<string | undefined>()
  browser.on('Target.detachedFromTarget', ({ sessionId }) => sessionId === session.sessionId && resolve(undefined))
  // The request is never continued: it ends with the window.
  session.on('Fetch.requestPaused', ({ request }) => resolve(request.url))

  async function load() {
    await session.send('Fetch.enable', { patterns: [{ urlPattern: `${redirect}*`, resourceType: 'Document' }] })
    await showCentred(session, SIGN_IN_SIZE)
    await session.send('Runtime.evaluate', { expression: 'opener = null' })
    const { errorText } = await session.send('Page.navigate', { url: reachableAddress(url) })
    // The load is aborted when the user closes the window meanwhile.
    if (errorText && errorText !== 'net::ERR_ABORTED') throw new Error(`The sign-in page: ${errorText}`)
  }
  load().catch(reject)

  try {
    return await ended
  } finally {
    close()
  }
}
