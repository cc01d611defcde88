/** What the buttons of the dialog `Upgrade` do in each of its states. */
import { computed, watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { t } from '@/base/texts'
import type { CommonInfo } from '@/connection/dialog/connection-modal'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import { UsbMode } from '@/connection/modes/usb-mode'
import { stat } from '@/platform/files'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { UpdateStatus, useApkUpload, type Apk } from './apk-upload'
import { showUpgradeDialog, UpgradeManager } from './upgrade-manager'

/** One button changes its meaning with the state: a double click must not start an upload and cancel it. */
const CLICK_PAUSE_MS = 1000
const RECONNECT_AFTER_MS = 1000

export function useUpgradeDialog() {
  const store = useCommonStore()
  const manager = UpgradeManager.getInstance()
  const { updateStatus, progressCount, start, abort } = useApkUpload()
  let files: Apk[] = []
  let lastClick = Date.now()

  const pageData = computed(() => store.connectionModal.data as { phone?: DeviceRecord; commonInfo?: CommonInfo })
  // An automatic attempt fails without a page.
  const phone = computed(() => pageData.value.phone ?? store.phoneReadytoConnect)
  const device = computed(() => deviceWord(pageData.value.commonInfo?.deviceType ?? phone.value?.deviceType))

  sendTask({ eventId: EVENT.PC_UPDATE_NOTICE_SHOW, params: { exposure: '1' } })
  watch(updateStatus, (status) => {
    if (status === UpdateStatus.UPDATING) return
    sendTask({ eventId: EVENT.UPDATE_RESULT, params: { update_result: status === UpdateStatus.SUCCESS ? '1' : '0' } })
  })

  async function findFiles(): Promise<Apk[]> {
    const found: Apk[] = []
    for (const path of manager.getFiles()) {
      const facts = await stat(path).catch(() => undefined)
      if (facts && !facts.isDirectory) found.push({ path, size: facts.size, name: path.split('/').at(-1)! })
      else $message.error(t('home.fetch-install-package-failed', device.value))
    }
    return found
  }

  const confirmations: Record<UpdateStatus, () => unknown> = {
    async [UpdateStatus.NOTICE]() {
      sendTask({ eventId: EVENT.UPDATE_NOTICE_BTN_CLICK, params: { click: '1' } })
      files = await findFiles()
      if (files.length && store.updateDialogIsShow) start(files, manager.getBaseUrl())
    },
    [UpdateStatus.UPDATING]() {
      if (phone.value?.connectFlag !== CONNECT_MODE.USB) abort()
      showUpgradeDialog(false)
    },
    [UpdateStatus.FAILED]: () => start(files, manager.getBaseUrl()),
    [UpdateStatus.SUCCESS]() {
      setTimeout(reconnectUpgraded, RECONNECT_AFTER_MS, phone.value?.adb_serial_id ?? '')
      showUpgradeDialog(false)
    },
  }

  async function confirm() {
    if (Date.now() - lastClick < CLICK_PAUSE_MS) return
    lastClick = Date.now()
    await confirmations[updateStatus.value]()
  }

  function cancel() {
    if (updateStatus.value === UpdateStatus.NOTICE) {
      sendTask({ eventId: EVENT.UPDATE_NOTICE_BTN_CLICK, params: { click: '0' } })
    }
    showUpgradeDialog(false)
  }

  return { updateStatus, progressCount, device, confirm, cancel }
}

function reconnectUpgraded(serial: string) {
  const usb = UsbMode.getInstance()
  const entry = usb.getAdbDeviceById(serial)
  if (!entry) return commonLog('[Upgrade] the upgraded device is not at the cable')
  usb.usb_connect_device(entry).catch((error) => commonLog(`[Upgrade] not connected again: ${errorText(error)}`))
}
