/**
 * The prompt of the disconnect-prompt window: what it tells, how long it stays, and what the user's answer leads to. The
 * main window's page decides when one is due, and the main process carries everything between the two.
 */
import { ref, shallowRef } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { APP_MESSAGE_ENUM, NOTIFICATION_MESSAGE_ENUM as N } from '@/base/common/app-channels'
import { RtlScheme } from '@/base/common/app-vocabulary'
import { setLocale } from '@/base/texts'
import { on, send } from '@/platform/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'

/** In ms, from the prompt's arrival or the wish to hide it. */
export const PROMPT_TIMES = {
  content: 200,
  shown: 300,
  /** The page fades out before its window goes. */
  hidden: 200,
  staying: 5000,
  stayingForCable: 10_000,
}

/** A prompt, with its texts already translated by the sender. */
export interface Prompt {
  title?: string
  text?: string
  tip?: string
  reason?: string
  confirmBtn?: string
  iconName?: string
  /** Asks whether a device at a cable is to be connected. */
  isUSBPopup?: boolean
  /** Asks whether apps on the phone are to be ended. It stays until the user answers. */
  isClearTask?: boolean
  deviceId?: string
  deviceType?: string
  deviceName?: string
  device?: AdbDeviceEntry
  /** The connection mode, for the reminder about the phone's WLAN. */
  currentDeviceFlag?: CONNECT_MODE
}

export const isNotify = ref(false)
export const prompt = shallowRef<Prompt>({})
/** The reminder comes once in the window's life. */
export const isReminded = ref(false)

let promptTimeout: ReturnType<typeof setTimeout> | undefined

/** The page is loaded by its first prompt, so call this before the page awaits anything. */
export function receivePrompts() {
  const take = (payload: unknown) => show(payload as Prompt)
  on(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, take)
  on(N.RECEIV_NEED_CLEAR_TASK_MESSAGE, take)
  on(N.RECEIV_NEED_EXIT_KILL_TASK_MESSAGE, take)
  on(N.RECEIV_WIFI_QUALITY_PROMPT_MESSAGE, (payload) => remind(payload as Prompt))
  on(N.RECEIVE_HIDE_DISCONNECT_PROMPT_MESSAGE, hide)
  on(N.CHANGE_DISCONNECT_PROMPT_NOTIFY_VALUE, (isShown) => (isNotify.value = isShown))
  on(APP_MESSAGE_ENUM.APP_LANG_SCHEME_SYNC, ({ lang, isRtl }) => {
    document.documentElement.dir = isRtl ? RtlScheme.RTL : RtlScheme.DEFAULT
    document.documentElement.lang = lang
    void setLocale(lang)
  })
}

function show(wanted: Prompt) {
  clearTimeout(promptTimeout)
  setTimeout(() => (prompt.value = wanted), PROMPT_TIMES.content)
  setTimeout(() => {
    send(N.SHOW_DISCONNECT_PROMPT_NOTIFICATION)
    isNotify.value = true
    sendTask({ eventId: EVENT.PC_NOTIFY_LINK_EXPOSURE, params: { exposure: '1' } })
  }, PROMPT_TIMES.shown)
  if (wanted.isClearTask) return
  promptTimeout = setTimeout(hide, wanted.isUSBPopup ? PROMPT_TIMES.stayingForCable : PROMPT_TIMES.staying)
}

function remind(wanted: Prompt) {
  if (isReminded.value || wanted.currentDeviceFlag !== CONNECT_MODE.USB) return
  isReminded.value = true
  show(wanted)
}

function hide() {
  clearTimeout(promptTimeout)
  isNotify.value = false
  // The next prompt may come before the window has gone, and then needs it.
  promptTimeout = setTimeout(() => send(N.HIDE_DISCONNECT_PROMPT_NOTIFICATION), PROMPT_TIMES.hidden)
}

export function confirm() {
  const { isUSBPopup, isClearTask, device, deviceId = '' } = prompt.value
  if (isUSBPopup && device) send(ConnectionRendererEvent.USB_CONNECT_TO_PHONE, device, true)
  if (isClearTask) send(ConnectionRendererEvent.OPEN_CLEAR_TASK_SETTING, deviceId)
  leave()
}

export function close() {
  // The phone stops waiting for an answer.
  const { isClearTask, deviceId = '' } = prompt.value
  if (isClearTask) send(ConnectionRendererEvent.SEND_APP_TASK_CLOSE, deviceId)
  leave()
}

function leave() {
  hide()
  sendTask({ eventId: EVENT.PC_NOTIFY_LINK_NOCLICK_CLOSE, params: { click: '0' } })
}
