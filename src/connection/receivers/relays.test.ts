// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { ConnectionRendererEvent as Channel } from '@/protocol/common/page-channels'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { startPhone } from '../../../stand-ins/phone'
import { useCommonStore } from '@/state/common-store'
import { MobileDeviceManager } from '../device/device-registry'
import { MobileDevice } from '../device/mobile-device'
import { promptToClearTasks } from '../dialog/clean-up-prompt'
import { startPage, tellPage, told, toldOn } from '../testing/computer'

/**
 * `vi.mock` is moved above the imports, so its factory can use only what `vi.hoisted` has created
 * before them.
 */
const analytics = vi.hoisted(() => ({ sendTask: vi.fn(), traceTask: vi.fn() }))
vi.mock('@/analytics/entry-points', () => analytics)
startPage()

test('reports of other programs are sent by their kind, and rubbish is not', () => {
  const [event, trace] = [
    { type: 1, eventId: 'a' },
    { type: 2, eventId: 'b' },
  ]
  // The two bad items stand between the good ones: `trace` arrives only if they are skipped
  // without ending the loop. The bare object sent next is no list and is dropped whole, so `event`
  // is counted once.
  tellPage(Channel.APP_BURY_POINT, [event, { type: 3 }, null, trace])
  tellPage(Channel.APP_BURY_POINT, event)
  expect(analytics.sendTask.mock.calls).toEqual([[event]])
  expect(analytics.traceTask.mock.calls).toEqual([[trace]])
})

test('the notice of a busy phone leads to its settings, or back to that phone', async () => {
  // With two phones connected, the settings have to open for the one that the notice names.
  const phones = [await startPhone(), await startPhone()]
  for (const [at, { host: ip, port }] of phones.entries()) {
    const mobileDevice = new MobileDevice(`${at}`)
    mobileDevice.device = { mobileDeviceId: `T${at + 1}`, device_id: `T${at + 1}`, ip, port }
    MobileDeviceManager.addMobileDevice(mobileDevice)
  }
  const heard: unknown[] = []
  eventBus.on(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, (isFromMirror) => heard.push(isFromMirror))
  // The page is loaded with its first opening, and then finds its device in the store.
  eventBus.on(EVENT_BUS_ENUM.SWITCH_MENU_PAGE, ({ key }) =>
    heard.push(key, useCommonStore().currentSelectDevice?.device_id),
  )
  eventBus.on(EVENT_BUS_ENUM.UPDATE_CURRENT_DEVICE, (deviceId) => heard.push(deviceId))
  tellPage(Channel.OPEN_CLEAR_TASK_SETTING, 'T1')
  // The order is the point: the dialog opens, the page is switched while the store already holds
  // T1, and only then does the update for T1 follow.
  await vi.waitFor(() => expect(heard).toEqual([false, 'backClear', 'T1', 'T1']))
  expect(toldOn('SEND_MAINWINDOW_SHOW')).toHaveLength(1)

  tellPage(Channel.SEND_APP_TASK_CLOSE, 'T1')
  // Only the phone's server sees this request, and it arrives some time after the message, hence
  // the wait.
  await vi.waitFor(() => expect(phones[0]!.requests.map(({ path }) => path)).toEqual(['/app_task_close']))
  for (const phone of phones) await phone.close()
})

test('a notice that gave way to that of another phone comes back with the answer, unless its phone has gone', () => {
  const shown = () =>
    toldOn('NOTIFICATION_RECEIVE_MESSAGE').map(([, prompt]) => (prompt as { deviceId: string }).deviceId)
  // T2 takes the place of T1, and T3 that of T2. T2 then disconnects while it waits, so the answer
  // to T3 brings back T1. The answer to T1 leaves nothing to show, and the list ends at four
  // entries.
  for (const id of ['T1', 'T2', 'T3']) promptToClearTasks('need_clear_task_prompt', id)
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_DISCONNECT, { device_id: 'T2' })
  tellPage(Channel.SEND_APP_TASK_CLOSE, 'T3')
  tellPage(Channel.SEND_APP_TASK_CLOSE, 'T1')
  expect(shown()).toEqual(['T1', 'T2', 'T3', 'T1'])
})

test('a notice stays when its phone moves to the cable', () => {
  promptToClearTasks('need_clear_task_prompt', 'T1')
  // Drops the first showing, so the one message counted below belongs to the move to the cable.
  told.length = 0
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_DISCONNECT, { device_id: 'T1', inSwitchingScanToUsb: true })
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, { device_id: 'T1', connectFlag: CONNECT_MODE.USB })
  expect(toldOn('NOTIFICATION_RECEIVE_MESSAGE')).toHaveLength(1)
  // Answers the notice, so that none is left waiting once the test is over.
  tellPage(Channel.SEND_APP_TASK_CLOSE, 'T1')
})
