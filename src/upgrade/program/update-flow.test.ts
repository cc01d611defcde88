import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { isEnableGloblaTips, setEnableGloblaTips } from '@/base/common/tip-flags'
import { UpgradeWay, type UpdateInfo } from '@/base/common/update-offer'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { useCommonStore } from '@/state/common-store'
import { releaseNoteLines, sizeText } from './offer'
import { UpdateStep, useUpdateFlow } from './update-flow'

const { APP_UPDATE_MESSAGE, DOWNLOADED, OTHER_ERRR, UPDATE_NETWORK_ERR, UPDATE_PROCESS, UPDATE_SHA512 } =
  UPDATE_MESSAGE_ENUM

const info: UpdateInfo = {
  version: '2.0.0',
  upgradeWay: UpgradeWay.OPTIONAL,
  files: { size: 150 * 1024 * 1024 },
  releaseNotes: '{"en_US":"First\\nSecond"}',
  downloadedFile: '/updates/2.exe',
}

let sent: string[]
let tell: (channel: UPDATE_MESSAGE_ENUM, ...args: unknown[]) => void
let scope: EffectScope
let flow: ReturnType<typeof useUpdateFlow>

beforeEach(() => {
  vi.useFakeTimers()
  setStorageBackend(memoryBackend())
  sent = []
  connectShell({
    post: (text) => sent.push((decode(text) as { channel: string }).channel),
    receive: (listener) => (tell = (channel, ...args) => listener(encode({ channel, args }))),
    ask: () => '{}',
  })
  useCommonStore().SET_NET_STATUS(true)
  scope = effectScope()
  flow = scope.run(useUpdateFlow)!
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

function offer(upgradeWay = UpgradeWay.OPTIONAL) {
  tell(APP_UPDATE_MESSAGE, { test: true, info: { ...info, upgradeWay } })
  vi.advanceTimersByTime(800)
}

async function setOnline(isOnline: boolean) {
  useCommonStore().SET_NET_STATUS(isOnline)
  await nextTick()
}

test('an optional update is offered, downloaded, and installed when the user wants it', () => {
  expect(sent).toContain('CHECK_FOR_UPDATE')
  offer()
  expect([flow.updateStep.value, flow.showUpdateDig.value]).toEqual([UpdateStep.OFFERED, true])
  flow.updateNow()
  flow.minimize()
  tell(DOWNLOADED, { info, falg: true })
  expect([flow.updateStep.value, flow.showUpdateDig.value]).toEqual([UpdateStep.DOWNLOADED, true])
  expect(Storage.getItem('updateDir')).toEqual({ updateDir: '/updates/2.exe' })
  flow.closeUpdateDig()
  expect(flow.showUpdateDig.value).toBe(false)
  expect(Storage.getItem('closeAfterUpdate')).toEqual({ closeAfterUpdate: 1 })
  expect(sent).not.toContain('CONFIRM_UPDATE')
})

test('a download is cancelled only after a question, which goes when there is nothing left to cancel', () => {
  offer()
  flow.updateNow()
  flow.closeUpdateDig()
  expect(flow.showDig.value).toBe(true)
  expect(sent).not.toContain('STOP_DOWNLOAD')
  flow.stopDownLoad()
  expect(sent).toContain('STOP_DOWNLOAD')
  expect([flow.updateStep.value, flow.showUpdateDig.value, flow.showDig.value]).toEqual([1, true, false])

  flow.updateNow()
  flow.closeUpdateDig()
  tell(DOWNLOADED, { info, falg: true })
  expect(flow.showDig.value).toBe(false)
})

test('a forced update is installed at once, and refusing it closes the program', () => {
  offer(UpgradeWay.FORCED)
  flow.notUpdate()
  expect(sent).toContain('CLOSE_APP')
  flow.updateNow()
  tell(DOWNLOADED, { info, falg: true })
  expect(sent).toContain('CONFIRM_UPDATE')
  expect(Storage.getItem('updateNow')).toBe(1)
})

test('without a network an optional download stops, and begins again only when the network is back', async () => {
  offer()
  flow.updateNow()
  await setOnline(false)
  expect([flow.updateStep.value, sent.at(-1)]).toEqual([UpdateStep.OFFERED, 'STOP_DOWNLOAD'])
  flow.updateNow()
  expect(flow.updateStep.value).toBe(UpdateStep.OFFERED)
  await setOnline(true)
  flow.updateNow()
  expect(flow.updateStep.value).toBe(UpdateStep.DOWNLOADING)
})

test('without a network a forced download can only be waited for', async () => {
  offer(UpgradeWay.FORCED)
  flow.updateNow()
  tell(UPDATE_PROCESS, { total: 100, transferred: 10 })
  tell(UPDATE_NETWORK_ERR)
  expect(flow.showNoNetDig.value).toBe(true)
  tell(UPDATE_PROCESS, { total: 100, transferred: 20 })
  await nextTick()
  expect(flow.showNoNetDig.value).toBe(false)
})

test.each([UPDATE_NETWORK_ERR, UPDATE_SHA512, OTHER_ERRR])(
  'after %s an optional update is offered again',
  (channel) => {
    offer()
    flow.updateNow()
    tell(channel)
    expect([flow.updateStep.value, flow.showUpdateDig.value]).toEqual([UpdateStep.OFFERED, true])
  },
)

test('while the settings show the update, no dialog covers them until they ask for it', () => {
  eventBus.emit(EVENT_BUS_ENUM.APP_UPDATE_MESSAGES, true)
  offer()
  expect(flow.showUpdateDig.value).toBe(false)
  eventBus.emit(EVENT_BUS_ENUM.SILENT_DOWNLOAD, true, { test: true, info })
  expect(flow.showUpdateDig.value).toBe(true)
})

test('once the settings have asked, the dialog shows the release of the latest check', () => {
  offer()
  eventBus.emit(EVENT_BUS_ENUM.APP_UPDATE_MESSAGES, true)
  for (const version of ['2.0.0', '2.0.1'])
    tell(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, { test: true, info: { ...info, version } })
  expect(flow.offered.value?.version).toBe('2.0.1')
})

test('a flow that is loaded after the start of the page leaves the network tip on', () => {
  setEnableGloblaTips('netWork', true)
  scope.run(useUpdateFlow)
  expect(isEnableGloblaTips('netWork')).toBe(true)
})

test('the dialog gets the size and the notes in the language of the page', () => {
  expect([sizeText(info, 'en_US'), sizeText(info, 'in_ID')]).toEqual(['150.0', '150,0'])
  expect(releaseNoteLines(info, 'en_US', true)).toEqual(['First', 'Second'])
  expect(releaseNoteLines(info, 'zh_CN', true)).toEqual(['First', 'Second'])
  expect(releaseNoteLines({ ...info, releaseNotes: '{"en_US":[1]}' }, 'en_US', true)).toEqual([])
})
