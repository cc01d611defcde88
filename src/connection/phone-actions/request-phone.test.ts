// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DeviceType } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { PHOTO } from '../../../stand-ins/phone/state'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES, MobileDevice } from '../device/mobile-device'
import { requestPhone, type ActionOptions } from './request-phone'
import { ACTION_CODE, WS_ACTION } from './vocabulary'
import { provideTestChannels } from '../testing/channels'

provideTestChannels()

let phone: StandInPhone
beforeEach(async () => {
  phone = await startPhone()
  const mobileDevice = new MobileDevice('abcd_1', { ...DEVICE_TIMES, firstFrames: 1 })
  mobileDevice.device = { deviceType: DeviceType.PHONE, mobileDeviceId: phone.facts.mobileDeviceId, ip: phone.host }
  await mobileDevice.connectToWebSocketServer(phone.port)
  MobileDeviceManager.addMobileDevice(mobileDevice)
  // A test starts only after the frames that belong to the connection itself have come in, so they
  // can't arrive in the middle of its own.
  await vi.waitFor(() => expect(phone.frames.length).toBeGreaterThan(2))
})
afterEach(() => {
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
  void phone.close()
})

/**
 * A rejection becomes a plain value, since `triggerAction` rejects with an `ActionResult` too. The
 * tests can then compare both endings in the same way.
 */
const ask = (action: WS_ACTION, options?: ActionOptions, deviceType = 'phone') =>
  requestPhone.triggerAction({ action, requestCode: ACTION_CODE.FIRE, deviceType }, options).catch((failure) => failure)
const answer = (cmd: string, resultCode: unknown, data?: unknown) =>
  phone.send(JSON.stringify({ cmd, resultCode, data }))

test('a phone makes a photo, a doodle and a text, and tells its version', async () => {
  const photo = await ask(WS_ACTION.TAKE_PHOTO)
  expect(photo).toMatchObject({ action: 'takePhoto', code: 0, msg: '成功' })
  const [file] = photo.data as File[]
  expect([file!.name, Buffer.from(await file!.arrayBuffer())]).toEqual([
    PHOTO.split('/').at(-1),
    phone.facts.files.get(PHOTO),
  ])

  // The two files are the picture and its source. A source that fails to download would leave just
  // one.
  expect((await ask(WS_ACTION.TAKE_GRAFFITI)).data).toHaveLength(2)
  expect((await ask(WS_ACTION.TAKE_DOC)).data).toBe('A text from the phone')
  expect((await ask(WS_ACTION.IS_SUPPORT)).data).toEqual({ versionCode: 5000 })
  // `isSave` and `isContinue` are undefined here, so `JSON.stringify` leaves them out. The version
  // question goes out as the bare action name, without JSON.
  expect(phone.frames.filter((frame) => /^(take|is)/.test(frame))).toEqual([
    'takePhoto{"type":"takePhoto","requestCode":1}',
    'takeGraffiti{"type":"takeGraffiti","requestCode":1}',
    'takeDoc{"type":"takeDoc","requestCode":1}',
    'isSupport',
  ])
})

// A code counts by its number when it is compared, but is passed on only if it is a number: the
// text '5' is neither 0 nor 1, and ends as -2.
test.each([
  ['a cancelled one', 1, undefined, { code: 1, reason: 3 }],
  ['a failed one', 5, undefined, { code: 5 }],
  ['one whose code is a text', '5', undefined, { code: -2 }],
  ['one without a photo', 0, [], { code: -2, msg: '未获取到照片信息', reason: 4 }],
  ['one whose photo is gone', 0, ['/gone'], { code: -2, msg: '下载出错了' }],
])('a request ends with the answer to it: %s', async (_, resultCode, data, result) => {
  // Nothing is sent, so the phone makes no answer of its own. The request is already in the queue
  // when the answers below go out.
  const request = ask(WS_ACTION.TAKE_PHOTO, { isNeedSend: false })
  answer('takeDoc', 0, 'to another request')
  // The pending requests are in a Map, which finds nothing under the name of an inherited object
  // member.
  answer('constructor', 0)
  answer('takePhoto', resultCode, data)
  expect(await request).toMatchObject(result)
})

test('a request may end without an answer', async () => {
  expect(await ask(WS_ACTION.TAKE_DOC, {}, 'pad')).toMatchObject({ code: -1, msg: '该设备未连接' })
  expect(await ask(WS_ACTION.TAKE_DOC, { isWaitRes: false, isNeedSend: false })).toMatchObject({ code: 0, data: null })

  expect(await ask(WS_ACTION.TAKE_DOC, { isNeedSend: false, timeout: 10 })).toMatchObject({ code: -4, msg: '响应超时' })
  // The time-out has rejected its request but left it in the queue. This one replaces it under the
  // same action, and so receives the answer.
  const next = ask(WS_ACTION.TAKE_DOC, { isNeedSend: false })
  answer('takeDoc', 0, 'late')
  expect(await next, 'the latest request takes the answer').toMatchObject({ data: 'late' })
})

test('a phone that sends a document hears whether it has arrived', async () => {
  answer('takePushDoc', 0, { pushType: 2, fileInfo: { savePath: PHOTO } })
  answer('takePushDoc', 0, { pushType: 3, fileInfo: { savePath: '/gone' } })
  answer('takePushDoc', 0, { pushType: 4 })
  const replies = () => phone.frames.filter((frame) => frame.startsWith('takePushDoc'))
  await vi.waitFor(() => expect(replies()).toHaveLength(3))
  // Sorted, because the pushes are handled side by side: the one without `fileInfo` needs no
  // download and may be answered first. The repeated `pushType` tells which document a reply is
  // for.
  expect(replies().toSorted()).toEqual([
    'takePushDoc{"type":"takePushDoc","pushType":2,"requestCode":0,"requestMsg":""}',
    'takePushDoc{"type":"takePushDoc","pushType":3,"requestCode":101,"requestMsg":"下载出错了"}',
    'takePushDoc{"type":"takePushDoc","pushType":4,"requestCode":-2,"requestMsg":"未获取到文档信息"}',
  ])
})
