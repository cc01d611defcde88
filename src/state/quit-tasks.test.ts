import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { holdQuit } from './hold-quit'
import { quitTaskManagerInstance as manager, type Task } from './quit-tasks'

const sent: string[] = []
const told: string[] = []
let quit = () => {}

connectShell({
  post: (text) => void sent.push((decode(text) as { channel: string }).channel),
  receive: (listener) => {
    quit = () => listener(encode({ channel: 'QUIT_EVENT_CHECKT', args: [0] }))
  },
  ask: () => encode({}),
})
manager.registerQuitEvent()

beforeEach(() => {
  vi.useFakeTimers()
  eventBus.on([EVENT_BUS_ENUM.QUIT_NOTIFY, EVENT_BUS_ENUM.QUIT_CHECK_NOTIFY], (task: Task) => {
    told.push(task.taskDetail.name)
  })
})
afterEach(() => {
  manager.eventQueue = []
  sent.length = told.length = 0
  eventBus.off()
  vi.useRealTimers()
})

const work = (name: string, ms: number) => ({
  name,
  task: () => new Promise((resolve) => setTimeout(resolve, ms)),
})

async function after(ms: number) {
  await vi.advanceTimersByTimeAsync(ms)
  return sent.includes('QUIT_EVENT_COMPLETE')
}

test('without tasks the quit goes on at once', async () => {
  quit()
  expect(await after(0)).toBe(true)
})

test('the quit waits for each task, and the user is told once about each', async () => {
  void manager.enqueue(work('upload', 250)).start()
  void manager.registerEventBus(work('save', 450)).start()
  quit()
  expect(await after(240)).toBe(false)
  expect(told).toEqual(['upload'])
  expect(await after(200)).toBe(false)
  expect(told).toEqual(['upload', 'save'])
  expect(await after(100)).toBe(true)
})

test('a quit that the user calls off is asked for again, and a failed or stopped task lets it go', async () => {
  const failing = manager.enqueue({ name: 'upload', task: () => Promise.reject(new Error('no network')) })
  manager.enqueue(work('save', 9999))
  quit()
  await after(100)
  eventBus.emit(EVENT_BUS_ENUM.QUIT_EVENT_CHECKT_CANCEL)
  manager.stopAllTask()
  expect(await after(500)).toBe(false)
  await expect(failing.start()).rejects.toThrow('no network')
  quit()
  expect(await after(100)).toBe(true)
})

test('a save that has not helped is followed by the next question, until the work is stored', async () => {
  const save = vi.fn(async () => {})
  const release = holdQuit('note', save)
  quit()
  await after(100)
  for (const times of [1, 2]) {
    await manager.peek()!.start()
    expect([await after(200), told.length]).toEqual([false, times + 1])
  }
  save.mockImplementation(async () => release())
  await manager.peek()!.start()
  expect(await after(100)).toBe(true)
})

test('a task whose type is changed keeps its place in the queue', () => {
  const [first, second] = [manager.enqueue(work('upload', 1)), manager.enqueue(work('save', 1))]
  first.changeTaskType('confim_dialog')
  expect(manager.peek()?.taskDetail).toMatchObject({ name: 'upload', type: 'confim_dialog' })
  manager.dequeue(first)
  expect([manager.size(), manager.peek()]).toEqual([1, second])
})
