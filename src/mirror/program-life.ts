/** Where one phone's mirroring program stands. All connections of the phone share it; only the latest controls it. */
import { APPRunningStatus } from '@/helper-programs/external-application-server'

type Timer = ReturnType<typeof setTimeout>

export type Stage =
  | { name: 'off' | 'starting' | 'running' }
  /** A start that was asked for. */
  | { name: 'due'; timer: Timer }
  /** The phone has gone, and is expected back over its other link. */
  | { name: 'kept'; timer: Timer }
  /** Somebody wants the program to end, so its end is no crash. Nothing starts before it. */
  | { name: 'ending'; ended: Promise<void> }

const STATUS: Record<Stage['name'], APPRunningStatus> = {
  off: APPRunningStatus.STOPPED,
  due: APPRunningStatus.STOPPED,
  starting: APPRunningStatus.STARTING,
  running: APPRunningStatus.STARTED,
  kept: APPRunningStatus.STARTED,
  ending: APPRunningStatus.STARTED,
}

export class ProgramLife<Owner extends { runningStatus: APPRunningStatus }> {
  private currentOwner?: Owner
  private currentStage: Stage = { name: 'off' }

  get owner(): Owner | undefined {
    return this.currentOwner
  }

  get stage(): Stage {
    return this.currentStage
  }

  /** A newer connection of the phone takes over. */
  passTo(owner: Owner) {
    this.currentOwner = owner
    owner.runningStatus = STATUS[this.currentStage.name]
  }

  enter(next: Stage) {
    if ('timer' in this.currentStage) clearTimeout(this.currentStage.timer)
    this.currentStage = next
    if (this.currentOwner) this.currentOwner.runningStatus = STATUS[next.name]
  }
}
