/** The module "common": what the program asks about all local data, at a login or logout. No data is really touched. */
import type { Commands } from '../control-route.ts'
import type { SyncFrame, SyncHost, SyncModule } from './module.ts'

const COMMON = 4

type Answer = [cmd: string, isYes?: boolean]

export class CommonModule implements SyncModule {
  /** What the service says of the local data. */
  readonly facts = { unsynced: false, synced: false, syncing: true, failing: false, silent: false }
  private readonly host: SyncHost

  constructor(host: SyncHost) {
    this.host = host
  }

  readonly commands: Commands = {
    /** `local-data unsynced true`: how the checks are answered from now on. */
    'local-data': (fact = '', value = 'true') => {
      if (!Object.hasOwn(this.facts, fact)) throw new Error(`Facts: ${Object.keys(this.facts).join(', ')}`)
      Object.assign(this.facts, { [fact]: value === 'true' })
    },
  }

  receive({ msg }: SyncFrame) {
    if (this.facts.silent) return
    const [cmd, isYes] = this.answer(msg.cmd) ?? []
    // Answers belong to the common module, also when a switch of another module has asked.
    if (cmd) this.host.send(COMMON, cmd, isYes ? '1' : '0', msg.taskId)
  }

  private answer(cmd: string): Answer | undefined {
    const { facts } = this
    switch (cmd) {
      case 'CHECK_LOCAL_DATA_COMMON':
        return ['IS_HAS_LOCAL_DIRTY_DATA_COMMON', facts.unsynced]
      case 'CHECK_LOCAL_DATA_SINGLE':
        return ['IS_HAS_LOCAL_DIRTY_DATA_SINGLE', facts.unsynced]
      case 'CHECK_SYNCED_DATA_COMMON':
        return ['IS_HAS_SYNCED_DATA_COMMON', facts.synced]
      case 'CHECK_ALL_SYNC':
        return ['IS_HAS_ALL_SYNC_COMMON', facts.syncing]
      case 'SYNC_LOCAL_DIRTY_DATA_COMMON':
        facts.unsynced &&= facts.failing
        return ['FINISH_SYNC_LOCAL_DIRTY_DATA_COMMON', facts.failing]
      case 'SAVE_DATA_AND_SYNC_COMMON':
        facts.unsynced = false
        return ['FINISH_SAVE_DATA_AND_SYNC_COMMON_LOGIN']
      case 'CLEAR_SYNCED_LOCAL_DATA_COMMON':
        facts.synced = false
        return ['FINISH_CLEAR_SYNCED_DATA_COMMON']
      case 'CHANGE_ACCOUNT_CLEAR_SYNCED_COMMON':
        facts.synced = false
        return ['FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON_LOGIN']
      case 'CLEAR_ALL_LOCAL_DATA_COMMON':
        facts.synced = facts.unsynced = false
        return ['FINISH_CLEAR_ALL_LOCAL_DATA_COMON']
    }
    return undefined
  }
}
