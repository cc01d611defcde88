/**
 * `QrcodeConnectMixin`: what every view with a QR code takes on in its set-up. It shows a code, waits until a phone has
 * scanned it, and connects that phone; each attempt's end brings a fresh code.
 */
import { useDocumentVisibility, useElementVisibility } from '@vueuse/core'
import { computed, onBeforeUnmount, onMounted, reactive, ref, watch } from 'vue'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { isWeb } from '@/base/common/build'
import { maskHostName } from '@/base/common/phone-brand'
import { sleep } from '@/base/common/sleep'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import { CommonMsgTips } from '@/base/topics'
import { invoke } from '@/platform/channels'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { getLoginAccount } from '../services/account'
import { OsUtil } from '../services/computer'
import type { CommonInfo } from '../dialog/connection-modal'
import { logFrom } from '../log'
import { createConnectionId, generatorToken } from '@/base/random'
import { maskAccount } from './ble-mode'
import { ConnectionStrategy } from './connection-strategy'
import { useCodeOnScreen } from './qr-on-screen'
import { connectReachedDevice } from './reached-device'
import { replacedByScan } from './scan-choice'
import { GatewayError, gatewayUrl, getScanSid, waitingScanGetPhone, type ScanningPhone } from './scan-gateway'

/** In ms. */
export const QR_TIMES = {
  /** The delay between showing the view and fetching its first code. */
  firstCode: 100,
  /** The local server needs this long to come up again. */
  serverStart: 300,
  /** After a failure, how long until the view offers a retry. */
  loading: 5000,
  /** A phone that is scanning while the view closes is still connected. */
  lastScan: 1000,
}

const SIZE_PX = 200
const GATEWAY_TIMEOUT = 504

/** The options that a view passes in. */
export interface QrcodeView {
  /** For the log. */
  name: string
  /** Further options for the attempt, such as opening coordination after it. */
  commonInfo?: () => CommonInfo | undefined
  /** Runs as soon as a phone has scanned the code. */
  connectCenterCreateQRCode?: () => void
}

export function QrcodeConnectMixin(view: QrcodeView) {
  const store = useCommonStore()
  const strategy = ConnectionStrategy.getInstance()

  /** The view's element that the code is drawn into. */
  const qrcodeCanvas = ref<HTMLElement>()
  const qrcodeValue = ref('')
  const isShowLoading = ref(!isWeb)
  const createdQrCodeSucc = ref(true)
  const componentIsShow = ref(true)
  const codeInfo = reactive({
    sid: '',
    /** Shared by all codes that this view shows. */
    token: generatorToken(),
    mac: '',
    localIpArr: [] as string[],
    localServerEnable: false,
  })

  /** Counts the codes; only the latest is shown and renewed. A scan of an earlier one still counts. */
  let tickets = 0
  let waiting: AbortController | undefined
  let loading: ReturnType<typeof setTimeout> | undefined

  const log = (operation: string, message: string) => logFrom(view.name, operation)(message)

  /** Phones call the local server after scanning. If it is down it is restarted once, then the code shows anyway. */
  async function checkServer(fromRestart = false): Promise<void> {
    codeInfo.localServerEnable = false
    // A browser has no server of its own: the code alone leads phones to it.
    if (isWeb) return connectByScanCode()
    try {
      await strategy.checkServerStatus()
    } catch (error) {
      log('checkServer', errorText(error))
      return fromRestart ? connectByScanCode() : startHttpServer()
    }
    codeInfo.localServerEnable = true
    await getHardwareStatus()
  }

  async function startHttpServer() {
    if (isWeb) return
    await invoke('localServer/restart').catch((error) => log('startHttpServer', errorText(error)))
    await sleep(QR_TIMES.serverStart)
    await checkServer(true)
  }

  async function getHardwareStatus() {
    try {
      const { pcIp, bleMacId } = await strategy.checkBleWlanModule()
      Object.assign(codeInfo, { localIpArr: pcIp, mac: bleMacId })
    } catch (error) {
      log('getHardwareStatus', errorText(error))
      codeInfo.localIpArr = OsUtil.getPcIp()
    }
    await connectByScanCode()
  }

  /** Runs one code: fetches its ticket, shows it, and waits for a phone to scan it. */
  async function connectByScanCode(): Promise<void> {
    codeInfo.localServerEnable = false
    if (!createdQrCodeSucc.value) showLoading()
    const number = ++tickets
    const isLatest = () => componentIsShow.value && number === tickets
    log('connectByScanCode', `this is the ${number} time commint into longQuery`)
    try {
      const ticket = await getScanSid()
      if (!isLatest()) return log('connectByScanCode', 'component destroyed')
      codeInfo.sid = ticket.sid
      await createQRCode()
      waiting = new AbortController()
      const phone = await waitingScanGetPhone(ticket, waiting.signal)
      if (phone) connectPhone(phone)
      else if (isLatest()) setTimeout(() => void checkServer())
    } catch (error) {
      log('connectByScanCode', `err: ${errorText(error)}`)
      if (isLatest()) recover(error)
    }
  }

  function recover(error: unknown) {
    if (error instanceof GatewayError && error.status === GATEWAY_TIMEOUT) setTimeout(() => void checkServer())
    if (codeInfo.localServerEnable && codeInfo.localIpArr.length) return void connectByScanCode()
    createdQrCodeSucc.value = false
    isShowLoading.value = false
  }

  function showLoading() {
    isShowLoading.value = true
    clearTimeout(loading)
    loading = setTimeout(() => (isShowLoading.value = false), QR_TIMES.loading)
  }

  async function createQRCode() {
    const { sid, token } = codeInfo
    const text = (shownToken: string, account: string) =>
      isWeb
        ? `${gatewayUrl()}?s=${sid}&f=web&t=${shownToken}&u=`
        : `${gatewayUrl()}?sid=${sid}&f=pc&t=${shownToken}&u=${account}` +
          `&d=${maskHostName(OsUtil.getHostName())}&ip=${OsUtil.getIPv4Addresses()[0] ?? ''}`
    qrcodeValue.value = text(token, getLoginAccount())
    log('createQRCode', text('***', '***'))
    await generaterQRCode()
  }

  async function generaterQRCode() {
    if (!qrcodeCanvas.value) return
    const { toString } = await import('qrcode')
    qrcodeCanvas.value.innerHTML = await toString(qrcodeValue.value, {
      type: 'svg',
      width: SIZE_PX,
      errorCorrectionLevel: 'Q',
      color: { light: '#FFFFFF' },
    })
    createdQrCodeSucc.value = true
    isShowLoading.value = false
  }

  function connectPhone(phone: ScanningPhone) {
    log('connectByScanCode', `scan success data: ${JSON.stringify(phone)}`)
    view.connectCenterCreateQRCode?.()
    const [ip = ''] = phone.ip ?? []
    const record = {
      connectionId: phone.connectionId || createConnectionId(),
      deviceType: phone.deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE,
      connectFlag: CONNECT_MODE.SCAN,
      device_id: '',
      adb_serial_id: '',
      ip,
      mobileDeviceName: phone.deviceName ?? '',
      quorAccount: maskAccount(phone.userName),
    } satisfies DeviceRecord
    connectReachedDevice(record, {
      replaced: replacedByScan(),
      token: codeInfo.token,
      connectType: isWeb ? 'web' : 'pc',
      isNeedAutoKMCS: view.commonInfo?.()?.isNeedAutoKMCS,
    }).catch((result) => log('connectByScanCode', `${result}`))
  }

  function setComponentIsShow(isShown: boolean) {
    componentIsShow.value = isShown
  }

  if (!isWeb) strategy.checkBleWlanModule().catch((error) => log('created', errorText(error)))

  const isQRCodeReady = computed(() => createdQrCodeSucc.value && !isShowLoading.value)
  const isInView = useElementVisibility(qrcodeCanvas)
  const windowState = useDocumentVisibility()
  useCodeOnScreen(computed(() => isQRCodeReady.value && isInView.value && windowState.value === 'visible'))

  let firstCode: ReturnType<typeof setTimeout> | undefined
  onMounted(() => {
    componentIsShow.value = true
    firstCode = setTimeout(() => void checkServer(), QR_TIMES.firstCode)
    const { WEB_QRCODE_SCAN_SHOW, PC_QRCODE_SCAN_SHOW } = CONNECT_DATA_ANALYTICS_SINGLE_EVENT
    sendTask({ eventId: isWeb ? WEB_QRCODE_SCAN_SHOW : PC_QRCODE_SCAN_SHOW, params: { exposure: '1' } })
    if (store.netStatus) return
    setEnableGloblaTips('netWork', true)
    CommonMsgTips.showFailNetWorkTips()
  })

  watch(
    () => store.ui_connect_state,
    (_now, before) => {
      if (before === CONNECT_STATE.CONNECTING) void connectByScanCode()
    },
  )

  onBeforeUnmount(() => {
    componentIsShow.value = false
    clearTimeout(firstCode)
    clearTimeout(loading)
    setTimeout(() => waiting?.abort(), QR_TIMES.lastScan)
  })

  return {
    qrcodeCanvas,
    qrcodeValue,
    codeInfo,
    isShowLoading,
    createdQrCodeSucc,
    componentIsShow,
    isQRCodeReady,
    wifiName: computed(() => strategy.observableStatus.value.wlanName),
    isVpnOpened: computed(() => strategy.observableStatus.value.isVPNOpened),
    checkServer,
    connectByScanCode,
    setComponentIsShow,
  }
}
