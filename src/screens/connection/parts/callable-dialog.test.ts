/*
 * Checks the callable dialogs from the caller's side: a function call opens one, buttons and keys
 * are worked through the document, and the promise or the callback shows the answer. Each of the
 * two dialogs is one instance that is mounted once and reused by later tests. Its view is loaded
 * asynchronously and shown a tick after the call, so the tests wait for a button or a text before
 * they act.
 */
import { h, nextTick } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { ALREADY_DISCONNECT_AUTO, ConnectConfirm, disconnectConfirmWithLink } from './connect-confirm'
// Load it now, so that loading doesn't count towards the first test's time.
import './ConnectConfirm.vue'
import { ScreenDeviceSelect } from './screen-device-select'

// Answers a question that a test left open with "close". It reaches only this dialog; tests of
// `ScreenDeviceSelect` have to answer their own.
afterEach(() => ConnectConfirm.close())

const shownText = () => document.querySelector('.message-box')?.textContent ?? ''
const button = (text: string) =>
  vi.waitFor(() => {
    const buttons = [...document.querySelectorAll('.message-box button')]
    // `waitFor` tries again as long as its callback throws, so a missing button fails the test
    // only after the time limit, and then with the text that was shown.
    return buttons.find(({ textContent }) => textContent.trim() === text) ?? expect.fail(`no ${text} in ${shownText()}`)
  })
/**
 * One spy takes both outcomes: no call means that the question is still open, and a rejection
 * counts as handled.
 */
const settled = (call: Promise<unknown>) => {
  const seen = vi.fn()
  call.then(seen, seen)
  return seen
}

const press = async (text: string) => (await button(text)).dispatchEvent(new MouseEvent('click'))

test('the user confirms or cancels, and the caller hears of it', async () => {
  const answer = vi.fn()
  const confirmed = ConnectConfirm({ title: 'Go on?' }, answer)
  await press('OK')
  expect(await confirmed).toBe('confirm')
  const cancelled = ConnectConfirm('Go on?', answer)
  await press('Cancel')
  await expect(cancelled).rejects.toBe('cancel')
  // The callback hears the same outcomes as the promises, so a caller may use either.
  expect(answer.mock.calls).toEqual([['confirm'], ['cancel']])
  expect(ConnectConfirm.isShow()).toBe(false)
})

test('a later call takes the dialog over, and the earlier one is answered', async () => {
  const first = settled(ConnectConfirm.confirm('First'))
  await nextTick()
  const second = settled(ConnectConfirm.notice('Second', 'This is so'))
  await button('Got it')
  // The texts are joined without spaces, and "Cancel" is missing because a notice has no such
  // button.
  expect(shownText()).toBe('SecondThis is soGot it')
  await press('Got it')
  await nextTick()
  expect(second).toHaveBeenCalledWith('confirm')
  expect(first).toHaveBeenCalledWith('close')
})

test('Enter confirms where that is wanted, but on a button it is that button', async () => {
  const answer = vi.fn()
  const enter = (target: EventTarget) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
    target.dispatchEvent(event)
    // Tells whether the dialog took the key for itself.
    return event.defaultPrevented
  }
  void ConnectConfirm({ title: 'Go on?' }, answer)
  await nextTick()
  expect(enter(document.body)).toBe(false)
  void ConnectConfirm({ title: 'Go on?', enterConfirm: true }, answer)
  await nextTick()
  expect(enter(await button('Cancel'))).toBe(false)
  // The callback has been called by now: the second question closed the first, which was answered
  // "close". So only "confirm" is ruled out.
  expect(answer).not.toHaveBeenCalledWith('confirm')
  expect(enter(document.body)).toBe(true)
  expect(answer).toHaveBeenCalledWith('confirm')
  await nextTick()
  // The question is answered, so the dialog leaves the key alone.
  expect(enter(document.body)).toBe(false)
})

test('keys answer only the question on top, also one that was last closed below another', async () => {
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }))
  const below = settled(ConnectConfirm({ title: 'Disconnect?', enterConfirm: true }))
  await button('OK')
  const above = settled(ScreenDeviceSelect.confirm('Which one?'))
  await button('Add device')
  press('Enter')
  expect(below).not.toHaveBeenCalled()
  // Closes the lower dialog while the other is on top. Escape must then still reach the upper one,
  // and later the lower one again when it is reopened.
  ConnectConfirm.close()
  await nextTick()
  press('Escape')
  await expect.poll(() => above.mock.calls).toEqual([['cancel']])
  const again = settled(ConnectConfirm('Disconnect?'))
  await button('OK')
  press('Escape')
  await expect.poll(() => again.mock.calls).toEqual([['cancel']])
})

test('the dialog about a device closes when that one has gone, and is answered when another has', async () => {
  const ask = () => ConnectConfirm.confirm('Disconnect?', undefined, { mobileDeviceId: 'T1' })
  const first = ask()
  await nextTick()
  ConnectConfirm.disconnectAutoClose('T1')
  await expect(first).rejects.toBe('close')
  const second = ask()
  await nextTick()
  // Another device's id leaves the question open, so it can still be confirmed.
  ConnectConfirm.disconnectAutoClose('T2')
  await press('OK')
  expect(await second).toBe('confirm')
})

test('the disconnect question with a link leads to the settings, and disconnects only when it is confirmed', async () => {
  const [disconnect, openSettings] = [vi.fn(), vi.fn()]
  eventBus.once(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, openSettings)
  disconnectConfirmWithLink(h, disconnect, 'The backup pauses. ')
  await expect.poll(shownText).toContain('The backup pauses. 更改自动连接设置>')
  // The inner `div` is the link: the message and the link are wrapped in an outer one.
  document.querySelector<HTMLElement>('.callable-box__content div div')!.click()
  expect(openSettings).toHaveBeenCalledWith({ name: 'config.mult-screen-link', key: 'pcScreen', isScroll: false })
  // The mark is written when the question is opened, not by the click on the link.
  expect(localStorage.getItem(ALREADY_DISCONNECT_AUTO)).toBe('1')
  await press('Cancel')
  disconnectConfirmWithLink(h, disconnect)
  await press('OK')
  // Exactly one call, from the second question: neither the link nor "Cancel" of the first one
  // disconnected anything.
  await expect.poll(() => disconnect.mock.calls).toEqual([['confirm']])
})

test('the choice of a device has the same shortcuts, in a dialog of its own', async () => {
  const asked = ScreenDeviceSelect.confirm('Which one?')
  await button('Add device')
  // The caller's title stays because no device is connected; with one, `questionFor` would put its
  // own title in its place.
  expect([shownText(), ConnectConfirm.isShow()]).toEqual([expect.stringContaining('Which one?'), false])
  await press('Cancel')
  await expect(asked).rejects.toBe('cancel')
})
