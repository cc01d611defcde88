/*
 * Drives the notification handlers as the page would, through `window.tell`, and checks what
 * leaves the main process: the arguments of the toast program on Windows, the recorded
 * notifications and the messages to the page on macOS. Starting programs is replaced by a spy, and
 * `pretend` switches the platform until `restore` is called. The handlers are registered once for
 * all tests. Calls and sent messages are cleared before each test, but stored settings carry over,
 * so the order of the tests matters.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import * as commands from '@/platform/main/commands'
import { pretend } from '@/platform/main/facts'
import { shown } from '@/platform/main/shown'
import { openTestWindow } from '../testing/window'
import { answerNotificationRequests } from './notifications'
import { ToastManager } from './toast-programs'

const window = openTestWindow()
// The beep would start a program of its own on Windows and macOS.
vi.mock('@/platform/main/desktop')
const start = vi.spyOn(commands, 'startProgram').mockReturnValue({ on() {} } as never)

beforeAll(() => {
  vi.stubGlobal('__log', { info() {}, error() {} })
  vi.stubGlobal('__mainWindow', window)
  answerNotificationRequests()
})
beforeEach(() => {
  start.mockClear()
  window.sent.length = 0
})

/**
 * It has no `content`, so a single space is expected as its text. The id begins with a minus, like
 * an option: the first place expects it after a space, the one behind `-id` unchanged.
 */
const phone = { title: 'Hi', appName: 'Chat', pendingIntentId: '-7' }
const questionnaire = { title: 'Ask', content: 'text', questNotifyUrl: 'https://q.example' }

test('on Windows the toast program is told what to show and how a click is to start this program', () => {
  window.tell('CREATE_NOTIFICATION', phone, 'icon.png', false)
  window.tell('CREATE_NOTIFICATION', questionnaire, 'icon.png', true)
  const appearance = ['-appID', 'com.quor.brolane', '-p', 'icon.png', '-md']
  expect(start.mock.calls.map(([, args]) => args)).toEqual([
    ['-t', '【Chat】Hi', '-m', ' ', ...appearance, '4', ' -7', '-id', '-7'],
    ['-t', 'Ask', '-m', 'text', ...appearance, '6', 'https://q.example', '-id', 'questNotifyUrl'],
  ])
})

test.each([
  ['win32', '-t Hi -m there -appID com.quor.brolane'],
  ['darwin', '-title Hi -informativeText there -source 0 -appID com.quor.ConnectStatus -id ConnectStatus_63646331_1_0'],
] as const)("a plain toast on %s is worded for that system's program", (platform, line) => {
  const restore = pretend({ platform })
  ToastManager.getInstance().toast({ title: 'Hi', msg: 'there' })
  // Splitting at spaces works because no expected argument contains one.
  expect(start.mock.lastCall![1]).toEqual(line.split(' '))
  restore()
})

// Only a stored `false` silences notifications, while 0 does not. The last row leaves 0 in the
// storage, which lets the next test's notifications through.
test.each([
  [false, 0],
  [0, 1],
])('the stored switch %j lets %i through', (notifyOn, count) => {
  Storage.setItem('notifyOn', notifyOn)
  window.tell('CREATE_NOTIFICATION', phone, '', false)
  expect(start).toHaveBeenCalledTimes(count)
})

test('on macOS a click goes to the main window once, and the notification is gone', () => {
  const restore = pretend({ platform: 'darwin' })
  window.tell('CREATE_NOTIFICATION', phone, 'icon.png', false)
  window.tell('CREATE_NOTIFICATION', questionnaire, 'icon.png', true)
  expect(shown.notifications.map(({ title, icon }) => [title, icon])).toEqual([
    ['【Chat】Hi', 'icon.png'],
    ['Ask', undefined],
  ])
  shown.notifications[0]!.click()
  // The first click has removed its notification from the list, so index 0 is now the
  // questionnaire.
  shown.notifications[0]!.click()
  expect(shown.notifications).toEqual([])
  expect(window.sent).toEqual([
    ['LAUNCH_MIRROR_SCREEN', '-7'],
    ['QUEST_NOTIFY_OPEN_LINK', 'https://q.example'],
  ])
  expect(Storage.getItem('closeQuestNotify')).toBe(true)
  restore()
})

test('on macOS the system shows it, and its texts stay out of the script', () => {
  const restore = pretend({ platform: 'darwin' })
  const run = vi.spyOn(commands, 'runCommand').mockResolvedValue('')
  // Clears the 0 left by the earlier test, so this one runs with the switch unset.
  Storage.removeItem('notifyOn')
  window.tell('CREATE_NOTIFICATION', { ...questionnaire, title: '-e "x"' }, '', true)
  const [program, args] = run.mock.lastCall!
  // The title looks like an option with script code. Behind `--` it is handed over as plain data.
  expect([program, args!.slice(-3)]).toEqual(['osascript', ['--', '-e "x"', 'text']])
  restore()
})
