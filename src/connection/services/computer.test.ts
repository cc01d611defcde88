/*
 * Puts a table of answers in place of the main process and checks what `OsUtil` makes of them.
 * Questions missing from the table throw, which is how a main process that no longer answers is
 * played.
 */
import { expect, test } from 'vitest'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { OsUtil } from './computer'

test('tells the facts of the main process, and keeps the last name when that stops answering', () => {
  const answers: Record<string, unknown> = {
    'computer/facts': { platform: 'darwin' },
    'computer/localhostIp': [{ address: '10.0.0.2' }, { address: '' }],
    'computer/hostName': 'before',
  }
  connectShell({
    receive: () => {},
    post: () => void (answers['computer/hostName'] = 'renamed'),
    ask(text) {
      const { question } = decode(text) as { question: string }
      if (!(question in answers)) throw new Error('no answer')
      return encode({ answer: answers[question] })
    },
  })
  expect(OsUtil.getPlatformInfo()).toEqual({ platform: 'darwin' })
  expect(OsUtil.getPcIp()).toEqual(['10.0.0.2'])

  // The array is evaluated in order: `getPcName` still reads 'given', then `getHostName` fetches
  // 'renamed' and stores it. With the answer deleted, the look-up throws and that stored name is
  // returned.
  OsUtil.setPcName('given')
  OsUtil.queryHostName()
  expect([OsUtil.getPcName(), OsUtil.getHostName()]).toEqual(['given', 'renamed'])
  delete answers['computer/hostName']
  expect(OsUtil.getHostName()).toBe('renamed')
})
