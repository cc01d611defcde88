import { expect, test, vi } from 'vitest'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { createGlobals } from '../../globals'
import { openTestWindow } from '../../testing/window'
import { syncBridge } from './sync-bridge'
import { SYNC_CONNECT_STATUS, SyncServiceManager } from './sync-client'

const { CONNECT_SUCCESS: UP, CONNECT_ERROR: DOWN } = SYNC_CONNECT_STATUS

test.each([
  ['CLEAR_ALL_LOCAL_DATA_COMMON', 'up', { msg: '通知完成', handedOver: 1, told: [] }],
  ['CLEAR_ALL_LOCAL_DATA_COMMON', 'down', { msg: '服务异常', handedOver: 0, told: [['SYNC_NOTIFI_CLOSE']] }],
  ['CLEAR_SYNCED_LOCAL_DATA_COMMON', 'down', { msg: '服务异常', handedOver: 0, told: [['SYNC_NOTIFI_CLOSE']] }],
  ['USER_LOG_IN', 'down', { msg: '服务异常', handedOver: 1, told: [] }],
])('%s while the service is %s', async (cmd, state, expected) => {
  const window = openTestWindow()
  const [sendServiceMsg, reply] = [vi.fn(), vi.fn()]
  createGlobals(0)
  vi.stubGlobal('__mainWindow', window)
  vi.stubGlobal('connectStatus', state === 'up' ? UP : DOWN)
  vi.spyOn(SyncServiceManager, 'getInstance').mockReturnValue({ sendServiceMsg } as never)
  await syncBridge.triggerUpdateMessage!({ moduleId: 4, cmd } as SyncServiceMessage, reply, window.page)
  expect({ ...reply.mock.lastCall![0], handedOver: sendServiceMsg.mock.calls.length, told: window.sent }).toEqual(
    expected,
  )
})
