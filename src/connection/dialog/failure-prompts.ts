/** The messages for connection failures, by error code. Codes that aren't listed have none. */
import { t, type TextKey } from '@/base/texts'
import { ConnectionErrorCode as Code } from '@/protocol/common/connection-error'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'

/**
 * Gets the word for the device's type, already translated, and the way it was connected. A prompt
 * may ignore either.
 */
type Prompt = (device: string, connectMode: CONNECT_MODE | undefined) => string

/** Gives several codes the same text; {0} and {1} become the word for the device's type. */
const tells =
  (key: TextKey): Prompt =>
  (device) =>
    t(key, device, device)

/**
 * After a connection by scanning the user reads the advice to restart, with the device's word in
 * it; after any other, or when the mode is unknown, just to connect again.
 */
const connectAgain: Prompt = (device, connectMode) =>
  connectMode === CONNECT_MODE.SCAN
    ? t('home.qing-zhong-qi-hou-zhong-shi-usb', device)
    : t('home.qing-zhong-xin-lian-jie')
const plugInAgain = tells('home.qing-zhong-xin-cha-ru-usb-shu-ju-xian')
const tryOrScan = tells('home.qing-zhong-shi-huo-chang-shi-sao-ma-lian-jie')
const checkNetwork = tells('home.qing-que-bao-dian-nao-wang-luo')
const stillCancelling = tells('home.dian-nao-reng-zai-qu-xiao-shang-ci-de-lian-jie')

/**
 * The entries are functions, so a text is looked up when a failure is shown and with the device of
 * that failure. A code may be missing here, which is why the type is partial.
 */
const prompts: Partial<Record<string, Prompt>> = {
  [Code.pingFailed]: tells('home.pc-device-access-to-wlan-keep-unlock'),
  [Code.versionFailed]: connectAgain,
  [Code.baseinfoFailed]: connectAgain,
  [Code.ws10380Failed]: connectAgain,
  [Code.startAcvitivtyFailed]: plugInAgain,
  [Code.startForwardFailed]: plugInAgain,
  [Code.startServerFailed]: plugInAgain,
  [Code.gattServerFailed]: tryOrScan,
  [Code.serviceFailed]: tryOrScan,
  [Code.characteristicsFailed]: tryOrScan,
  [Code.canceling]: tryOrScan,
  [Code.createAPFailed]: tells('home.qing-kai-qi-de-lan-ya-he-wlan-kai-guan'),
  [Code.deviceBusy]: tells('home.yi-lian-jie-qi-ta-dian-nao-qing-duan-kai-hou-zhong-shi'),
  [Code.screenLocked]: tells('home.qing-bao-chi-jie-suo-liang-ping-hou-zhong-shi'),
  [Code.cloudWSConnectFailed]: checkNetwork,
  [Code.cloudRegistrationFailed]: checkNetwork,
  [Code.cloudTimeout]: checkNetwork,
  [Code.cloudBadRequest]: stillCancelling,
  [Code.cloudServerInternalError]: stillCancelling,
  [Code.cloudWaitPeerOnline]: stillCancelling,
  [Code.cloudWaitPeerOnlineTimeout]: stillCancelling,
  [Code.cloudWaitPeerResponeTimeout]: stillCancelling,
  [Code.cloudPeerOffline]: stillCancelling,
  [Code.cloudPushSendError]: stillCancelling,
  [Code.cloudPushNotArrived]: stillCancelling,
  [Code.cloudHandshakeFailed]: stillCancelling,
  [Code.cloudCheckVersionFailed]: stillCancelling,
  [Code.cloudBaseInfoFailed]: stillCancelling,
}

/**
 * Everything that isn't a pad counts as a phone, an undefined type too.
 */
export const deviceWord = (deviceType: string | undefined) =>
  t(deviceType === DeviceType.PAD ? 'home.pad' : 'home.phone')

/**
 * Never fails on an unknown code: the optional call skips the prompt and the result is an empty
 * string. For example, versionFailed with CONNECT_MODE.WLAN gives the text to connect again, with
 * CONNECT_MODE.SCAN the one to restart, and needUpdate gives ''.
 */
export function getPromptTextByCode(code: string, deviceType?: string, connectMode?: CONNECT_MODE): string {
  return prompts[code]?.(deviceWord(deviceType), connectMode) ?? ''
}
