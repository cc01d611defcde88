/** Shows a system notification for a questionnaire, unless the user has closed the one for it before. */
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { once, send } from '@/platform/channels'

export interface Questionnaire {
  id: string | number
  notificationTitle: string
  url: string
}

export function sendQuestNotify({ id, notificationTitle, url }: Questionnaire) {
  const isClosed = Boolean(Storage.getItem('closeQuestNotify'))
  const isSame = Storage.getItem('isQuestNotifyId') === id
  if (!isClosed || !isSame) {
    once(NOTIFICATION_MESSAGE_ENUM.TOAST_DEFAULT_ICON_REPLY, ({ defaultIcon }) => {
      const notice = { title: notificationTitle, questNotifyUrl: url }
      send(NOTIFICATION_MESSAGE_ENUM.CREATE_NOTIFICATION, notice, defaultIcon, true)
    })
    send(NOTIFICATION_MESSAGE_ENUM.TOAST_DEFAULT_ICON)
  }
  if (isClosed && !isSame) Storage.setItem('closeQuestNotify', false)
  Storage.setItem('isQuestNotifyId', id)
}
