// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { createRenderer, defineComponent, h, type App } from 'vue'
import { ApiConfig } from '@/data/api-config'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { cloudAnswers, startCloud, type StandInCloud } from '../../../stand-ins/cloud'
import { describePhone } from '../../../stand-ins/connect-service/phones-in-reach'
import type { QrGateway } from '../../../stand-ins/cloud/qr-gateway'
import { MobileDeviceManager } from '../device/device-registry'
import { QR_TIMES, QrcodeConnectMixin } from './qr-connect'
import { mainProcess, startGround, type Ground } from '../testing/ground'

// The view reads these fields at each use, so changing the object in place is enough. The last
// test's wait must stay longer than `lastScan`.
Object.assign(QR_TIMES, { firstCode: 1, serverStart: 1, lastScan: 30 })
const restart = vi.fn()
const toasts: string[] = []
// The mock is hoisted above `toasts`, which works because the functions read the array only when
// they are called.
vi.mock('@/ui-kit/feedback/message', () => ({
  $message: { error: (text: string) => toasts.push(text), closeAll: () => (toasts.length = 0) },
}))

let ground: Ground
let cloud: StandInCloud
/** Records the gateway's long polls for a scanning phone. */
let waits: MockInstance<QrGateway['waitForPhone']>
let view: ReturnType<typeof QrcodeConnectMixin>
let app: App
const canvas = { innerHTML: '' } as HTMLElement
const onScan = vi.fn()

// The cloud's address has to be set before `show()`: mounting starts the timer for the first code.
beforeEach(async () => {
  ground = await startGround()
  cloud = await startCloud()
  waits = vi.spyOn(cloud.qrGateway, 'waitForPhone')
  ApiConfig.getInstance().currentRuntimeConfig.gatewayServer = cloud.url
  Object.assign(ConnectionConstants, { BROLANE_SERVER_URL: `${cloud.url}/` })
  mainProcess.handlers['localServer/restart'] = restart
  for (const mock of [restart, onScan]) mock.mockClear()
  app = show()
})
afterEach(async () => {
  app.unmount()
  ground.close()
  await cloud.stop()
})

/** Mounts the view without a screen: its elements are plain objects. */
function show() {
  const nothing = () => null
  const { createApp } = createRenderer<object, object>({
    ...{ patchProp: nothing, insert: nothing, remove: nothing, setText: nothing, setElementText: nothing },
    ...{ createElement: Object, createText: Object, createComment: Object, parentNode: nothing, nextSibling: nothing },
  })
  const View = defineComponent(() => {
    view = QrcodeConnectMixin({ name: 'QrView', connectCenterCreateQRCode: onScan })
    // Set during set-up, before any code is fetched. Without an element nothing is drawn, and the
    // view would go on loading.
    view.qrcodeCanvas.value = canvas
    return () => h('div')
  })
  const shown = createApp(View)
  shown.mount({})
  return shown
}

const asked = (path: string) => cloud.requests.filter((request) => request.path === path)
/**
 * The view polls for a phone only after it has drawn the code, so the first poll proves that the
 * code is there.
 */
const untilShown = () => vi.waitFor(() => expect(asked('/scan/getPhone').length).toBeGreaterThan(0))

test('connects the phone that scans the code, with the token it has read there, and shows a fresh code', async () => {
  await untilShown()
  // The failed check leads to one restart. When the second check fails as well, the code is shown
  // anyway.
  expect(restart, 'the local server did not answer').toHaveBeenCalledOnce()
  expect(view.isQRCodeReady.value).toBe(true)
  expect(canvas.innerHTML).toContain('<svg')
  const { token } = view.codeInfo
  // Taken from the poll, not from the view, to prove that the drawn code and the poll belong to
  // the same ticket.
  const { sid } = asked('/scan/getPhone')[0]!.body as { sid: string }
  expect(view.qrcodeValue.value).toBe(`${cloud.url}?sid=${sid}&f=pc&t=${token}&u=&d=sta****ter&ip=127.0.0.1`)
  expect(asked('/scan/getPhone')[0]!.headers).toMatchObject({ userid: 'e20b9d5c4f81a736', pid: expect.any(String) })

  const [phone] = ground.phones
  cloud.qrGateway.scan(describePhone(phone!))

  await vi.waitFor(() => expect(MobileDeviceManager.getAllDevices()).toHaveLength(1))
  expect(MobileDeviceManager.getConnectMobileDevice()!.device).toMatchObject({ connectFlag: CONNECT_MODE.SCAN })
  expect(phone!.requests.find(({ path }) => path === '/base-info')!.token).toBe(token)
  expect(onScan).toHaveBeenCalledOnce()
  // The fresh code comes when the connect state leaves CONNECTING. Its `sid` is new, but the token
  // stays, as it is made once per view.
  await vi.waitFor(() => expect(view.codeInfo.sid).not.toBe(sid))
  expect(view.qrcodeValue.value).toContain(`&t=${token}&`)
})

test('renews a code that nobody scans, and only the latest', async () => {
  const { qrGateway } = cloud
  // Codes must run out quickly here, since a poll that ends without a phone is what triggers the
  // renewal.
  qrGateway.lifetime = 40
  /** For each new code, how many codes were valid at that moment. */
  const valid: number[] = []
  let waiting = 0
  const wait = qrGateway.waitForPhone.bind(qrGateway)
  qrGateway.waitForPhone = (...ticket) => {
    valid.push(++waiting)
    return wait(...ticket).finally(() => waiting--)
  }
  await untilShown()
  // Starts a second code while the first is still being polled, so two can be valid for a moment,
  // as in 1, 2. If the overtaken one were renewed too, the count would stay at 2.
  void view.connectByScanCode()
  await vi.waitFor(() => expect(valid.length).toBeGreaterThan(10))
  // Skips the first four counts, where the overlap is allowed. With more than ten recorded, at
  // least seven remain, and each must be 1.
  expect(valid.slice(4), 'after the overtaken code has run out').toEqual(valid.slice(4).fill(1))
})

test('offers to try again when the gateway refuses', async () => {
  await untilShown()
  cloud.tell('/scan/sid', cloudAnswers['too-many-refreshes'])
  // Can be awaited, because the refusal ends the run before any poll begins.
  await view.connectByScanCode()
  expect(toasts).toEqual(['Too many refreshes. Try again later.'])
  expect(view.isQRCodeReady.value).toBe(false)

  // Not awaited: the promise stays pending while the new code waits for a phone.
  void view.checkServer()
  await vi.waitFor(() => expect(view.isQRCodeReady.value).toBe(true))
})

test('waits no longer once the view is gone', async () => {
  await untilShown()
  app.unmount()
  // Closing the view aborts the poll only after `lastScan`, and an aborted poll yields no phone
  // instead of failing.
  await expect(waits.mock.results[0]!.value).resolves.toBeUndefined()
  expect(() => cloud.qrGateway.scan(describePhone(ground.phones[0]!))).toThrow('No code is shown')
  // Leaves time for a renewal that must not come: the single ticket request is the one from before
  // the view closed.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(asked('/scan/sid')).toHaveLength(1)
})
