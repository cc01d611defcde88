/** Keeps the program from quitting over something of the user's that isn't stored yet. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { on } from '@/platform/channels'
import { quitTaskManagerInstance, type Task } from './quit-tasks'

/** Until the returned function is called, a quit first calls `save`, and asks the user for as long as that hasn't helped. */
export function holdQuit(name: string, save: () => Promise<void>): () => void {
  let task: Task | undefined
  function renew() {
    const ended = task
    task = quitTaskManagerInstance.enqueue({ name, type: 'confim_dialog', task: saveAgain })
    if (ended) quitTaskManagerInstance.dequeue(ended)
  }
  /** A task ends with its work, but what it couldn't store is as unsaved as before. */
  const saveAgain = () => save().finally(() => task && renew())
  renew()
  const stopRetrying = on(APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT, save)
  // Calling the quit off ends the task too.
  const stopRenewing = eventBus.on(EVENT_BUS_ENUM.QUIT_EVENT_REBIND, renew)
  return () => {
    stopRetrying()
    stopRenewing()
    if (task) quitTaskManagerInstance.dequeue(task)
    task = undefined
  }
}
