/*
 * Puts a fake shell under the page's channels and checks both ways of asking the main process: a
 * question that waits for its reply, and a message that expects none. Each test connects a shell
 * of its own, whose `post` decodes what the page sends.
 */
import { expect, test } from 'vitest'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import type { BridgeRequest } from './common/bridge'
import { checkWindowIsAlreadyOpen, openBrowser } from './system-calls'

test('the question for a window gives the reply, and fails when the main process does', async () => {
  let toPage: (text: string) => void
  connectShell({
    receive: (listener) => void (toPage = listener),
    ask: () => encode({ answer: 1 }),
    post(text) {
      const [{ cid, data }] = (decode(text) as { args: [BridgeRequest] }).args
      const isNamed = (data as { moduleName: string }).moduleName === 'welcome'
      const reply = isNamed ? { data: { hasWindow: false } } : { error: { code: -1, error: 'broken' } }
      // The reply repeats the request's cid, which ties it to the waiting question.
      toPage(encode({ channel: 'receiveMessage', args: [{ cid, ...reply }] }))
    },
  })
  expect(await checkWindowIsAlreadyOpen('welcome')).toEqual({ hasWindow: false })
  // The promise rejects with the bare text from the reply, not with an Error.
  await expect(checkWindowIsAlreadyOpen('')).rejects.toBe('broken')
})

test('only web and mail addresses are opened outside', () => {
  const opened: unknown[] = []
  connectShell({
    receive: () => {},
    ask: () => encode({ answer: 1 }),
    post: (text) => void opened.push((decode(text) as { args: [BridgeRequest] }).args[0].data),
  })
  // The empty text, the share and the bare file name don't parse without a base; 'C:' parses as a
  // scheme that isn't listed.
  const refused = [
    '',
    'file:///etc/passwd',
    'ms-settings:',
    'C:\\a.exe',
    '\\\\server\\share\\a.exe',
    'a.exe',
    'javascript:1',
  ]
  const addresses = ['https://x.example/?a,b', 'mailto:ann@x.example']
  for (const address of [...refused, ...addresses]) openBrowser(address)
  expect(opened).toEqual(addresses.map((url) => ({ url })))
})
