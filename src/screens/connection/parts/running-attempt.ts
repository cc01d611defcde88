/** Devices are connected one after the other: the attempt that the user has to wait for, and how they are told so. */
import { t } from '@/base/texts'
import { ConnectionStore } from '@/connection/connection-store'
import { mustUserWait } from '@/connection/modes/attempt'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { $confirm } from '@/ui-kit/dialogs/confirm'

export function runningAttempt(): DeviceRecord | null {
  return mustUserWait() ? ConnectionStore.get_phoneReadytoConnect() : null
}

export function showWaitNotice(title: string, content: string) {
  $confirm.open({ title, content, showCancel: false, btnList: [{ text: t('home.bingo'), key: 'confirm' }] }, () => {})
}
