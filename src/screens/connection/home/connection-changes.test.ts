// @vitest-environment node
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { startGround, type Ground } from '@/connection/testing/ground'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useConnectionChanges } from './connection-changes'

const { BLE, SCAN, USB } = CONNECT_MODE
/**
 * Stands in for a component, since onScopeDispose needs an active scope to register with.
 */
const home = effectScope()
let ground: Ground
beforeEach(async () => {
  ground = await startGround()
  home.run(useConnectionChanges)
})
afterEach(() => {
  home.stop()
  ground.close()
})

test('"Connection failed" goes when that very device is connected after all', async () => {
  const connected = { deviceType: DeviceType.PHONE, bleId: '6131', mobileDeviceName: "Ann's phone" }
  // An id decides where both records have one: the second failure matches in spite of its other
  // name, and the fourth doesn't in spite of the same name. The name counts only where the failed
  // record has no id, as in the third and the fifth.
  const failures = [
    { connectFlag: BLE, ble: { id: '6131' } },
    { connectFlag: USB, bleId: '6131', mobileDeviceName: 'T1' },
    { connectFlag: SCAN, mobileDeviceName: "Ann's phone" },
    { connectFlag: BLE, ble: { id: '6132' }, mobileDeviceName: "Ann's phone" },
    { connectFlag: USB, mobileDeviceName: 'T1' },
  ]
  // The handler runs within emit, so the dialog can be read right after it. Each round opens the
  // failure page anew, whatever the round before left.
  const isLeft = failures.map((failed) => {
    void ConnectionModal.show_phone_conncect_failed({}, failed)
    eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, connected)
    return ConnectionModal.isOpened()
  })
  expect(isLeft).toEqual([false, false, false, true, true])
})
