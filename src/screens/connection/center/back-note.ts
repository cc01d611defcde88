/**
 * Another screen, such as a note, may send the user here to connect a certain device, and names the way back in the
 * route. It is kept for a while: who connects that device in time is offered the way.
 */
import type { LocationQuery } from 'vue-router'
import { ConnectBuryingPoint } from '@/connection/attempt/attempt-record'
import { setStorageItem } from '@/connection/page-storage'
import { PageType } from './presence'

/** In the page's session storage. */
export const BACK_NOTE_KEY = 'backNoteInfo'
export const BACK_NOTE_TIMES = { keeping: 600_000 }

export function saveBackNote(query: LocationQuery) {
  setStorageItem(sessionStorage, BACK_NOTE_KEY, { starTime: Date.now(), ...query })
  setTimeout(() => sessionStorage.removeItem(BACK_NOTE_KEY), BACK_NOTE_TIMES.keeping)
  ConnectBuryingPoint.getInstance().setPageType(PageType.SENT)
}
