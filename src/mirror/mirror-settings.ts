/**
 * Settings that the mirroring program reports, kept in the form in which its next start is given them. Only the device
 * that is connected when the page starts is followed.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { Storage, type KeyHolding } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { send } from '@/platform/channels'
import { connectedDevices } from '@/state/connected-devices'

/** By the program's message: the `Storage` key, and the name that stands before the stored value. */
const REPORTED = {
  pixels: { key: 'screen', name: 'pixels' },
  top_mirror_window: { key: 'top_mirror_window', name: 'top_mirror_window' },
  audio_setting_screen: { key: 'no_audio', name: 'no_audio' },
} as const

/** At the page's start: settings that were never reported get their defaults. */
export function updateStroageScreenArg() {
  if (isWeb) return
  const isOnTop = Storage.getItem('top_mirror_window')?.includes('1')
  store('no_audio', Storage.getItem('no_audio') ?? 'no_audio:0')
  store('top_mirror_window', `top_mirror_window:${isOnTop ? 1 : 0}`)
}

/** Ignored where the settings pages follow the program themselves. */
export function getScreenWsDadta(isIgnored: boolean) {
  if (isWeb || isIgnored) return
  for (const [message, { key, name }] of Object.entries(REPORTED)) {
    onReport(message, (value) => store(key, `${name}:${value}`))
  }
}

/** The user asks for more settings in the mirror window: the main window opens them. */
export function listenScreenOpenDig() {
  onReport('more_setting_screen', (isAsked) => {
    commonLog(`more_setting_screen:${isAsked}`)
    if (!isAsked) return
    send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
    eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, { name: '跨屏互联', key: 'pcScreen', isScroll: true })
  })
}

function onReport(message: string, handle: (value: unknown) => void) {
  const channel = connectedDevices.getConnectMobileDevice()?.quorScreenServer
  channel?.on(message, (body) => handle((getJsonParse(body) as { value?: unknown }).value))
}

function store(key: KeyHolding<string>, value: string) {
  commonLog(`${key} = ${value}`)
  Storage.setItem(key, value)
}
