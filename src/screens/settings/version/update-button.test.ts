/*
 * Drives the update button through a fake shell: `sent` collects what the program posts, and
 * `tell` plays the shell's answers. The messages and offers that follow show what the button made
 * of them. A second test counts rapid clicks on the fake clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { openPage, pass } from '../testing/devices'
import { onQuickClicks } from './click-series'
import { useUpdateButton } from './update-button'

test('each click looks anew unless a download is under way, and a feed out of reach is not "the latest version"', () => {
  const sent: unknown[] = []
  let receive!: (text: string) => void
  connectShell({
    post: (text) => sent.push(decode(text)),
    receive: (listener) => (receive = listener),
    ask: () => '{}',
  })
  // Takes the fake shell away again, so that it does not outlive this test.
  onTestFinished(() => connectShell(undefined))
  const tell = (channel: UPDATE_MESSAGE_ENUM, ...args: unknown[]) => receive(encode({ channel, args }))
  const offered = vi.fn()
  eventBus.on(EVENT_BUS_ENUM.SILENT_DOWNLOAD, offered)
  const said: string[] = []
  vi.spyOn($message, 'success').mockImplementation(() => void said.push('latest'))
  vi.spyOn($message, 'error').mockImplementation(() => void said.push('failed'))
  const { click } = openPage(() => ({ click: useUpdateButton() }))
  // An answer that no click has asked for must stay silent.
  tell(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, { test: false })
  expect(said).toEqual([])

  // Drops what was posted when the page opened, since the button checks once by itself.
  sent.length = 0
  click()
  expect(sent).toMatchObject([{ channel: UPDATE_MESSAGE_ENUM.CHECK_FOR_UPDATE }])
  tell(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, { test: false })
  click()
  tell(UPDATE_MESSAGE_ENUM.LATEST_YML_ERR)
  // The failure before it has already answered the second click, so this one adds nothing to
  // `said`.
  tell(UPDATE_MESSAGE_ENUM.UPDATE_NETWORK_ERR)
  expect(said).toEqual(['latest', 'failed'])

  const update = { test: true, info: { version: '2.0.0' } }
  click()
  tell(UPDATE_MESSAGE_ENUM.APP_UPDATE_MESSAGE, update)
  tell(UPDATE_MESSAGE_ENUM.LATEST_YML_ERR)
  click()
  // The known offer is shown again in place of the error, which makes the second entry in
  // `offered`.
  tell(UPDATE_MESSAGE_ENUM.UPDATE_NETWORK_ERR)
  expect(offered.mock.calls).toEqual([
    [true, update],
    [true, update],
  ])
  expect(said).toHaveLength(2)

  sent.length = 0
  // With a download under way, the click shows the known offer, the third, and sends no check.
  useCommonStore().SET_UPGRADE_STATUS(UPGRADE_STATUS_ENUM.PROCESS)
  click()
  expect([offered.mock.calls.length, sent]).toEqual([3, []])
  useCommonStore().SET_UPGRADE_STATUS(UPGRADE_STATUS_ENUM.CANCEL)
  click()
  // This answer withdraws the offer, so the count stays at 3.
  tell(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, { test: false })
  expect([offered.mock.calls.length, said.at(-1)]).toEqual([3, 'latest'])
})

// The first click only starts the series, and the next three must lie within 500 ms. With pauses
// of 400 they come at 400, 800 and 1200: the last is 800 ms after the first counted one, so
// counting restarts.
test.each([
  [[100, 100], 0],
  [[100, 100, 100], 1],
  [[400, 400, 400], 0],
])('clicks %j ms apart copy %d times', async (pauses, times) => {
  const copy = vi.fn()
  const click = onQuickClicks(copy)
  click()
  for (const pause of pauses) {
    await pass(pause)
    click()
  }
  expect(copy).toHaveBeenCalledTimes(times)
})
