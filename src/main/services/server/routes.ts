/**
 * The routes of the local server: what the maker's local services, native programs and the phone tell this program and
 * ask of it. Most pass a message on to the main window's page.
 */
import { getAppVersion } from '@/base/common/build'
import { TEST_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isKnownLanguage } from '@/base/common/languages'
import { Storage } from '@/base/common/storage'
import { raiseMainWindow } from '@/base/main/main-window'
import { ConnectionMainEvent } from '@/protocol/common/main-channels'
import {
  ConnectionRendererEvent,
  PRE_CONNECT_SUBSCRIBE_EVENT,
  type ConnectionRequest,
} from '@/protocol/common/page-channels'
import { KeyboardMouseCoordinationMain } from '@/helper-programs/main/launchers/relay'
import { pushDevices } from './device-lists'
import { forwardMessage } from './forward-message'
import { oldHandler } from './legacy-root'
import { mtpRoutes } from './mtp-routes'
import { notifyConnection } from './notify-connection'
import { answerOn, askConnectStatus } from './page-answers'
import { parseParams } from './query'
import { done, Refusal, RES_CODE, type HttpHandler } from './reply'
import { asText, logRequest } from './request-log'
import { tellPage, thePage } from './the-page'

/**
 * The keys name the handlers and the values are the paths that callers use. The two can differ:
 * bleQueryAll answers "/queryAll" and usbConnectToPhone answers "/isUsbConnectToPhone". Paths are
 * compared exactly, including upper and lower case.
 */
export enum PATHNAME_LIST {
  rootRoute = '/',
  checkServerStatus = '/checkServerStatus',
  notifyConnection = '/notifyConnection',
  bleQueryAll = '/queryAll',
  networkQueryAll = '/SSDPQueryAll',
  isConnectBusy = '/isConnectBusy',
  nfcConection = '/nfcConection',
  buryPoint = '/buryPoint',
  relayClose = '/relayClose',
  RH2RF_PUSH_GATT_CLIENT_LIST = '/RH2RF_PUSH_GATT_CLIENT_LIST',
  pcDeviceInfo = '/pcDeviceInfo',
  connectDevice = '/connectDevice',
  quorScreenCapture = '/quorScreenCapture',
  connectDeviceCloud = '/connectDeviceCloud',
  notifySystemEvent = '/notifySystemEvent',
  getCurConnectedUSBInfo = '/getCurConnectedUSBInfo',
  connectDeviceUSB = '/connectDeviceUSB',
  forwardMessage = '/forwardMessage',
  usbConnectToPhone = '/isUsbConnectToPhone',
  isUsbReConnectToPhone = '/isUsbReConnectToPhone',
  findUsbDevice = '/isFindUsbDevice',
  switchLang = '/switchLang',
  discoverMtpDevice = '/discoverMtpDevice',
  removeMtpDevice = '/removeMtpDevice',
}

/**
 * Must stay below LAST_ANSWERS_MS in the HTTP server, 40 seconds, or a stopped server would cut
 * off connections that still wait for their answer.
 */
const CONNECT_MS = 30_000
const USB_INFO_MS = 5000

const log = (route: string, text: string) => logRequest(`[RequestHandlers][${route}] ${text}`)

/**
 * A path added to the enum without a handler of the same key doesn't compile.
 */
type Handlers = Record<keyof typeof PATHNAME_LIST, HttpHandler>

const handlers: Handlers = {
  ...mtpRoutes,
  notifyConnection,

  rootRoute: ({ paramsStr }) => oldHandler(paramsStr),

  checkServerStatus(params) {
    log('checkServerStatus', `params: ${asText(params)}`)
    return done()
  },

  bleQueryAll({ paramsStr }) {
    pushDevices(ConnectionRendererEvent.BLE_DEVICES_UPDATE, paramsStr)
    return done()
  },

  networkQueryAll({ paramsStr }) {
    pushDevices(ConnectionRendererEvent.WLAN_DEVICES_UPDATE, paramsStr)
    return done()
  },

  RH2RF_PUSH_GATT_CLIENT_LIST({ paramsStr }) {
    log('RH2RF_PUSH_GATT_CLIENT_LIST', 'start')
    pushDevices(PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST, paramsStr)
    return done()
  },

  async isConnectBusy(params) {
    log('isConnectBusy', `params: ${asText(params)}`)
    // Without a deviceType in the query, askConnectStatus asks the page about a "phone". If the
    // page stays silent for 5 seconds, the caller gets TIME_OUT.
    return done(await askConnectStatus(parseParams(params.queryStr).deviceType))
  },

  /** A phone was held to the computer's NFC tag. */
  async nfcConection(params) {
    log('nfcConection', `params: ${asText(params)}`)
    const phone = JSON.parse(params.paramsStr)
    // The page is asked before it is told of the phone, so a busy computer refuses with
    // CONNECT_BUSY and no connection request reaches the page.
    const status = await askConnectStatus(phone.deviceType)
    if (status.isConnectBusy) throw new Refusal(RES_CODE.CONNECT_BUSY, 'connect busy')
    // The ?? fills in only for null or missing fields; a 0 or an empty string from the phone is
    // passed on as it is.
    const request: ConnectionRequest = {
      hostnameFromService: phone.deviceIp ?? '',
      nameFromService: phone.deviceName ?? '',
      isUsbFromService: false,
      connSeq: phone.iSeqNo ?? '',
      connectFlag: phone.ConnectFlag ?? '',
      deviceId: phone.addr ?? '',
      isAutoConnect: phone.thisPhoneAutoConnect === 'true' || phone.thisPhoneAutoConnect === true,
      quorAccount: phone.quorAccount ?? '',
      deviceType: phone.deviceType,
    }
    tellPage(ConnectionRendererEvent.ON_CONNECT_REQEUST, request)
    return done(status)
  },

  buryPoint({ paramsStr }) {
    // Broken JSON and JSON that isn't a list are refused with different texts. Both are Refusals,
    // so the general "unknown error" doesn't replace them.
    const items = parseOr('parameter parsing error', paramsStr)
    if (!Array.isArray(items)) throw new Refusal(RES_CODE.FAILED, 'parameter type error')
    thePage().send(ConnectionRendererEvent.APP_BURY_POINT, items)
    return done()
  },

  /** The connect service's mouse and keyboard relay has ended. */
  relayClose() {
    KeyboardMouseCoordinationMain.getInstance().onRelayClose()
    return done()
  },

  pcDeviceInfo: () => done({ deviceId: Storage.getItem('newDeviceId'), version: getAppVersion() }),

  async connectDevice({ paramsStr }) {
    const request = connectRequest(paramsStr)
    // Listening starts before the page is told, so even an immediate reply is caught. Calls can
    // overlap: with "a" and "b" waiting, a reply for "b" leaves "a" waiting for its own. After 30
    // seconds without a match the caller gets FAILED with "unknown error".
    const { code, reason } = await answerOn(
      ConnectionMainEvent.CONNECT_DEVICE_REPLY,
      CONNECT_MS,
      () => tellPage(ConnectionRendererEvent.CONNECT_DEVICE, request),
      (reply) => reply.eventId === request.eventId,
    )
    return done({ code, reason })
  },

  async connectDeviceCloud({ paramsStr }) {
    const request = connectRequest(paramsStr)
    log('connectDeviceCloud', paramsStr)
    // Works as in connectDevice, but on channels of its own, so a reply to one kind of request
    // can't settle the other.
    const { code, reason } = await answerOn(
      'CONNECT_DEVICE_CLOUD_REPLY',
      CONNECT_MS,
      () => tellPage('CONNECT_DEVICE_CLOUD', request),
      (reply) => reply.eventId === request.eventId,
    )
    return done({ code, reason })
  },

  quorScreenCapture({ paramsStr }) {
    thePage().send(ConnectionRendererEvent.QUOR_SCREEN_CAPTURE, paramsStr)
    return done()
  },

  notifySystemEvent({ paramsStr }) {
    const parameters: unknown = JSON.parse(paramsStr)
    thePage().send(ConnectionRendererEvent.NOTIFY_SYSTEM_EVENT, parameters)
    return done()
  },

  async getCurConnectedUSBInfo() {
    const page = thePage()
    // No filter is given, so the first answer on the channel settles all calls that are waiting at
    // that moment.
    const info = await answerOn(ConnectionMainEvent.GET_CUR_CONNECTED_USB_INFO, USB_INFO_MS, () =>
      page.send(ConnectionRendererEvent.GET_CUR_CONNECTED_USB_INFO),
    )
    return done(info)
  },

  connectDeviceUSB({ paramsStr }) {
    const request = JSON.parse(paramsStr)
    log('connectDeviceUSB', paramsStr)
    // Only the numbers 0 and 2 bring the window forward; the string "0" doesn't. The page is told
    // in any case.
    if (request.isFastConnect === 0 || request.isFastConnect === 2) raiseMainWindow()
    tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
    return done()
  },

  forwardMessage({ paramsStr }) {
    const { event, data } = JSON.parse(paramsStr)
    // An empty string or 0 is refused as well as null or a missing event, before anything is
    // dispatched.
    if (!event) throw new Refusal(RES_CODE.FAILED, 'event is null')
    forwardMessage.getInstance().dispatch(event, data)
    return done()
  },

  switchLang({ paramsStr }) {
    const { lang } = JSON.parse(paramsStr)
    // The check comes before the page is told, so an unknown language ends in a FAILED reply and
    // the page keeps the one it has.
    if (!isKnownLanguage(lang)) throw new Error(`unknown language: ${lang}`)
    tellPage(TEST_MESSAGE_ENUM.TEST_SWICTH_LANG, lang)
    log('switchLang', `lang: ${lang}`)
    return done()
  },
}

/** Routes that answer any other failure with this text, not with the error. */
const UNKNOWN_ERROR = new Set<string>([
  'buryPoint',
  'connectDevice',
  'quorScreenCapture',
  'connectDeviceCloud',
  'getCurConnectedUSBInfo',
  'connectDeviceUSB',
  ...Object.keys(mtpRoutes),
])

/**
 * Wraps each handler so that a failure becomes a reply in place of a rejection. A Refusal keeps
 * its own code and text; anything else becomes FAILED. For example, a device without an id makes
 * discoverMtpDevice throw a plain Error: the log gets its message, the caller "unknown error".
 */
export const httpRequestHandlers = new Map<string, HttpHandler>(
  Object.entries(PATHNAME_LIST).map(([name, path]) => [
    path,
    async (...call) => {
      try {
        // The await brings failures of asynchronous handlers into this catch too, along with those
        // thrown directly.
        return await handlers[name as keyof Handlers](...call)
      } catch (error) {
        log(name, error instanceof Refusal ? error.message : `err: ${error}`)
        if (error instanceof Refusal) return { code: error.code, data: error.data }
        return { code: RES_CODE.FAILED, data: UNKNOWN_ERROR.has(name) ? 'unknown error' : error }
      }
    },
  ]),
)

/**
 * Turns a parsing error into a Refusal with the given text, which the wrapper above passes on to
 * the caller unchanged.
 */
function parseOr(failure: string, body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    throw new Refusal(RES_CODE.FAILED, failure)
  }
}

/**
 * Both ids must be there and not empty. The eventId is what the page's reply is matched by:
 * without one, a reply that lacks it too would count as the answer.
 */
function connectRequest(body: string) {
  const failure = 'parameter parsing error'
  const request = parseOr(failure, body) as { eventId: string; deviceId: string } | null
  // The type above is only asserted, so this line does the checking. The body "null" parses well
  // and is caught by the "?."; a bare number has no eventId and is refused too.
  if (!request?.eventId || !request.deviceId) throw new Refusal(RES_CODE.FAILED, failure)
  return request
}
