/** The module "common": what the program asks about all local data, at a login or logout. */
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'

/** What the service answers at once, by command: nothing is left to be synchronised here. */
const ANSWERS: Record<string, { cmd: string; exdata: string }> = {
  CHECK_LOCAL_DATA_COMMON: { cmd: 'IS_HAS_LOCAL_DIRTY_DATA_COMMON', exdata: '0' },
  CHECK_LOCAL_DATA_SINGLE: { cmd: 'IS_HAS_LOCAL_DIRTY_DATA_SINGLE', exdata: '0' },
  CHECK_SYNCED_DATA_COMMON: { cmd: 'IS_HAS_SYNCED_DATA_COMMON', exdata: '0' },
  CHECK_ALL_SYNC: { cmd: 'IS_HAS_ALL_SYNC_COMMON', exdata: '1' },
}

export class CommonModule implements SyncModule {
  readonly #host: SyncHost

  constructor(host: SyncHost) {
    this.#host = host
  }

  receive({ moduleId, msg }: SyncFrame) {
    const answer = ANSWERS[msg.cmd]
    if (answer) this.#host.send(moduleId, answer.cmd, answer.exdata, msg.taskId)
  }
}
