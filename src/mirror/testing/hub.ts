/** For tests: plays the helper hub and its programs inside the page, and makes connected devices without a socket. */
import { vi } from 'vitest'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { MobileDevice } from '@/connection/device/mobile-device'
import type { PhoneSocket } from '@/connection/device/phone-socket'
import { ExternalAppCommunicationChannel } from '@/helper-programs/communication-channel'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { APPIPCMsgType, type PacketToHub } from '@/protocol/common/helper-programs'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { $message } from '@/ui-kit/feedback/message'
import { serveDevices } from '../device-channels'

vi.mock('@/connection/services/mtp-service')

export const RELAY = 'keyboardMouseCoordination'

const channel = ExternalAppCommunicationChannel.getInstance()

export const hub = {
  /** What a program does once it is started. */
  programs: 'connect' as 'connect' | 'stay silent' | 'are missing',
  /** The hash id of each start. */
  starts: [] as string[],
  running: new Set<string>(),
  events: [] as { appHashId: string; name: string; payload: unknown }[],
  toasts: [] as string[],

  /** The payloads of the events that programs were sent under this name. */
  told: (name: string) => hub.events.filter((event) => event.name === name).map(({ payload }) => payload),

  say(appHashId: string, name: string, payload: unknown) {
    hub.write(appHashId, 'msg:', { name, msgId: 'id', payload: JSON.stringify(payload) })
  },

  write(appHashId: string, prefix: string, body: object) {
    channel.onMessage({ appHashId, type: APPIPCMsgType.MESSAGE, payload: prefix + JSON.stringify(body) })
  },

  end(appHashId: string) {
    if (!hub.running.delete(appHashId)) return
    channel.onMessage({ appHashId, type: APPIPCMsgType.CLOSE, payload: 1006 })
    channel.onMessage({ appHashId, type: APPIPCMsgType.PROCESS_ALIVE, payload: false })
  },

  /** Ends all devices and programs, and forgets what happened. Needs fake timers. */
  async reset() {
    for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
    await vi.runAllTimersAsync()
    for (const appHashId of hub.running) hub.end(appHashId)
    Object.assign(hub, { programs: 'connect', starts: [], events: [], toasts: [] })
  },
}

function take({ appHashId, type, payload }: PacketToHub) {
  if (type === APPIPCMsgType.OPEN) start(appHashId)
  else if (type === APPIPCMsgType.DESTROY) {
    if (payload.isKillProcess) hub.end(appHashId)
  } else if (payload.startsWith('msg:')) {
    const frame = JSON.parse(payload.slice('msg:'.length))
    hub.events.push({ appHashId, name: frame.name, payload: frame.payload && JSON.parse(frame.payload) })
  }
}

function start(appHashId: string) {
  hub.starts.push(appHashId)
  const isThere = hub.programs !== 'are missing'
  if (isThere) hub.running.add(appHashId)
  channel.onMessage({ appHashId, type: APPIPCMsgType.PROCESS_ALIVE, payload: isThere })
  if (hub.programs === 'connect') channel.onMessage({ appHashId, type: APPIPCMsgType.OPEN })
}

vi.spyOn(channel, 'send').mockImplementation((packet) => queueMicrotask(() => take(packet)))
vi.spyOn($message, 'error').mockImplementation((text) => void hub.toasts.push(text))
serveDevices()

/** Its ids are its type, and "app-" and its type. */
export function connectDevice(deviceType = DeviceType.PHONE, record: DeviceRecord = {}): MobileDevice {
  const mobileDevice = new MobileDevice('abcd_1')
  mobileDevice.device = {
    deviceType,
    device_id: deviceType,
    mobileDeviceId: deviceType,
    appMobileDeviceId: `app-${deviceType}`,
    connectFlag: CONNECT_MODE.USB,
    connectState: CONNECT_STATE.SUCCESS,
    cooperationSwitchState: false,
    ...record,
  }
  mobileDevice.ws = { send: vi.fn(), close() {} } as unknown as PhoneSocket
  mobileDevice.quorScreenServer.attach()
  MobileDeviceManager.addMobileDevice(mobileDevice)
  return mobileDevice
}
