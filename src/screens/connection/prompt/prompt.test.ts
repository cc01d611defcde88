/*
 * Drives the prompt by messages, as the desktop shell does. The shell given to `connectShell`
 * keeps the program's listener in `hear` and records what the program posts in `told`, so a test
 * sends a record with `tell`, moves the fake clock and compares the messages. The prompt's state
 * belongs to its module and is shared by the tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NOTIFICATION_MESSAGE_ENUM as N } from '@/base/common/app-channels'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { close, confirm, isNotify, isReminded, prompt, PROMPT_TIMES, receivePrompts } from './prompt'

const SHOW = [N.SHOW_DISCONNECT_PROMPT_NOTIFICATION]
const HIDE = [N.HIDE_DISCONNECT_PROMPT_NOTIFICATION]
const told: unknown[] = []
let hear: (text: string) => void = () => {}
const tell = (channel: string, record?: object) => hear(encode({ channel, args: [record] }))

connectShell({
  receive: (listener) => void (hear = listener),
  ask: () => encode({}),
  post(text) {
    const { channel, args } = decode(text) as { channel: string; args: unknown[] }
    // The channel and its arguments become one flat list, which is why `SHOW` and `HIDE` are lists
    // of one entry.
    told.push([channel, ...args])
  },
})
receivePrompts()

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  // Runs out what is still pending before the record is emptied, or a late message would count
  // towards the next test.
  vi.runAllTimers()
  told.length = 0
})

/** How long the prompt stays, in ms from its arrival; undefined when it never hides. */
function stay(channel: string, record: object): number | undefined {
  tell(channel, record)
  vi.advanceTimersByTime(PROMPT_TIMES.shown)
  expect(isNotify.value).toBe(true)
  // Looks every 100 ms, starting with the time that has already passed, and gives up after a
  // minute.
  for (let at = PROMPT_TIMES.shown; at < 60_000; at += 100) {
    if (!isNotify.value) {
      // Lets the window hide as well, so that its message is recorded before the next prompt
      // comes.
      vi.advanceTimersByTime(PROMPT_TIMES.hidden)
      return at
    }
    vi.advanceTimersByTime(100)
  }
  return undefined
}

test('a notice goes by itself, a question about a cable later, and one about apps only with its answer', () => {
  expect(stay(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, { title: 'Gone' })).toBe(5000)
  expect(stay(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, { title: 'Connect?', isUSBPopup: true })).toBe(10_000)
  expect(
    stay(N.RECEIV_NEED_CLEAR_TASK_MESSAGE, { title: 'Clean up?', isClearTask: true, deviceId: 'T1' }),
  ).toBeUndefined()
  close()
  vi.runAllTimers()
  // The answer about the apps is sent before the window hides.
  expect(told).toEqual([SHOW, HIDE, SHOW, HIDE, SHOW, ['SEND_APP_TASK_CLOSE', 'T1'], HIDE])
})

test('a later notice takes the place of the earlier one and stays its own time', () => {
  tell(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, { title: 'First', reason: 'Backup' })
  vi.advanceTimersByTime(3000)
  // The first notice has used 3000 ms of its 5000. If its timer went on, the second would be gone
  // after 2000.
  expect(stay(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, { title: 'Second' })).toBe(5000)
  // The record is replaced, not merged: the first one's `reason` is gone.
  expect(prompt.value).toEqual({ title: 'Second' })
})

test('the window stays for a prompt that follows the answer to another', () => {
  tell(N.RECEIV_NEED_CLEAR_TASK_MESSAGE, { title: 'First', isClearTask: true, deviceId: 'T1' })
  vi.advanceTimersByTime(PROMPT_TIMES.shown)
  close()
  // Comes before the hiding has run its course, so no `HIDE` is recorded below.
  tell(N.RECEIV_NEED_CLEAR_TASK_MESSAGE, { title: 'Second', isClearTask: true, deviceId: 'T2' })
  vi.runAllTimers()
  expect(isNotify.value).toBe(true)
  expect(told).toEqual([SHOW, ['SEND_APP_TASK_CLOSE', 'T1'], SHOW])
})

test.each([
  [
    { isUSBPopup: true, device: { id: 'A', type: 'phone' } },
    ['USB_CONNECT_TO_PHONE', { id: 'A', type: 'phone' }, true],
  ],
  [{ isClearTask: true, deviceId: 'T1' }, ['OPEN_CLEAR_TASK_SETTING', 'T1']],
])('the button does what the prompt asks for', (record, message) => {
  // Both rows use the same channel: the record's fields decide what the button does.
  tell(N.RECEIVE_DISCONNECT_PROMPT_MESSAGE, record)
  vi.advanceTimersByTime(PROMPT_TIMES.shown)
  confirm()
  vi.runAllTimers()
  expect(told).toEqual([SHOW, message, HIDE])
})

test('the reminder of the WLAN comes once, and only for a phone at a cable', () => {
  const remind = (currentDeviceFlag: CONNECT_MODE) => {
    tell(N.RECEIV_WIFI_QUALITY_PROMPT_MESSAGE, { text: 'Weak', currentDeviceFlag })
    vi.advanceTimersByTime(PROMPT_TIMES.shown)
  }
  remind(CONNECT_MODE.WLAN)
  // The phone on WLAN doesn't use up the one reminder, which the cable still gets next.
  expect(told).toEqual([])
  remind(CONNECT_MODE.USB)
  tell(N.RECEIVE_HIDE_DISCONNECT_PROMPT_MESSAGE, {})
  // Hidden at once, without the clock moving on.
  expect(isNotify.value).toBe(false)
  remind(CONNECT_MODE.USB)
  vi.runAllTimers()
  // Lists are never identical to each other, so they are compared as text.
  expect(told.filter((message) => String(message) === String(SHOW))).toHaveLength(1)
  expect(isReminded.value).toBe(true)
})
