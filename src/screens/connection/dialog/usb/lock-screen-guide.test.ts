/*
 * Follows the lock screen guide through a long wait. The device is plugged in but stays locked for
 * over a minute, then is unlocked and connects by another way. The guide has to close its dialog
 * and hand the entry of the cable to connectOrMove.
 */
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { texts } from '@/base/texts'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { UsbMode } from '@/connection/modes/usb-mode'
import { connectOrMove } from '@/connection/receivers/switch-to-usb'
import { useCommonStore } from '@/state/common-store'
import { uiKitRegistration } from '@/ui-kit/registration'
import UsbLockScreenGuide from './UsbLockScreenGuide.vue'

vi.mock('@/base/bridge')
// Replaced by a bare spy, so the test sees the call and no connection is attempted.
vi.mock('@/connection/receivers/switch-to-usb', () => ({ connectOrMove: vi.fn() }))
vi.stubGlobal('requestIdleCallback', () => {})

test('a device that comes over the network long after it was plugged in moves to its cable', async () => {
  vi.useFakeTimers()
  const entry = { id: 'T1', type: 'phone', brand: 'quor' }
  useCommonStore().device_list = [entry]
  await ConnectionModal.show_usb_lock_screen_guide_modal({ deviceType: 'phone' }, entry)
  const isLocked = vi.spyOn(UsbMode.getInstance(), 'hasScreenLocked').mockResolvedValue(true)
  const app = createApp(UsbLockScreenGuide).use(texts)
  uiKitRegistration(app)
  app.mount(document.createElement('div'))
  // The screen is still locked during these 70 seconds of fake time, so nothing may have been
  // moved yet.
  await vi.advanceTimersByTimeAsync(70_000)
  isLocked.mockResolvedValue(false)
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, {})
  // Advancing by zero lets the promises that the event started settle before the check.
  await vi.advanceTimersByTimeAsync(0)
  expect([ConnectionModal.isOpened(), vi.mocked(connectOrMove).mock.calls]).toEqual([false, [[entry]]])
  app.unmount()
})
