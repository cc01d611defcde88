// @vitest-environment node
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { SCAN_STATE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { serviceAnswers, type ServiceAnswer } from '../../../stand-ins/connect-service/answers'
import { BLEmode } from './ble-mode'
import { HttpPost } from './connect-service'
import { ConnectionStrategy } from './connection-strategy'
import { analysisPreConnectDeviceListFailResason, type PreConnectEntry } from './fail-reasons'
import { mainProcess, startGround, type Ground } from '../testing/ground'
import { LocalNetWorkMode } from './wlan-mode'

const strategy = ConnectionStrategy.getInstance()
const ble = BLEmode.getInstance()

let ground: Ground
beforeEach(async () => {
  ground = await startGround()
})
afterEach(() => ground.close())

const sent = () => ground.service.requests.map(({ event }) => event)

/** Answers every request with its own path. */
let echo: Server
let url: string
beforeAll(async () => {
  echo = createServer((request, response) => {
    response.writeHead(500).end(decodeURIComponent(request.url!.slice(1)))
  })
  await new Promise<void>((resolve) => echo.listen(0, '127.0.0.1', resolve))
  url = `http://127.0.0.1:${(echo.address() as AddressInfo).port}/`
})
afterAll(() => echo.close())

test.each([
  ['5#{"error":0}', '{"err'],
  ['12#{"a', '{"a'],
  ['#{"error":0}', ''],
  ['{"error":0}', ''],
  ['7#{"数据":1}', '{"数据":1'],
])('reads the reply "%s" as "%s", whatever its status', async (reply, payload) => {
  expect(await HttpPost(url + encodeURIComponent(reply), '')).toBe(payload)
})

test('a service that is slow, or not there, fails the request with a text', async () => {
  ground.service.delay = 60
  await expect(HttpPost(ground.service.urls[0], '', 20)).rejects.toThrow('网络超时')
  ground.service.stop()
  await expect(HttpPost(ground.service.urls[0], '', 1000)).rejects.toThrow('服务器异常')
})

test('keeps what the service tells of the adapters, and nothing after a failure', async () => {
  ground.service.adapters.wlan_channel = '36'
  await strategy.checkBleWlanModule()
  expect(strategy.observableStatus.value).toMatchObject({ isBleOpened: true, wlanChannel: 36, frequency: '5.1G' })
  for (const [channel, wlanChannel, frequency] of [
    [14, 14, ''],
    [0, -1, ''],
    [149, 149, '5.8G'],
  ]) {
    ground.service.adapters.wlan_channel = channel
    expect(await strategy.checkBleWlanModule()).toMatchObject({ wlanChannel, frequency })
  }

  ground.service.tell('queryAdapter', serviceAnswers['no-data'])
  await expect(strategy.checkBleWlanModule()).rejects.toThrow()
  expect(strategy.getModuleStatus()).toMatchObject({ isBleOpened: false, wlanName: '', pcIp: [], wlanChannel: -1 })
})

test('asks nothing on a computer without Bluetooth and WLAN connections', async () => {
  mainProcess.answers['computer/isSupportBleOrWlanConnect'] = () => false
  await strategy.checkBleWlanModule()
  expect(sent()).toEqual([])
})

test('tells the service the folder and the account, in frames without a length', async () => {
  const log = vi.fn()
  vi.stubGlobal('_log', { info: log })
  await strategy.sendAppDataToConnectServer()
  await strategy.sendUserInfoToConnectServer({ openId: 'ann', token: 'secret', phone: '1', storageDir: '' })
  expect(ground.service.requests.map(({ args, app }) => [app, args])).toEqual([
    ['brolane', ['C:\\数据']],
    ['brolane', ['ann', 'secret', '1', '', 'asia', 'cn', 'en_US']],
  ])
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})

const off = (...names: string[]) => Object.fromEntries(names.map((name) => [name, false]))

test.each<[keyof typeof SCAN_STATE, object, ServiceAnswer | undefined]>([
  ['LIST_DEVICES', {}, undefined],
  ['LIST_DEVICES', {}, { error: -1 }],
  ['TIMEOUT', {}, serviceAnswers['scan-timeout']],
  ['SCANING', {}, serviceAnswers.rubbish],
  ['NOT_SUPPORT', off('wlan', 'wlan_enable'), undefined],
  ['NEED_OPEN_WIFI', off('wlan_enable'), undefined],
  ['SCANING', { ble_enable: undefined }, undefined],
])('ends a Bluetooth scan in the state %s with %j and %j', async (state, adapters, answer) => {
  Object.assign(ground.service.adapters, adapters)
  if (answer) ground.service.tell('startScanBrolane', answer)
  await ble.start_ble_scan()
  const { bleScanState, isBleSearching } = useCommonStore()
  expect([bleScanState, isBleSearching]).toEqual([SCAN_STATE[state], state === 'LIST_DEVICES'])
})

test('lists the phones of both scans, also in a wired network', async () => {
  Object.assign(ground.service.adapters, { wlan: false, wiredNet: true, wiredNet_enable: true })
  await LocalNetWorkMode.getInstance().startLocalNetworkScan()
  await vi.waitFor(() => expect(useCommonStore().localNetworkDevices).toMatchObject([{ deviceId: '61314232' }]))

  ground.service.adapters.wlan = true
  await ble.start_ble_scan()
  await vi.waitFor(() => expect(useCommonStore().bleDevices).toMatchObject([{ id: '61314232' }]))
})

test.each([
  ['ble', { isBleOpened: true, isWlanAvaliable: false }],
  ['wifi', { isBleOpened: false, isWlanAvaliable: true }],
] as const)('switching on "%s" shows that one as on', async (radio, status) => {
  Object.assign(ground.service.adapters, off('ble_enable', 'wlan_enable'))
  await strategy.checkBleWlanModule()
  ground.service.tell('open', serviceAnswers.rubbish)
  expect(await ble.openBleAndWiFi(radio)).toBe(false)
  expect(await ble.openBleAndWiFi(radio)).toBe(true)
  expect(strategy.observableStatus.value).toMatchObject(status)
})

test('Wi-Fi Direct is opened only when it is needed, and a refusal is a failure', async () => {
  await expect(ble.startWifiDirect(false)).rejects.toThrow('not need request')
  expect(sent()).toEqual([])
  ground.service.tell('startWifiDirect', { error: -1 }, { error: 0, ssid: 'DIRECT-1', WifiDirectIp: '192.168.137.1' })
  await expect(ble.startWifiDirect(true)).rejects.toThrow()
  expect(await ble.startWifiDirect(true)).toEqual({
    ssid: 'DIRECT-1',
    password: '',
    wifiDirectIp: '192.168.137.1',
    wifiVirtualMacAddress: '',
  })
})

test('tells what keeps devices of the account from being connected', async () => {
  Object.assign(ground.service.adapters, { ble_enable: false, vpn: true })
  await strategy.checkBleWlanModule()
  const linked = { isConnected: true, connectType: 'NEARBYBT' }
  const reasons = (list: PreConnectEntry[]) =>
    analysisPreConnectDeviceListFailResason(list).map((entry) => entry.failReasons)

  const far = { deviceType: 'pad', inets: [], wifiSwitch: 0, discoveryType: 'faraway' }
  const all = ['平板与电脑连接同一网络', '平板开启WLAN开关', '电脑开启蓝牙开关', '电脑关闭VPN']
  expect(reasons([linked, far])).toEqual([undefined, all])

  Object.assign(ground.service.adapters, { ble_enable: true, vpn: false })
  await strategy.checkBleWlanModule()
  const near = { inets: [{ ssid: 'Stand-in network' }], wifiSwitch: 0, discoveryType: 'nearby|faraway' }
  const outOfRange = { ...near, isMobileBTConnectOverRange: true }
  expect(reasons([linked, linked, linked, near, { ...near, discoveryType: undefined }])).toEqual([
    ...[undefined, undefined, undefined, undefined],
    ['手机开启WLAN开关'],
  ])
  expect(
    reasons([
      { ...outOfRange, connectCount: 2 },
      { ...outOfRange, connectCount: 3 },
    ]),
  ).toEqual([undefined, ['手机开启WLAN开关']])
})
