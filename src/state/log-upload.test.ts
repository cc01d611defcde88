import { beforeEach, expect, test } from 'vitest'
import type { PackedLogs } from '@/base/common/app-messages'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { connectShell } from '@/platform/channels'
import { reUploadLog, uploadLog } from './log-upload'

const sent: { channel: string; args: unknown[] }[] = []
let toPage: (text: string) => void

beforeEach(() => {
  sent.length = 0
  setStorageBackend(memoryBackend())
  connectShell({
    post: (text) => void sent.push(JSON.parse(text)),
    receive: (listener) => void (toPage = listener),
    ask: () => '{}',
  })
})

const answer = (packed: PackedLogs) => toPage(JSON.stringify({ channel: 'PACK_LOG_FILES_REPLY', args: [packed] }))
const owed = () => [Storage.getItem('isReUploadLog'), Storage.getItem('logId'), Storage.getItem('logTimeStamp')]

test('an upload that the end of the program cuts short is begun again at the next start', () => {
  uploadLog(7, '123')
  expect(owed()).toEqual([true, 7, '123'])
  reUploadLog()
  expect(sent.filter(({ channel }) => channel === 'PACK_LOG_FILES').map(({ args }) => args)).toEqual([['123'], ['123']])
  answer({ errCode: 2, zipBuffer: '' })
})

test('so is one whose logs could not be packed; nothing is asked for where nothing is owed', () => {
  reUploadLog()
  expect(sent).toEqual([])
  uploadLog(7, '123')
  answer({ errCode: 2, zipBuffer: '' })
  expect(owed()).toEqual([true, 7, '123'])
})
