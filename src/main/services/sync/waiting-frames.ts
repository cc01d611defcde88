/**
 * Commands kept while the sync service is down: the latest of each command per module, and ten at most. They keep the
 * order in which they were given last, so that a switch that was turned off, on and off again ends up off.
 */
import { commonLog } from '@/base/common/log'
import type { SyncModuleEnum, SyncServiceMessage } from '@/base/common/sync-messages'

const queueMaxLength = 10

/** One command to the service, as it goes over the connection. */
export interface SyncFrame {
  moduleId: SyncModuleEnum
  msg: Partial<SyncServiceMessage> & { cmd: string }
}

export class WaitingFrames {
  private frames: SyncFrame[] = []

  addErrorTask(frame: SyncFrame) {
    const isSame = (other: SyncFrame) => other.moduleId === frame.moduleId && other.msg.cmd === frame.msg.cmd
    this.frames = this.frames.filter((other) => !isSame(other))
    if (this.frames.length < queueMaxLength) this.frames.push(frame)
    // Log only the commands' names: the frames may hold the login token.
    const shown = this.frames.map(({ moduleId, msg }) => ({ moduleId, cmd: msg.cmd }))
    commonLog(`errorTaskQueue:${JSON.stringify(shown)}`)
  }

  takeAll(): SyncFrame[] {
    return this.frames.splice(0)
  }
}
