/** Subscribes the main window's page to the main process's messages about devices and connections. */
import { errorText } from '@/base/common/error-text'
import { on } from '@/platform/channels'
import type { Args, Listener, ToPage } from '@/platform/common/channels'
import { logFrom } from '../log'

const log = logFrom('ConnectionIpcRendererEventHandler')

/** Handles a channel for as long as the page lives. */
export function receive<C extends keyof ToPage>(channel: C, handle: (...args: Args<ToPage[C]>) => unknown) {
  const listener = async (...args: Args<ToPage[C]>) => {
    log(`receive event: ${channel}`)
    try {
      await handle(...args)
    } catch (error) {
      log(`${channel} failed: ${errorText(error)}`)
    }
  }
  on(channel, listener as Listener<ToPage[C]>)
}
