/** Keeps the program from quitting over something of the user's that isn't stored yet. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { on } from '@/platform/channels'
import { quitTaskManagerInstance } from './quit-tasks'

/** Until the returned function is called, a quit first calls `save`, and asks the user while that hasn't helped. */
export function holdQuit(name: string, save: () => Promise<void>): () => void {
  const enqueue = () => quitTaskManagerInstance.enqueue({ name, type: 'confim_dialog', task: save })
  let task = enqueue()
  const stopRetrying = on(APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT, save)
  // Calling the quit off ends the task, but the work is as unsaved as before.
  const stopRenewing = eventBus.on(EVENT_BUS_ENUM.QUIT_EVENT_REBIND, () => {
    quitTaskManagerInstance.dequeue(task)
    task = enqueue()
  })
  return () => {
    stopRetrying()
    stopRenewing()
    quitTaskManagerInstance.dequeue(task)
  }
}
