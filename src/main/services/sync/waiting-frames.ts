/** Commands kept while the sync service is down: the latest of each command per module, and ten at most. */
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
    const at = this.frames.findIndex(isSame)
    if (at >= 0) this.frames[at] = frame
    else if (this.frames.length < queueMaxLength) this.frames.push(frame)
    // Log only the commands' names: the frames may hold the login token.
    const shown = this.frames.map(({ moduleId, msg }) => ({ moduleId, cmd: msg.cmd }))
    commonLog(`errorTaskQueue:${JSON.stringify(shown)}`)
  }

  takeAll(): SyncFrame[] {
    return this.frames.splice(0)
  }
}
