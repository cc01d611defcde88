import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { MirroProcessManager } from './legacy-socket'

test('relays texts once there is a page, and answers "close" on the latest socket', () => {
  vi.useFakeTimers()
  const manager = MirroProcessManager.getInstance()
  const page = { id: 1, documentId: 1, isDestroyed: () => false, send: vi.fn() }
  const [older, newer] = [0, 1].map(() => Object.assign(new EventEmitter(), { send: vi.fn() }))
  manager.initWs(older as never)
  older!.emit('message', 'too early')
  manager.setWebContent(page)
  manager.initWs(newer as never)
  older!.emit('message', Buffer.from('close'))
  vi.advanceTimersByTime(100)
  older!.emit('close')
  expect(page.send.mock.calls).toEqual([['WS_CONNECTED'], ['WS_MESSAGE', 'close'], ['WS_DISCONNECT']])
  expect([newer!.send.mock.lastCall?.[0], manager.isWs()]).toEqual(['close', false])
})
