/**
 * Where a route leads that no screen is registered for: to the notes, or in the web build first to the first module of
 * the account.
 */
import type { NavigationGuardReturn, RouteLocationNormalized } from 'vue-router'
import { isWeb } from '@/base/common/build'

/** Set by the bundler for tests in a browser, whose first screen must not depend on how busy the machine is. */
declare const __ORDER_WAIT_MS__: number | undefined

const NOTES = '/note'
const ORDER_WAIT_MS = typeof __ORDER_WAIT_MS__ === 'undefined' ? 2000 : __ORDER_WAIT_MS__

/** True until the server has answered or failed. */
let isOrderUnknown = isWeb

export async function fallBack({ path }: RouteLocationNormalized): Promise<NavigationGuardReturn> {
  // The last fallback has no screen, and shows an empty content area.
  if (path === NOTES) return true
  return isOrderUnknown ? firstModule() : NOTES
}

function firstModule(): Promise<string> {
  const tooLate = new Promise<string>((resolve) => setTimeout(resolve, ORDER_WAIT_MS, NOTES))
  return Promise.race([askForOrder(), tooLate])
}

async function askForOrder(): Promise<string> {
  try {
    const { getHomeFunSort } = await import('./home-order')
    const [first] = JSON.parse((await getHomeFunSort()) || '[]') as unknown[]
    return typeof first === 'string' ? `/${first}` : NOTES
  } catch {
    return NOTES
  } finally {
    isOrderUnknown = false
  }
}
