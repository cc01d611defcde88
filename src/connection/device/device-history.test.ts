/*
 * Puts canned answers in place of the main process to check which remembered device may reconnect
 * unasked, and that failing lookups yield null or false.
 */
import { expect, test } from 'vitest'
import { connectShell } from '@/platform/channels'
import { encode } from '@/platform/common/wire'
import { HistoryPhoneUtil } from './device-history'

const answerWith = (ask: () => string) => connectShell({ post: () => {}, receive: () => {}, ask })

// The flag must be exactly true, so 1 is refused even over WLAN.
test.each([
  ['WLAN', true, true],
  ['BLE', true, true],
  ['WLAN', 1, false],
  ['USB', true, false],
  ['SCAN', true, false],
])(
  'a device connected over %s with autoConnect %j may come back by itself: %s',
  (connectFlag, autoConnect, mayCome) => {
    const record = { connectFlag, autoConnect }
    answerWith(() => encode({ answer: record }))
    expect(HistoryPhoneUtil.getAutoConnectDevice()).toEqual(mayCome ? record : null)
  },
)

test('a history that can not be read counts as empty', () => {
  // Throws on each question, so every getter falls back on its own empty value.
  answerWith(() => {
    throw new Error('no main process')
  })
  expect(HistoryPhoneUtil.getHistoryPhone()).toBeNull()
  expect(HistoryPhoneUtil.getLastConnectSuccDevice()).toBeNull()
  expect(HistoryPhoneUtil.haveAutoConnectDevice()).toBe(false)
})
