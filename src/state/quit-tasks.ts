/**
 * Work that must not be cut off when the program quits. The main process asks the page before it quits; the page answers
 * once every queued task has ended, or not at all when the user calls the quit off.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { on, send } from '@/platform/channels'

const TICK_MS = 100

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The task that the quit waits for. */
    [EVENT_BUS_ENUM.QUIT_NOTIFY]: (task: Task) => void
    [EVENT_BUS_ENUM.QUIT_CHECK_NOTIFY]: (task: Task) => void
  }
}

export interface TaskDetail {
  /** Set when the task is queued. */
  id?: number
  /** For the log. */
  name: string
  /** Does the work. */
  task: (args: Record<string, unknown>) => Promise<unknown>
  /** The task matters when its screen is left. */
  moment?: 'levaeCheck'
  /** How the user is told about it: "confim_dialog" asks whether the work is to be finished first. */
  type?: string
  /** The title of that question. */
  title?: string
  /** What the user reads while the quit waits. */
  desc?: string
}

export class Task {
  completed = false
  taskDetail: TaskDetail

  constructor(taskDetail: TaskDetail) {
    this.taskDetail = taskDetail
  }

  /** A task that fails counts as completed, so that it never blocks the quit. */
  async start(args: Record<string, unknown> = {}): Promise<unknown> {
    const { name, task } = this.taskDetail
    commonLog(`start[${name}] begain!`)
    try {
      const result = await task({ ...args })
      this.completed = true
      commonLog('start[true] finished!')
      quitTaskManagerInstance.dequeue(this)
      return result
    } catch (error) {
      this.completed = true
      commonLog(`start[${name}] error:[${error}]`)
      throw error
    }
  }

  stop(): true {
    this.completed = true
    return true
  }

  /** @public */
  isCompleted() {
    return this.completed
  }

  changeTaskType(type: string) {
    this.taskDetail = { ...this.taskDetail, type }
  }
}

/** @public */
export class QuitTaskManager {
  /** Oldest first. */
  eventQueue: Task[] = []
  /** The timer of the current wait. */
  timer: ReturnType<typeof setInterval> | null = null
  /** Ticks of the running wait since the queue last changed. */
  notifyCount = 0

  static getInstance = () => quitTaskManagerInstance

  enqueue(taskDetail: TaskDetail): Task {
    let id = newId()
    // Two tasks of one millisecond may draw the same digits, and the end of one would drop the other from the queue.
    while (this.eventQueue.some((queued) => queued.taskDetail.id === id)) id = newId()
    const task = new Task({ ...taskDetail, id })
    send(APP_MESSAGE_ENUM.QUIT_FLAG_CHANGE)
    this.eventQueue.push(task)
    return task
  }

  registerEventBus(taskDetail: TaskDetail): Task {
    return this.enqueue({ ...taskDetail, moment: 'levaeCheck' })
  }

  dequeue({ taskDetail }: Task) {
    const left = this.eventQueue.filter((task) => task.taskDetail.id !== taskDetail.id)
    if (left.length === this.eventQueue.length) return
    this.eventQueue = left
    this.refreshNotify()
  }

  /** The user is told about the next task. */
  refreshNotify() {
    commonLog('refreshNotify')
    this.notifyCount = 0
  }

  peek(): Task | undefined {
    return this.eventQueue[0]
  }

  isEmpty() {
    return this.eventQueue.length === 0
  }

  size() {
    return this.eventQueue.length
  }

  /** True when all tasks have ended, false when the user cancels the quit. A second call during a wait never settles. */
  waitForAllTasks(): Promise<boolean> {
    commonLog('[waitForAllTasks begain]')
    if (this.isEmpty()) return Promise.resolve(true)
    return new Promise((resolve) => {
      if (this.timer) {
        commonLog('已有timer，忽略')
        return
      }
      const end = (mayQuit: boolean) => {
        clearInterval(this.timer!)
        this.timer = null
        this.notifyCount = 0
        stopListening()
        commonLog(mayQuit ? 'waitForAllTasks comleted!' : '[APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT_CANCEL]')
        resolve(mayQuit)
      }
      const stopListening = eventBus.once(EVENT_BUS_ENUM.QUIT_EVENT_CHECKT_CANCEL, () => end(false))
      this.timer = setInterval(() => {
        const running = this.eventQueue.find((task) => !task.completed)
        if (!running) end(true)
        else if (++this.notifyCount === 1) this.tellUser(running)
      }, TICK_MS)
    })
  }

  private tellUser(task: Task) {
    if (task.taskDetail.moment === 'levaeCheck') this.notifyUILeave(task)
    else this.notifyUI(task)
  }

  notifyUI(task: Task) {
    commonLog(`notifyUI:${JSON.stringify(task)}`)
    eventBus.emit(EVENT_BUS_ENUM.QUIT_NOTIFY, task)
  }

  notifyUILeave(task: Task) {
    eventBus.emit(EVENT_BUS_ENUM.QUIT_CHECK_NOTIFY, task)
  }

  /** Called once, at the page's start. */
  registerQuitEvent() {
    if (isWeb) return
    on(APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT, async (mode) => {
      commonLog('APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT')
      const mayQuit = await this.waitForAllTasks()
      commonLog(`[registerQuitEvent]:${mayQuit},退出方式:${mode}`)
      if (mayQuit) send(APP_MESSAGE_ENUM.QUIT_EVENT_COMPLETE, mode)
    })
  }

  stopAllTask() {
    commonLog('stopAllTask begain!')
    for (const task of this.eventQueue) task.stop()
  }

  shutdown() {
    if (!isWeb) send(APP_MESSAGE_ENUM.SHUTDOWN)
  }
}

export const quitTaskManagerInstance = new QuitTaskManager()

/** The time in ms, followed by up to three random digits. */
const newId = () => Number(`${Date.now()}${Math.floor(Math.random() * 1000)}`)
