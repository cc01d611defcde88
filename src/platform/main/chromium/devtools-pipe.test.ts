import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { DevtoolsPipe } from './devtools-pipe'

test('an oversized message fails its own command or request, and the messages behind it are read', async () => {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()]
  const pipe = new DevtoolsPipe(toBrowser, fromBrowser, 1000)
  const answers = Promise.allSettled([1, 2].map(() => pipe.browser.send('Browser.getVersion')))
  const large = 'x'.repeat(5000)
  const stream = [
    { id: 1, result: large },
    { method: 'Fetch.requestPaused', params: { requestId: 'job-7.0', large }, sessionId: 'AB12' },
    { id: 2, result: 'small' },
  ]
    .map((message) => `${JSON.stringify(message)}\0`)
    .join('')
  for (const piece of stream.match(/.{1,7}/gs)!) fromBrowser.write(piece)

  expect(await answers).toMatchObject([{ reason: { message: 'The answer is too large' } }, { value: 'small' }])
  expect(String(toBrowser.read())).toContain(
    '"Fetch.failRequest","params":{"requestId":"job-7.0","errorReason":"Failed"},"sessionId":"AB12"',
  )
})
