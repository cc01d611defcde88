import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'
import { useUpgradeDialog } from './upgrade-dialog'
import { showUpgradeDialog, UpgradeManager } from './upgrade-manager'

const sizes = vi.hoisted((): Record<string, number> => ({ '/apk/base.apk': 30, '/apk/app.apk': 10 }))
vi.mock('@/platform/files', () => ({ stat: async (path: string) => sizes[path] && { size: sizes[path] } }))

let sent: { channel: string; args: string[] }[]
let tell: (channel: string, ...args: unknown[]) => void
let scope: EffectScope

beforeEach(() => {
  vi.useFakeTimers()
  sent = []
  connectShell({
    post: (text) => sent.push(decode(text) as (typeof sent)[number]),
    receive: (listener) => (tell = (channel, ...args) => listener(encode({ channel, args }))),
    ask: () => '{}',
  })
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

function open(files = Object.keys(sizes), connectFlag = CONNECT_MODE.WLAN) {
  Object.assign(UpgradeManager.getInstance(), { getFiles: () => files, getBaseUrl: () => 'http://phone' })
  void ConnectionModal.show_phone_conncect_failed({}, { connectFlag })
  showUpgradeDialog(true)
  const dialog = scope.run(useUpgradeDialog)!
  const click = () => vi.advanceTimersByTimeAsync(1000).then(dialog.confirm)
  return { ...dialog, click }
}

const uploads = () => sent.filter(({ channel }) => channel === 'UPDATE_FILE_GET_PROGRESS').map(({ args }) => args[0])
const address = (name: string, count: number, index: number) =>
  `http://phone/upload/install-apk?apk_name=${name}&apk_path=/storage/emulated/0/Download/&apk_count=${count}&apk_index=${index}`

test('two apps go in order under one bar, and all over again after a failure', async () => {
  const { confirm, click, updateStatus, progressCount } = open()
  await confirm()
  expect(uploads(), 'a click in the first second').toEqual([])
  await click()
  tell('UPDATE_FILE_PROGRESS', { bytesReceived: 30 })
  expect(progressCount.value).toBe(75)
  tell('UPDATE_FILE_SUCCESS')
  tell('UPDATE_FILE_PROGRESS', { bytesReceived: 10 })
  expect(progressCount.value).toBe(99)
  tell('UPDATE_FILE_ERROR')
  expect(updateStatus.value).toBe('updateFailed')

  await click()
  tell('UPDATE_FILE_SUCCESS')
  tell('UPDATE_FILE_SUCCESS')
  vi.advanceTimersByTime(1000)
  expect([updateStatus.value, progressCount.value]).toEqual(['updateSuccess', 100])
  const both = [address('base.apk', 2, 0), address('app.apk', 2, 1)]
  expect(uploads()).toEqual([...both, ...both])
})

test('a missing file is said, and the others are sent', async () => {
  const error = vi.spyOn($message, 'error').mockImplementation(vi.fn())
  await open(['/apk/gone.apk', '/apk/app.apk']).click()
  expect(error).toHaveBeenCalledOnce()
  expect(uploads()).toEqual([address('app.apk', 1, 0)])
})

test.each([
  [CONNECT_MODE.WLAN, true],
  [CONNECT_MODE.USB, false],
])('over %s, cancelling aborts the upload: %s', async (connectFlag, isAborted) => {
  const { click } = open(undefined, connectFlag)
  await click()
  await click()
  expect(sent.some(({ channel }) => channel === 'UPDATE_FILE_ABORT')).toBe(isAborted)
  expect(useCommonStore().updateDialogIsShow).toBe(false)
})
