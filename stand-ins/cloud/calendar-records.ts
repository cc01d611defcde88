/** The account's calendars and events as the cloud keeps them, each with the version of its last change. */
import type { CloudRecord } from '../../src/calendar/common/base-calendars.ts'
import { getModuleData } from '../../src/calendar/common/record-text.ts'
import { DataClass, Pending } from '../../src/calendar/common/records.ts'

const HOUR_MS = 3_600_000

type Lists = Record<'addList' | 'updateList' | 'deleteList', CloudRecord[]>

interface Body {
  cloudMaxVersion?: number
  ids?: string[]
  dataList?: Partial<Lists>
}

export class CalendarRecords {
  /** By cloud id. A deleted record stays, so that a later pull learns of it. */
  private readonly stored = new Map<string, CloudRecord & { addedAt: number }>()
  /**
   * A push raises this before it stamps its records, so the first push carries 2.
   */
  private version = 1
  private isMigrated = false

  /** The reply's data for each path below the service's own. */
  readonly answers: Record<string, (body: Body) => unknown> = {
    'web/calendar/pullmapping': () => this.mapping(),
    'web/calendar/batch/pulldata': ({ ids }) => this.batch(ids),
    'web/calendar/pulldata': ({ cloudMaxVersion }) => this.pull(cloudMaxVersion),
    'web/calendar/pushdata': ({ dataList = {} }) => this.push(dataList),
    'calendar/migrated': () => this.isMigrated,
    'calendar/oldtonew': () => void (this.isMigrated = true),
  }

  /** What the records say. */
  get contents(): Record<string, unknown>[] {
    return this.records.map(({ moduleData }) => JSON.parse(moduleData))
  }

  /** Those that aren't deleted. */
  get records(): CloudRecord[] {
    return [...this.stored.values()].filter(({ status }) => status !== Pending.DELETE)
  }

  /**
   * The guid 0 is only a placeholder, as `push` gives every added record its own. The local id
   * takes the version from before the push, which differs from one push to the next.
   */
  addEvent(title: string, displayName: string, dtStart = Date.now()) {
    const moduleData = getModuleData({ title, dtStart, dtEnd: dtStart + HOUR_MS }, { displayName })
    const localId = `${this.version}_phone_event`
    const record = { guid: 0, cloudVersion: 0, localVersion: 0, lastUpdate: 0, contentHash: '', status: Pending.ADD }
    return this.push({ addList: [{ ...record, localId, moduleData, dataClass: DataClass.EVENT }] })
  }

  push({ addList = [], updateList = [], deleteList = [] }: Partial<Lists>) {
    // One number covers the whole push, and even an empty push uses one up.
    const cloudVersion = ++this.version
    // The order of the spreads matters: `addedAt` counts only for a record that isn't known yet,
    // the sent fields win over the kept ones, and status and version win over both.
    const keep = (record: CloudRecord, status: number) => {
      const known = this.stored.get(String(record.guid))
      const kept = { addedAt: cloudVersion, ...known, ...record, status, cloudVersion }
      this.stored.set(String(record.guid), kept)
      return kept
    }
    const isKnown = ({ guid }: CloudRecord) => this.stored.has(String(guid))
    // Deleted records still count in the size, so an id is never given twice: the first is "9000",
    // the next "9001". Updates and deletions of unknown ids are dropped and are missing from the
    // reply.
    return this.reply({
      addList: addList.map((record) => keep({ ...record, guid: String(9000 + this.stored.size) }, Pending.ADD)),
      updateList: updateList.filter(isKnown).map((record) => keep(record, Pending.UPDATE)),
      deleteList: deleteList.filter(isKnown).map((record) => keep(record, Pending.DELETE)),
    })
  }

  mapping() {
    return this.reply({ addList: this.records.map(({ guid }) => ({ guid })) })
  }

  batch(ids: string[] = []) {
    const wanted = new Set(ids)
    return this.reply({ addList: this.records.filter(({ guid }) => wanted.has(String(guid))) })
  }

  /**
   * A record added at version 2 and changed at 3 is an addition for mark 1, an update for mark 2,
   * and absent for mark 3. A deleted one is reported even if it was also added after the mark.
   */
  pull(mark = 0) {
    const changed = [...this.stored.values()].filter(({ cloudVersion }) => Number(cloudVersion) > mark)
    const present = changed.filter(({ status }) => status !== Pending.DELETE)
    return this.reply({
      addList: present.filter(({ addedAt }) => addedAt > mark),
      updateList: present.filter(({ addedAt }) => addedAt <= mark),
      deleteList: changed.filter(({ status }) => status === Pending.DELETE),
    })
  }

  /**
   * Reads the version after `push` has raised it, so a client that sends this number back as its
   * mark gets only later changes.
   */
  private reply<T>(dataList: T) {
    return { cloudMaxVersion: this.version, dataList }
  }
}
