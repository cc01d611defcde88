/** A later start of the program ended at once and left its arguments: a clicked notification, or a phone to connect. */
import { APP_MESSAGE_ENUM, NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { isMac } from '@/platform/main/facts'
import { readSecondStart } from './command-line'
import { doConnectionRequest, storeConnectionRequest } from './connection-request'

export function onSecondStart(args: string[]) {
  __log.info(`[commandLine] ${args.join(' ')}`)
  const { pendingintentid, questnotifyurl, ...request } = readSecondStart(args)
  storeConnectionRequest(request)
  if (pendingintentid) __log.info(`[pendingIntentId] ${pendingintentid}`)
  if (questnotifyurl) __log.info(`[questNotifyUrl] ${questnotifyurl}`)
  const window = openMainWindow()
  if (!window) {
    __log.info('Application initialization in progress')
    return
  }
  if (pendingintentid) {
    window.page.send(NOTIFICATION_MESSAGE_ENUM.LAUNCH_MIRROR_SCREEN, pendingintentid)
    __log.info(`[second-instance][launch-mirror-screen],${pendingintentid}`)
  }
  if (questnotifyurl) {
    Storage.setItem('closeQuestNotify', true)
    window.page.send(NOTIFICATION_MESSAGE_ENUM.QUEST_NOTIFY_OPEN_LINK, questnotifyurl)
    __log.info(`[second-instance][open questNotify link],${questnotifyurl}`)
  }
  __log.info(`---------main-----再次打开时的参数:${JSON.stringify(process.argv)}`)
  window.page.send(APP_MESSAGE_ENUM.RESTART_APP, { data: args })
  window.show()
  // On macOS, opening a running program is the same as clicking it in the Dock.
  if (isMac()) app.emit('activate')
  doConnectionRequest(false)
}
