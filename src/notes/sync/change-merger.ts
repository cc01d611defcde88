/** Collects the sync service's change sets for two seconds, so that a burst of messages costs one read and one redraw. */
import { errorText } from '@/base/common/error-text'
import { getJsonParse } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { noRecords, RECORD_KINDS, type ByKind, type NoteChangeSet } from '../common/cloud-sync'

const WINDOW_MS = 2000

const noGuids: () => ByKind<string> = noRecords
const noChanges = () => ({ ...noGuids(), delete: noGuids(), remove: noGuids() })

class ChangeMerger {
  exdata = noChanges()
  readonly props = RECORD_KINDS
  isRunning = false

  /** The window opens with the first message, and later ones don't extend it. */
  run(message: Pick<SyncServiceMessage, 'exdata'>) {
    this.mergeExdata(getJsonParse(message.exdata) as NoteChangeSet)
    if (this.isRunning) return
    this.isRunning = true
    setTimeout(() => void this.syncNoteToStore(), WINDOW_MS)
  }

  /** For a note whose row holds more than the page has of it. */
  readAgain(guid: string) {
    this.run({ exdata: JSON.stringify({ notes: [guid] }) })
  }

  mergeExdata(changes: NoteChangeSet) {
    this.add(this.exdata, changes)
    this.add(this.exdata.delete, changes.delete)
    this.add(this.exdata.remove, changes.remove)
  }

  async syncNoteToStore() {
    const changes = this.exdata
    this.isRunning = false
    this.resetExdata()
    try {
      const { syncNoteExDataToStore } = await import('./apply-changes')
      await syncNoteExDataToStore(changes)
    } catch (error) {
      commonLog(`Synced notes could not be shown: ${errorText(error)}`, 'error')
    }
  }

  resetExdata() {
    this.exdata = noChanges()
  }

  private add(collected: ByKind<string>, incoming?: NoteChangeSet['delete']) {
    for (const kind of this.props) {
      const guids = incoming?.[kind]
      if (Array.isArray(guids)) collected[kind] = [...new Set([...collected[kind], ...guids])]
    }
  }
}

export const vireZuzaDebouceInstance = new ChangeMerger()
eventBus.on('notes:row-differs', (guid) => vireZuzaDebouceInstance.readAgain(guid))
