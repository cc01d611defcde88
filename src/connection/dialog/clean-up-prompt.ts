/**
 * Asks the user to clean up a phone that has too many apps open to be mirrored well. One notice is shown at a time, the
 * latest. Those that it has replaced come back once it is answered.
 */
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { send } from '@/platform/channels'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { MobileDeviceManager } from '../device/device-registry'

type PromptName = 'need_clear_task_prompt' | 'need_exit_kill_task_prompt'

/** By the phone's id. */
const unanswered = new Map<string, PromptName>()

const forget = ({ device_id = '' }: DeviceRecord) => unanswered.delete(device_id)
eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, (left) => {
  if (!left.inSwitchingScanToUsb) forget(left)
})
eventBus.on('device-missing', forget)
// A device that connects by cable closes the question whether to connect it, and with it whatever that window shows.
eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, ({ connectFlag }) => {
  if (connectFlag === CONNECT_MODE.USB) showLatest()
})

export function promptToClearTasks(name: PromptName, deviceId = '') {
  if (isWeb) return
  unanswered.delete(deviceId)
  unanswered.set(deviceId, name)
  send(NOTIFICATION_MESSAGE_ENUM.NOTIFICATION_RECEIVE_MESSAGE, name, {
    title: t('home.shou-ji-hou-tai-ying-yong-qing-ji'),
    confirmBtn: t('home.qu-qing-li'),
    iconName: 'clear_icon',
    isClearTask: true,
    deviceId,
    deviceName: MobileDeviceManager.getMobileDeviceById(deviceId)?.device.mobileDeviceName,
  })
}

export function cleanUpAnswered(deviceId: string) {
  unanswered.delete(deviceId)
  showLatest()
}

function showLatest() {
  const [id, name] = [...unanswered].at(-1) ?? []
  if (name) promptToClearTasks(name, id)
}
