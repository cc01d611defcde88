/**
 * Web build: opens the screen window, a page of another site that connects to the phone and shows it, and exchanges
 * messages with it. Without that window the functions that send do nothing.
 */
import { errorText } from '@/base/common/error-text'
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { ConnectionStore } from '@/connection/connection-store'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { ApiConfig } from '@/data/api-config'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { DEFAULT_PIXELS, WindowMsgType, type WindowMessage } from '@/protocol/common/window-messages'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { isBrowserNewWindow, isChromeBrowser, popupFeatures } from './window-placement'

/** Why the window can't be opened. */
export type Obstacle = 'browser' | 'network'

/**
 * Shared by all functions here. A window that the user closes can leave its reference behind, so
 * code that needs a live window also checks `closed`.
 */
let child: Window | null = null

/**
 * Serves as the address to open, as the target origin of outgoing messages and as the value that
 * `event.origin` must equal. That last comparison is exact, so the setting must be a bare origin,
 * without path or trailing slash.
 */
const childAddress = () => ApiConfig.getInstance().currentRuntimeConfig.webScreenUrl
const logFailure = (error: unknown) => commonLog(`[screenWindow] ${errorText(error)}`, 'error')

/** Opens the screen window, or brings it to the front. */
export function tabweb(): Obstacle | undefined {
  if (!isChromeBrowser()) return 'browser'
  if (!navigator.onLine) return 'network'
  // `void` turns the result into undefined, which tells the caller that nothing stood in the way.
  if (child && !child.closed) return void childWindowFocus()
  // Adding the same listener again has no effect.
  window.addEventListener('message', onMessage)
  window.addEventListener('pagehide', closeChild)
  const address = childAddress()
  // With a window name, the browser reuses a window it already knows by that name and can reach.
  // Passing features asks for a popup instead of a tab.
  child = isBrowserNewWindow() ? window.open(address, 'name', popupFeatures()) : window.open(address, 'childWindow')
  return undefined
}

/** @public */
export const childWindowFocus = () => child?.focus()

/** For the pages of the connection dialog: the screen window takes over, and the dialog closes. */
export function postMessageToChild(type: WindowMsgType, data?: object) {
  if (!child || child.closed) return
  try {
    childWindowFocus()
    post(type, data)
    // Reached only if posting didn't throw, as postMessage does for data that can't be cloned.
    // After a failure the dialog stays open.
    ConnectionModal.close()
  } catch (error) {
    logFailure(error)
  }
}

/** The store's reactive object can't be cloned into a message. @public */
export const postUserInfoToChild = () =>
  post(WindowMsgType.WIN_USERINFO, JSON.parse(JSON.stringify(useCommonStore().userInfo)))

export function sendParamsToWebChildWindow(params: { extData2?: string; show_touch_spot?: unknown }) {
  const { extData2, show_touch_spot } = params
  if (extData2) {
    childWindowFocus()
    // Takes what follows the first colon: "pixels:1080" gives "1080". Without a colon indexOf
    // gives -1, so the slice starts at 0 and keeps the whole text.
    post(WindowMsgType.SET_SCREEN_PIXELS, { pixels: extData2.slice(extData2.indexOf(':') + 1) })
  }
  if (show_touch_spot && typeof show_touch_spot === 'string') {
    post(WindowMsgType.SET_SHOW_TOUCH_SPOT, { show_touch_spot })
  }
}

function post(type: WindowMsgType, data: object = {}) {
  child?.postMessage({ msgEvent: { type, data } }, childAddress())
}

function closeChild() {
  // Must come before closing and clearing `child`, since `post` does nothing once the reference is
  // gone.
  post(WindowMsgType.WIN_PARENT_ONUNLOAD)
  child?.close()
  child = null
}

function onMessage({ origin, data }: MessageEvent<Partial<WindowMessage> | null>) {
  // Other scripts and frames may post to this page too, so messages of another origin or without
  // `msgEvent` are dropped.
  if (origin === childAddress() && data?.msgEvent) praseWindowMessage(data.msgEvent)
}

function praseWindowMessage({ type, data }: WindowMessage['msgEvent']) {
  switch (type) {
    case WindowMsgType.WIN_CONNECT_ING:
      return ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
    case WindowMsgType.WIN_CONNECT_SUCCESS:
      // Success without a phone's data is ignored, and the connection state stays as it was.
      if (!data || !Object.keys(data).length) return
      ConnectionStore.currentPhone(data)
      return ConnectionStore.connect_state(CONNECT_STATE.SUCCESS)
    case WindowMsgType.WIN_CONNECT_FAILED:
      ConnectionStore.connect_state(CONNECT_STATE.FAILED)
      // Here UNCONNECT follows at once, so FAILED is only a passing state; without `isNorMal` it
      // remains.
      if (data?.isNorMal) ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)
      return
    case WindowMsgType.WIN_ACTION_CLOSE:
      // Forgetting the window lets the next `tabweb` open a new one. The two cases below keep the
      // reference, so the same window can be used again.
      child = null
      return showUnconnected()
    case WindowMsgType.WIN_ACTION_DISCONNECT:
    case WindowMsgType.CHANGE_CONNECTION:
      return showUnconnected()
    case WindowMsgType.WIN_CHILD_ONLOAD:
      // Sent in answer to the window's own report, because a message posted before its page
      // listens would be lost.
      return postUserInfoToChild()
    case WindowMsgType.SET_SCREEN_PIXELS:
      return setScreenPixels(data ?? {})
    case WindowMsgType.GET_SCREEN_PIXELS:
      return sendStoredParams()
  }
}

function showUnconnected() {
  ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)
  ConnectionModal.close()
}

function setScreenPixels({ pixels, feedback }: Record<string, unknown>) {
  const store = useCommonStore()
  // Stored with the prefix that `sendParamsToWebChildWindow` cuts off again.
  if (feedback) store.changeSettings({ extData2: `pixels:${pixels}` }).catch(logFailure)
  else $message.error('切换失败，请稍后再试')
}

function sendStoredParams() {
  const { extData2, extData4 } = useCommonStore().appInfo
  // `extData4` may be an object or JSON text. As `typeof null` is "object" too, the second check
  // passes null on to the parser.
  const switches = ((typeof extData4 === 'object' && extData4) || getJsonParse(extData4)) as Record<string, unknown>
  sendParamsToWebChildWindow({ extData2: extData2 || DEFAULT_PIXELS, show_touch_spot: switches.show_touch_spot })
}
