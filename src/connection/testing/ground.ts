/**
 * For tests of the modes: stand-in phones, the stand-in connect service that finds them, and the main process's side of
 * the channels, all within the test and on free ports.
 */
import { vi } from 'vitest'
import { connectShell } from '@/platform/channels'
import type { Lookups, ToMain, ToPage } from '@/platform/common/channels'
import { decode, encode } from '@/platform/common/wire'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { startConnectService } from '../../../stand-ins/connect-service'
import type { StandInConnectService } from '../../../stand-ins/connect-service/service'
import { describePhone } from '../../../stand-ins/connect-service/phones-in-reach'
import { startPhone, type PhoneOptions, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES } from '../device/mobile-device'
import { CONNECT_TIMES } from '../attempt/websocket-manager'
import { AUTO_CONNECT_TIMES } from '../modes/auto-connect-manager'
import { analysisPreConnectDeviceListFailResason, type PreConnectEntry } from '../modes/fail-reasons'
import { RETURNING_TIMES } from '../modes/returning'
import { provideTestChannels } from './channels'

provideTestChannels()

let hear: (text: string) => void = () => {}

/** Sends from the main process to the page. */
export const tellPage = <C extends keyof ToPage>(channel: C, ...args: Parameters<ToPage[C]>) =>
  hear(encode({ channel, args }))

type Question = { question: keyof Lookups; args: never[] }
type Message = { channel: keyof ToMain; args: never[]; request?: number }

/** What the main process answers when the page looks something up, and what it does with the page's messages. */
export const mainProcess: { answers: Partial<Lookups>; handlers: Partial<ToMain> } = { answers: {}, handlers: {} }

function joinMainProcess() {
  connectShell({
    receive: (listener) => void (hear = listener),
    ask(text) {
      const { question, args } = decode(text) as Question
      const answer = mainProcess.answers[question] as ((...args: never[]) => unknown) | undefined
      return encode({ answer: answer?.(...args) })
    },
    async post(text) {
      const { channel, args, request } = decode(text) as Message
      const handler = mainProcess.handlers[channel] as ((...args: never[]) => unknown) | undefined
      try {
        const answer = await handler?.(...args)
        if (request !== undefined) hear(encode({ request, answer }))
      } catch (error) {
        hear(encode({ request, error }))
      }
    },
  })
}

/** The devices connected last. */
const history = new Map<DeviceType | undefined, DeviceRecord>()
const lastOf = (type = DeviceType.PHONE) => history.get(type) ?? null

const usualAnswers: Partial<Lookups> = {
  windowId: () => 1,
  'data/switchHost': () => '',
  'program/facts': () => ({
    platform: 'win32',
    pathSeparator: '\\',
    documents: 'D:',
    appData: 'C:\\数据',
    userData: '',
    pages: '',
  }),
  'computer/isSupportBleOrWlanConnect': () => true,
  'computer/hostName': () => 'stand-in-computer',
  'computer/ipv4Addresses': () => ['127.0.0.1'],
  'computer/localhostIp': () => [{ address: '127.0.0.1', family: 'IPv4' }],
  'history/lastConnectDevice': lastOf,
  'history/haveAutoConnectDevice': (type) => Boolean(lastOf(type)?.autoConnect),
  'history/lastConnectDeviceType': () => [...history.values()].at(-1)?.deviceType ?? null,
  'history/setLastConnectDevice'(record) {
    history.delete(record.deviceType)
    history.set(record.deviceType, record)
  },
}

const usualHandlers: Partial<ToMain> = {
  // Also true of devices that can't say, such as those that have no cable.
  CONNECT_USB_CALLBACK: ({ params }) => tellPage(`HAS_SCREEN_LOCKED-REPLY--${params}`, true),
}

export interface Ground {
  service: StandInConnectService
  phones: StandInPhone[]
  /** Starts a further phone at the next address. */
  addPhone(options?: PhoneOptions): Promise<StandInPhone>
  close(): void
}

/** One phone, and whatever the test adds. Waits are short. */
export async function startGround(facts?: PhoneOptions['facts']): Promise<Ground> {
  vi.stubGlobal('sessionStorage', { getItem: () => null })
  Object.assign(mainProcess, { answers: { ...usualAnswers }, handlers: { ...usualHandlers } })
  joinMainProcess()
  history.clear()
  Object.assign(CONNECT_TIMES, { versionPause: 10 })
  Object.assign(DEVICE_TIMES, { heartbeat: 20, silence: 100, firstFrames: 5, closing: 20 })
  Object.assign(AUTO_CONNECT_TIMES, { forgetting: 5 })
  Object.assign(RETURNING_TIMES, { first: 30, next: [100] })

  const phones = [await startPhone({ facts })]
  const { port } = phones[0]!
  const service = await startConnectService({
    search: async () => phones.map(describePhone),
    notify: async (route, body) => {
      takeList(route, body as PreConnectEntry[])
      return { code: '000000' }
    },
    lookEvery: 20,
  })
  const [first, second] = service.urls
  Object.assign(ConnectionConstants, {
    connectionServerPort: port,
    DUNMERE_SERVER_URL: first,
    DUNMERE_MTP_URL: second,
  })
  return {
    service,
    phones,
    async addPhone(options) {
      const phone = await startPhone({ host: `127.0.0.${phones.length + 1}`, port, ...options })
      phones.push(phone)
      return phone
    },
    close() {
      for (const device of MobileDeviceManager.getAllDevices()) device.disconnect()
      for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
      ConnectBuryingPoint.getInstance().initData()
      ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)
      ConnectionModal.close()
      service.stop()
      for (const phone of phones) void phone.close()
      vi.restoreAllMocks()
    },
  }
}

/** As the main window's page does with the lists that the local server takes. */
function takeList(route: string, list: PreConnectEntry[]) {
  if (route === '/queryAll') ConnectionStore.setBleDevicesList(list)
  if (route === '/SSDPQueryAll') ConnectionStore.setLocalNetworkDevicesList(list)
  if (route === '/RH2RF_PUSH_GATT_CLIENT_LIST') {
    ConnectionStore.setPreConnectDevicesList(analysisPreConnectDeviceListFailResason(list))
  }
}

export const shownPage = () => {
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  return show ? { pageName, failedReason: data.failedReason, failedCode: data.failedCode } : undefined
}
