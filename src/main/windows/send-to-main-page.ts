/** Messages to the main window's page, from parts of the main process that don't know whether it still exists. */
import type { Args, ToPage } from '@/platform/common/channels'
import { openMainWindow } from '../globals'

export function sendMsgToRender<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>) {
  const page = openMainWindow()?.page
  if (!page || page.isDestroyed()) {
    __log.info(`sendMsgToRender:window is destroyed-${channel}`)
    return
  }
  __log.info(`sendMsgToRender:window is exist-${channel}`)
  page.send(channel, ...args)
}
