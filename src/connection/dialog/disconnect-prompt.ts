/** Tells the user that a device has gone. */
import { $message } from '@/ui-kit/feedback/message'
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { t } from '@/base/texts'
import { send } from '@/platform/channels'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { BACKUP_STATUS } from '@/state/backup-record'
import { deviceWord } from './failure-prompts'
import { logFrom } from '../log'

/** Only a connection that broke gets the notification window; one that was ended by request gets a toast. */
export function disconnectPrompt(device: DeviceRecord, backupStatus?: number) {
  // A missing name becomes an empty string, so the steps below need no check for it.
  const { mobileDeviceName = '', deviceType, haveSendCloseFalg } = device
  // Cuts a leading "quor" in any case and the blanks around the rest: "Quor T1" becomes "T1".
  const name = mobileDeviceName.replace(/^quor/i, '').trim()
  try {
    // The flag must be set on the record before this runs, or a requested end is announced like a
    // broken connection.
    if (haveSendCloseFalg) return $message.error(t('home.dian-nao-yi-duan-kai-lian-jie', name))
    showDisconnectNotify({
      title: t('home.dian-nao-yu-phone-shou-ji-ping-ban-yi-duan-kai-lian-jie', deviceWord(deviceType)),
      reason: backupStatus === BACKUP_STATUS.BACKUP_DOING ? t('home.backup-stop', name) : '',
    })
  } catch (error) {
    logFrom('MobileDevice', 'disconnectPrompt')(errorText(error))
  }
}

/**
 * The web build has no such window, so nothing is sent there. Elsewhere the hide messages go out
 * first and the new prompt last, since one of them hides this very kind of prompt.
 */
export function showDisconnectNotify(prompt: { title: string; reason: string }) {
  if (isWeb) return
  send(NOTIFICATION_MESSAGE_ENUM.HIDE_PHONE_SYNC_NOTIFICATION)
  send(NOTIFICATION_MESSAGE_ENUM.HIDE_PHONE_LINK_NOTIFICATION)
  send(NOTIFICATION_MESSAGE_ENUM.HIDE_DISCONNECT_PROMPT_NOTIFICATION)
  send(NOTIFICATION_MESSAGE_ENUM.HIDE_NOTE_SYNC_NOTIFICATION)
  send(NOTIFICATION_MESSAGE_ENUM.NOTIFICATION_RECEIVE_MESSAGE, 'disconnectprompt', prompt)
}
