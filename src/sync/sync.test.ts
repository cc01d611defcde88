/*
 * Tests the sync listener and the polling manager against a fake shell that stands in for the main
 * process. What the page posts is decoded into `calls`, and `tell` plays the shell's messages back
 * through the listener that the page handed over. Fake timers drive the delayed space check.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { PubSub, QuorSyncSubscribeModule } from '@/base/topics'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { initQuorSyncListener, triggerNotice } from './sync-listener'
import { SyncPollingManager } from './sync-polling'

interface Posted {
  channel: string
  args: [{ bridgeName: string; data: SyncServiceMessage; cid: number; isListener: boolean }]
}

/**
 * Emptied in place before each test, because the fake shell's closure and the tests share this one
 * array.
 */
const calls: Posted['args'][0][] = []
let receive: (text: string) => void = () => {}
const tell = (channel: string, ...args: unknown[]) => receive(encode({ channel, args }))

beforeEach(() => {
  vi.useFakeTimers()
  calls.length = 0
  connectShell({
    post(text) {
      const { channel, args } = decode(text) as Posted
      if (channel === 'postMessage') calls.push(args[0])
    },
    receive: (listener) => void (receive = listener),
    ask: () => encode({ answer: 1 }),
  })
})
afterEach(() => {
  connectShell(undefined)
  vi.useRealTimers()
})

test('messages of the service come on the topic of their module', () => {
  const heard: unknown[] = []
  for (const topic of Object.values(QuorSyncSubscribeModule)) {
    PubSub.subscribe(topic, () => heard.push(topic.split('_')[2]))
  }
  initQuorSyncListener((record) => heard.push(record?.moduleId))
  // Registering the listener is itself a posted call; the messages below carry its cid back.
  const [{ cid, bridgeName }] = calls as [Posted['args'][0]]
  expect(bridgeName).toBe('monitorUpdateMessage')
  for (const moduleId of [0, 1, 2, 3, 4, 9]) {
    tell('receiveMessage', { bridgeName, cid, isListener: true, data: { moduleId, cmd: 'X' } })
  }
  // Pairs of callback and topic, callback first. Modules 0 and 2 keep their own state, so their
  // callback gets undefined; 4 and 9 have no topic of their own and fall back to the global one.
  const notes = [undefined, 'ALBUM', 1, 'CALENDAR', undefined, 'NOTE', 3, 'INFO', 4, 'GLOGAL', 9, 'GLOGAL']
  expect(heard).toEqual(notes)
})

test('a burst of commands leads to one look at the cloud space, after the last', () => {
  const look = vi.fn()
  eventBus.on(EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE, look)
  for (let sent = 0; sent < 3; sent++) {
    void triggerNotice({ cmd: 'X', moduleId: 2 } as SyncServiceMessage)
    vi.advanceTimersByTime(1000)
  }
  // Commands went out at 0, 1000 and 2000 ms and the clock stands at 3000. Each restarted the 6000
  // ms wait, so the look is due at 8000: 7999 is still too early.
  vi.advanceTimersByTime(4999)
  expect(look).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(look).toHaveBeenCalledOnce()
})

test('the service looks often for what the user sees, and rarely while nobody looks', () => {
  const polling = SyncPollingManager.getInstance()
  // Reads the last command sent and joins its four rates into one string: 0 is every 5 seconds, 1
  // every 30 minutes, 2 every 8 hours.
  const rates = () => {
    const { cmd, moduleId, exdata } = calls.at(-1)!.data
    expect([cmd, moduleId]).toEqual(['MODIFY_LOOP_TIME', 4])
    return Object.values(JSON.parse(exdata)).join('')
  }
  // The route is set before the change, since the rates are worked out from the address at that
  // moment.
  const after = (route: string, change: () => void) => {
    location.hash = route
    change()
    return rates()
  }
  // Album, calendar, note, info.
  expect(after('', () => tell('WINDOW_MIN_MESSAGE'))).toBe('1111')
  expect(after('', () => tell('SYSTEM_LOCK_SCREEN_MESSAGE'))).toBe('2222')
  // An address without a route counts as the note module, hence the 0 in third place.
  expect(after('', () => tell('WINDOW_RESTORE_MESSAGE'))).toBe('1101')
  expect(after('#/connection/index', () => tell('WINDOW_FOCUS_MESSAGE'))).toBe('1111')
  // Two modules are fast here: calendar from the route, and note as the method's default key.
  expect(after('#/calendar/day', () => polling.updateSpecialModuleRate())).toBe('1001')
  // The module passed in wins over the route, so note stays slow.
  expect(after('#/note', () => polling.updatePollingRate(undefined, 'album'))).toBe('0111')
})
