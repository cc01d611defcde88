/**
 * Shows the system notifications that the main window's page asks for: a questionnaire, or a phone's notification. On
 * macOS a click comes back here; on Windows it is a new start of the program.
 */
import { join } from 'node:path'
import { NOTIFICATION_MESSAGE_ENUM as N } from '@/base/common/app-channels'
import type { NotificationRequest } from '@/base/common/app-messages'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { appPaths } from '@/platform/main/app-paths'
import { on } from '@/platform/main/channels'
import { beep } from '@/platform/main/desktop'
import { isMac } from '@/platform/main/facts'
import { showMacNotification } from '@/platform/main/mac-notification'
import { shown, type Notification } from '@/platform/main/shown'
import { CommonToastManager } from './toast-programs'

declare global {
  /** macOS: the notifications on screen, by creation time. */
  var __notifications: Map<number, Notification>
}

export function answerNotificationRequests() {
  globalThis.__notifications = new Map()
  on(N.TOAST_DEFAULT_ICON, (sender) => {
    const defaultIcon = join(appPaths.exeDir, isMac() ? 'static/snoretoast.png' : 'snoretoast.png')
    __log.info(`defaultIcon:${defaultIcon}`)
    sender.send(N.TOAST_DEFAULT_ICON_REPLY, { defaultIcon })
  })
  on(N.CREATE_NOTIFICATION, (_sender, data, icon, isQuestionnaire) => createNotification(data, icon, isQuestionnaire))
}

/**
 * Applies the stored switch, words the title and text, beeps, and then hands over to the system's
 * own way of showing it. The switch is checked first, so a silenced notification doesn't beep
 * either.
 */
function createNotification(data: NotificationRequest, icon: string, isQuestionnaire: boolean) {
  const notifyOn = Storage.getItem('notifyOn')
  __log.info(`notification notifyOn:${notifyOn}`)
  __log.info('enter create notification')
  __log.info(`iconURL:${icon}`)
  // Compared strictly: a switch that was never stored, or holds another falsy value such as 0,
  // still lets notifications through.
  if (notifyOn === false) {
    __log.info(`notification notifyOn off:${notifyOn}`)
    return
  }
  const title = isQuestionnaire ? data.title : `【${data.appName}】${data.title}`
  // Replaces a missing text only; an empty string stays empty.
  const msg = data.content ?? ' '
  beep()
  if (isMac()) {
    showOnMac({ title, body: msg, icon: isQuestionnaire ? undefined : icon }, data, isQuestionnaire)
    return
  }
  const { questNotifyUrl, pendingIntentId } = data
  // Just one of the two click targets is passed on, chosen by the kind of notification, even if
  // the request carries both.
  const click = isQuestionnaire ? { questNotifyUrl } : { pendingIntentId }
  CommonToastManager.getInstance().toast({ title, msg, iconPath: icon, ...click })
}

/**
 * Records the notification in both lists before the system is asked to show it. `click` and
 * `close` each take it out again, and then tell the page.
 */
function showOnMac(
  looks: Pick<Notification, 'title' | 'body' | 'icon'>,
  { questNotifyUrl = '', pendingIntentId = '' }: NotificationRequest,
  isQuestionnaire: boolean,
) {
  const time = Date.now()
  // Refers to `notification`, which is declared below; that works because it runs only after a
  // click or close. The filter puts a new array in place, so code must read `shown.notifications`
  // afresh instead of keeping the old one.
  const forget = () => {
    __notifications.delete(time)
    shown.notifications = shown.notifications.filter((other) => other !== notification)
  }
  const notification: Notification = {
    ...looks,
    // The notification is forgotten before anything is sent. Without a main window the message is
    // lost, but a questionnaire is still stored as closed.
    click() {
      __log.info('Mac notification click')
      forget()
      const page = openMainWindow()?.page
      if (isQuestionnaire) {
        Storage.setItem('closeQuestNotify', true)
        page?.send(N.QUEST_NOTIFY_OPEN_LINK, questNotifyUrl)
      } else {
        __log.info(`Mac notification click pendingIntentId:${pendingIntentId}`)
        page?.send(N.LAUNCH_MIRROR_SCREEN, pendingIntentId)
      }
    },
    close() {
      __log.info('Mac notification close')
      forget()
      openMainWindow()?.page.send(N.NOTIFICATION_CLOSE_CLICK)
    },
  }
  __notifications.set(time, notification)
  shown.notifications.push(notification)
  // Not awaited, so the request ends without waiting for the system. The icon isn't passed on
  // here; it stays in the record.
  void showMacNotification(looks.title, looks.body)
}
