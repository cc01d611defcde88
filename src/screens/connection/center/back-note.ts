/**
 * Another screen, such as a note, may send the user here to connect a certain device, and names the way back in the
 * route. It is kept for a while: if that device connects in time, the success page links back.
 */
import type { LocationQuery } from 'vue-router'
import { ConnectBuryingPoint } from '@/connection/attempt/attempt-record'
import { setStorageItem } from '@/connection/page-storage'
import { PageType } from './presence'

/** In the page's session storage. */
const BACK_NOTE_KEY = 'backNoteInfo'
const KEPT_MS = 600_000

export function saveBackNote(query: LocationQuery) {
  setStorageItem(sessionStorage, BACK_NOTE_KEY, { starTime: Date.now(), ...query })
  setTimeout(() => sessionStorage.removeItem(BACK_NOTE_KEY), KEPT_MS)
  ConnectBuryingPoint.getInstance().setPageType(PageType.SENT)
}
