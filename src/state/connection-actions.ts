/** How the store `common` follows the connection dialog's pages and the phone's Wi-Fi. */
import { eventBus } from '@/base/event-bus'
import { deepCopy } from '@/base/deep-copy'
import type { CommonState, ConnectionPage } from './common-state'

const MAX_HISTORY = 10
const WIFI_QUALITIES = 3
const GOOD_WIFI = '2'

export interface PageHistoryStep {
  action: 'go' | 'back' | 'clear'
  /** The page to go to. */
  pageInfo?: ConnectionPage
  /** How many pages to go back; one when absent. */
  backStep?: number
}

export interface WifiQuality {
  quality: string
  dualWifi: boolean
  /** The phone's `mobileDeviceId`. */
  id: string
  frequency: number
}

export function connectionActions(state: CommonState) {
  function SET_CONNECT_PAGE_HISTORY({ action, pageInfo, backStep }: PageHistoryStep) {
    if (action === 'go' && pageInfo) go(deepCopy(pageInfo))
    else if (action === 'back') back(backStep ? Math.max(backStep, 0) : 1)
    else if (action === 'clear') state.connectPageHistory = []
  }

  /** Going to the page that is already shown replaces it, unless the history is full. */
  function go(page: ConnectionPage) {
    const history = state.connectPageHistory
    const isFull = history.length >= MAX_HISTORY
    const isShown = history.at(-1)?.pageName === page.pageName
    const kept = isFull ? history.slice(1) : isShown ? history.slice(0, -1) : history
    state.connectPageHistory = [...kept, page]
  }

  /** Closes the dialog when no page is left. */
  function back(steps: number) {
    const left = state.connectPageHistory.slice(0, Math.max(state.connectPageHistory.length - steps, 0))
    state.connectionModal = deepCopy(left.at(-1) ?? { ...state.connectionModal, show: false })
    state.connectPageHistory = left
  }

  function SET_WIFI_QUALITY({ quality, dualWifi, id, frequency }: WifiQuality) {
    const list = [...state.wifi_quality_list, quality]
    state.wifi_quality_shift = list.length > WIFI_QUALITIES ? list.shift()! : GOOD_WIFI
    state.wifi_quality_list = list
    state.wifi_quality = quality
    state.dual_wifi = dualWifi
    state.wifi_frequency = { ...state.wifi_frequency, [id]: frequency }
  }

  /** Asks a connected device for fresh storage figures; they come with its answer. */
  function UPDATE_DEVICE_BASE_INFO({ deviceType = 'phone', mobileDeviceId }: DeviceQuestion) {
    eventBus.emit('storage-figures-wanted', { deviceType, mobileDeviceId })
  }

  return { SET_CONNECT_PAGE_HISTORY, SET_WIFI_QUALITY, UPDATE_DEVICE_BASE_INFO }
}

interface DeviceQuestion {
  deviceType?: string
  /** Without one the first connected device of the type is meant. */
  mobileDeviceId?: string
}

declare module '@/base/event-bus' {
  interface BusEvents {
    'storage-figures-wanted': (device: DeviceQuestion) => void
  }
}
