import { expect, onTestFinished, test, vi } from 'vitest'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { $message } from '@/ui-kit/feedback/message'
import { openPage, pass } from '../testing/devices'
import { onQuickClicks } from './click-series'
import { useUpdateButton } from './update-button'

test('the button offers only an update that was announced, and a broken feed is not "the latest version"', () => {
  const sent: unknown[] = []
  let tell!: (text: string) => void
  connectShell({ post: (text) => sent.push(decode(text)), receive: (listener) => (tell = listener), ask: () => '{}' })
  onTestFinished(() => connectShell(undefined))
  const offered = vi.fn()
  eventBus.on(EVENT_BUS_ENUM.SILENT_DOWNLOAD, offered)
  const isLatest = vi.spyOn($message, 'success').mockReturnValue(undefined)
  const { click } = openPage(() => ({ click: useUpdateButton() }))

  sent.length = 0
  click()
  expect(sent).toMatchObject([{ channel: UPDATE_MESSAGE_ENUM.CHECK_FOR_UPDATE }])

  const update = { test: true, info: { version: '2.0.0' } }
  tell(encode({ channel: UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, args: [update] }))
  tell(encode({ channel: UPDATE_MESSAGE_ENUM.LATEST_YML_ERR }))
  click()
  expect(offered.mock.calls).toEqual([[true, update]])
  expect(isLatest).not.toHaveBeenCalled()
})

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
