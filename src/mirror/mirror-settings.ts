/** Settings that the mirroring program reports, kept in the form in which its next start is given them. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { Storage, type KeyHolding } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { HelperChannel } from '@/connection/device/helper-channels'
import { send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'

type Channel = Pick<HelperChannel, 'on'>

/** By the program's message: the `Storage` key, and the name that stands before the stored value. */
const REPORTED = {
  pixels: { key: 'screen', name: 'pixels' },
  top_mirror_window: { key: 'top_mirror_window', name: 'top_mirror_window' },
  audio_setting_screen: { key: 'no_audio', name: 'no_audio' },
} as const

/** At the page's start: settings that were never reported get their defaults. */
export function updateStroageScreenArg() {
  const isOnTop = String(Storage.getItem('top_mirror_window')).includes('1')
  store('no_audio', Storage.getItem('no_audio') ?? 'no_audio:0')
  store('top_mirror_window', `top_mirror_window:${isOnTop ? 1 : 0}`)
}

/** Stores the reports until the returned function is called, whichever settings page is open. */
export function getScreenWsDadta(channel: Channel): () => void {
  const subscriptions = Object.entries(REPORTED).map(([message, { key, name }]) =>
    onReport(channel, message, (value) => {
      if (!useCommonStore().getAppScreenData) store(key, `${name}:${value}`)
    }),
  )
  return () => subscriptions.forEach((stop) => stop())
}

/** The user asks for more settings in the mirror window: the main window opens them. */
export function listenScreenOpenDig(channel: Channel): () => void {
  return onReport(channel, 'more_setting_screen', (isAsked) => {
    commonLog(`more_setting_screen:${isAsked}`)
    if (!isAsked) return
    send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
    eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, {
      name: 'config.mult-screen-link',
      key: 'pcScreen',
      isScroll: true,
    })
  })
}

function onReport(channel: Channel, message: string, handle: (value: unknown) => void) {
  return channel.on(message, (body) => {
    const { value } = getJsonParse(body) as { value?: unknown }
    if (value !== undefined) handle(value)
  })
}

function store(key: KeyHolding<string>, value: string) {
  commonLog(`${key} = ${value}`)
  Storage.setItem(key, value)
}
