/**
 * Ends the program for the system, which stops it with a signal when the user logs out. Nobody can be asked any more,
 * but the page still stores what it holds, such as a running recording.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { openMainWindow } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { on } from '@/platform/main/channels'
import { QUIT_MODE } from '../globals'

/** The system kills a program that takes much longer. */
const LAST_SAVE_MS = 5000

let hasSignal = false

/** True from the signal on, also while the page still stores what it holds. */
export const isEndingBySignal = () => hasSignal

export async function endBySignal() {
  hasSignal = true
  const page = openMainWindow()?.page
  if (page && !globalThis.__quitFlag) {
    const isStored = new Promise((resolve) => on(APP_MESSAGE_ENUM.QUIT_EVENT_COMPLETE, resolve))
    page.send(APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT, QUIT_MODE)
    await Promise.race([isStored, wait(LAST_SAVE_MS)])
  }
  app.stop()
}
