/*
 * Runs the composables behind the audio and background-app pages, and some functions of the cast
 * settings, against fake devices whose HTTP answers come from one mocked `get`. A device's id
 * doubles as its host name, so the URLs that `get` received tell which device was asked, and the
 * default answer carries that name back into the page. The clock is a fake one: timers run only
 * when a test calls `pass`, and `pass(0)` lets requests already answered reach the page.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sendGameTask } from '@/analytics/game-task'
import { Storage } from '@/base/common/storage'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useAudioSettings } from './audio/audio-settings'
import { sendPrivacyProtectState } from './cast/phone-calls'
import { reportConnect } from './cast/reports'
import { useBackgroundApps } from './cleaning/background-apps'
import { AudioOutput, storedAudio } from './audio/stored-audio'
import { connect, disconnect, openPage, pass, toldTo } from './testing/devices'

/**
 * Vitest lifts `vi.mock` above the imports, so the function that its factory refers to has to be
 * created by `vi.hoisted`.
 */
const get = vi.hoisted(() => vi.fn<(url: string) => Promise<{ data: unknown }>>())
vi.mock('@/connection/services/http-client', () => ({ httpClient: async () => ({ get }) }))
vi.mock('@/analytics/game-task', () => ({ sendGameTask: vi.fn(), isAnalyticsOn: () => true }))

/** Each device lists one app, named after the device. */
beforeEach(() => {
  // Set again before each test, because one test below replaces this answer with failing ones.
  get.mockImplementation(async (url) => {
    const name = new URL(url).hostname
    return { data: [{ pkg: name, package: name, appName: name, mute: false }] }
  })
})

const asked = () => get.mock.calls.map(([url]) => url.replaceAll(/^http:\/\/|:\d+/g, ''))

test('a quick change of output and routing stores and sends both, also after the page has gone', async () => {
  const phone = connect('phone')
  Storage.setItem('audioSplitterStorage', [{ deviceId: 'phone', value: true }])
  const page = openPage(useAudioSettings)
  await pass(0)
  expect(page.audioSplitterTip.value, 'the hint fits the stored switch').toBe('config.choose-sound-branch')
  // Forgets the requests made while the page opened, but keeps the answers, so that `asked` shows
  // only what the two changes caused.
  get.mockClear()
  page.changeOutput(AudioOutput.BOTH)
  page.changeRouting(false)
  // Leaving stops the page's scope before any time has passed, so the sending must not depend on
  // that scope.
  page.leave()
  await pass(300)
  expect(storedAudio('phone')).toEqual({ no_audio: '2', audioSplitter: false })
  expect(toldTo(phone)).toEqual([['no_audio', '2']])
  expect(asked()).toEqual([
    'phone/update_app_audio_request?audioSplitter=false&appName=&mute=true',
    'phone/app_audio_request',
  ])
})

test('the page stays with its device when another connects, and goes on to that one when its own leaves', async () => {
  const phone = connect('phone')
  const page = openPage(useBackgroundApps)
  connect('pad', DeviceType.PAD)
  await page.clearApp()
  expect(asked().filter((url) => !url.startsWith('phone/'))).toEqual([])

  disconnect(phone)
  await pass(0)
  expect(page.appList.value).toMatchObject([{ package: 'pad' }])
  expect(page.mobileDevice.value, 'the apps are shown').toBe(page.currentDevice.value)
})

test('each of two devices at the cable is asked at its own port', async () => {
  // Both devices get the same address here, in place of the id that `connect` sets, so only the
  // port can tell them apart.
  Object.assign(connect('phone').device, { ip: '127.0.0.1', port: 1000 })
  const pad = connect('pad', DeviceType.PAD)
  Object.assign(pad.device, { ip: '127.0.0.1', port: 1100 })
  const page = openPage(useBackgroundApps)
  await pass(0)
  page.selectDevice(pad)
  await pass(0)
  await sendPrivacyProtectState()
  expect(get.mock.calls.map(([url]) => url.replace('http://127.0.0.1:', ''))).toEqual([
    '1000/app_task_request',
    '1100/app_task_request',
    '1000/send_privacy_protect_state?privacyProtect=true',
    '1100/send_privacy_protect_state?privacyProtect=true',
  ])
})

test('a late list is not shown under the tab of another device', async () => {
  connect('phone')
  const pad = connect('pad', DeviceType.PAD)
  const late = Promise.withResolvers<{ data: unknown }>()
  // Only the first request, the phone's, gets the pending promise. The pad's request falls through
  // to the default answer and so overtakes it.
  get.mockReturnValueOnce(late.promise)
  const page = openPage(useBackgroundApps)
  page.selectDevice(pad)
  await pass(0)
  late.resolve({ data: [{ package: 'of the phone' }] })
  await pass(0)
  expect(page.appList.value).toMatchObject([{ package: 'pad' }])
})

test.each([
  ['does not answer', () => Promise.reject(new Error('timeout'))],
  ['answers rubbish', async () => ({ data: '<html>' })],
])('list and locks stay when the phone %s', async (_what, answer) => {
  connect('phone')
  const page = openPage(useBackgroundApps)
  await pass(0)
  const app = page.appList.value[0]!
  page.appItemClick(app)
  // The answer changes only after a list has arrived and one app is locked, so that there is
  // something to keep.
  get.mockImplementation(answer)
  await page.clearApp()
  await pass(1000)
  expect([page.appList.value, page.isLocked(app), page.showLoading.value]).toEqual([[app], true, false])
})

test('a connection reports the state of every setting', async () => {
  await reportConnect(connect('phone'))
  const reported = vi.mocked(sendGameTask).mock.calls.map(([{ params }]) => `${params!.type}=${params!.status}`)
  // Storage is emptied before each test, so these are the states reported when the user has chosen
  // nothing.
  expect(reported.join(' ')).toBe(
    '1=1 2=0 3=0 4=0 5=0 6=1 7=1 8=1 9=0 filter_ord=1 filter_ord=2 filter_customize=0 audio_output=1 sound_splitting=phone:1',
  )
})
