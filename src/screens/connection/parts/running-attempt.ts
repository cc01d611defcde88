/** Devices are connected one after the other: the attempt under way, and what the user is told who starts another one. */
import { t } from '@/base/texts'
import { ConnectionStore } from '@/connection/connection-store'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { $confirm } from '@/ui-kit/dialogs/confirm'

export function runningAttempt(): DeviceRecord | null {
  return ConnectionStore.get_connect_state() === CONNECT_STATE.CONNECTING
    ? ConnectionStore.get_phoneReadytoConnect()
    : null
}

export function showWaitNotice(title: string, content: string) {
  $confirm.open({ title, content, showCancel: false, btnList: [{ text: t('home.bingo'), key: 'confirm' }] }, () => {})
}
