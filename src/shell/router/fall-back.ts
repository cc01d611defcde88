/**
 * Where a route leads that no screen is registered for: to the notes, or in the web build first to the first module of
 * the account. This program has no list of notes: in its place the web build shows the start screen, and the desktop an
 * empty window.
 */
import type { NavigationGuardReturn, RouteLocationNormalized } from 'vue-router'
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { shownRoute } from '@/base/shown-route'

const NOTES = '/note'
const START_SCREEN = { path: '/connection/index', name: 'index' }
const ORDER_WAIT_MS = 2000

/** True until the server has answered or failed. */
let isOrderUnknown = isWeb

export async function fallBack({ path }: RouteLocationNormalized): Promise<NavigationGuardReturn> {
  if (path === NOTES) return isWeb ? START_SCREEN.path : true
  return isOrderUnknown ? firstModule() : NOTES
}

async function firstModule(): Promise<string> {
  const answer = askForOrder()
  const first = await Promise.race([answer, new Promise<void>((resolve) => setTimeout(resolve, ORDER_WAIT_MS))])
  if (first) return first
  void answer.then(openLate)
  return NOTES
}

/** A user who has opened another screen by now stays there. */
function openLate(route: string) {
  if (!shownRoute.name || shownRoute.name === START_SCREEN.name) eventBus.emit('go-to-route', route)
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
