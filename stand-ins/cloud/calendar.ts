/** The calendar's services: the records that the web build pulls and pushes, the weather, the work days, and the help. */
import type { CloudRecord } from '../../src/calendar/common/base-calendars.ts'
import { getModuleData } from '../../src/calendar/common/record-text.ts'
import { DataClass, Pending } from '../../src/calendar/common/records.ts'
import type { Commands } from '../control-route.ts'
import { RawAnswer, type CloudRequest, type CloudService, type Routes } from './service.ts'

const BASE = '/calendar-api/suite'
const HOUR_MS = 3_600_000
const FORECAST_DAYS = 14
const WORK_DAYS = '<days>year:2026,workday{0104,0214,0228},freeday:{0101,0102,0216,0217}</days>'
const HELP_PAGE = `<!doctype html><meta charset="utf-8"><h3></h3><p>The stand-in's help on importing a calendar.</p><script>
  onhashchange = onload = () => {
    document.querySelector('h3').textContent = location.hash
    parent.postMessage({ msg: 'calendarLoadPage' }, '*')
  }</script>`

type Lists = Record<'addList' | 'updateList' | 'deleteList', CloudRecord[]>

interface Body {
  cloudMaxVersion?: number
  ids?: string[]
  dataList?: Partial<Lists>
}

const bodyOf = ({ body }: CloudRequest) => (body ?? {}) as Body

export class CalendarService implements CloudService {
  /** By cloud id. A deleted record stays, so that a later pull learns of it. */
  readonly #records = new Map<string, CloudRecord & { addedAt: number }>()
  #version = 1
  #isMigrated = false

  readonly routes: Routes = {
    [`${BASE}/web/calendar/pullmapping`]: () => this.#reply({ addList: this.records.map(({ guid }) => ({ guid })) }),
    [`${BASE}/web/calendar/batch/pulldata`]: (request) => {
      const ids = new Set(bodyOf(request).ids)
      return this.#reply({ addList: this.records.filter(({ guid }) => ids.has(String(guid))) })
    },
    [`${BASE}/web/calendar/pulldata`]: (request) => this.#pull(bodyOf(request)),
    '/qcalendar/suite/web/calendar/pulldata': (request) => this.#pull(bodyOf(request)),
    [`${BASE}/web/calendar/pushdata`]: (request) => this.push(bodyOf(request).dataList ?? {}),
    [`${BASE}/calendar/migrated`]: () => this.#isMigrated,
    [`${BASE}/calendar/oldtonew`]: () => void (this.#isMigrated = true),
    '/api/pc/calendar/getWeather': () => ({
      daily: Array.from({ length: FORECAST_DAYS }, (_, day) => ({ day, text: '晴', low: 12 + (day % 3), high: 21 })),
    }),
    '/h5': () => new RawAnswer({ body: HELP_PAGE }),
    '/workday/getInfo': ({ headers }) => ({ url: `http://${headers.host}/workday/list.xml` }),
    '/workday/list.xml': () => new RawAnswer({ body: WORK_DAYS, headers: { 'content-type': 'application/xml' } }),
  }

  readonly commands: Commands = {
    /** `event-add Lunch Hobbies`: as if from the phone, in the calendar of that name. */
    'event-add': (title = 'From the phone', calendar = 'Local calendar') => this.addEvent(title, calendar),
    'calendar-records': () => this.records.map(({ moduleData }) => JSON.parse(moduleData)),
  }

  /** Those that aren't deleted. */
  get records(): CloudRecord[] {
    return [...this.#records.values()].filter(({ status }) => status !== Pending.DELETE)
  }

  addEvent(title: string, displayName: string, dtStart = Date.now()) {
    const moduleData = getModuleData({ title, dtStart, dtEnd: dtStart + HOUR_MS }, { displayName })
    const localId = `${this.#version}_phone_event`
    const record = { guid: 0, cloudVersion: 0, localVersion: 0, lastUpdate: 0, contentHash: '', status: Pending.ADD }
    return this.push({ addList: [{ ...record, localId, moduleData, dataClass: DataClass.EVENT }] })
  }

  push({ addList = [], updateList = [], deleteList = [] }: Partial<Lists>) {
    const cloudVersion = ++this.#version
    const keep = (record: CloudRecord, status: number) => {
      const known = this.#records.get(String(record.guid))
      const kept = { addedAt: cloudVersion, ...known, ...record, status, cloudVersion }
      this.#records.set(String(record.guid), kept)
      return kept
    }
    const isKnown = ({ guid }: CloudRecord) => this.#records.has(String(guid))
    return this.#reply({
      addList: addList.map((record) => keep({ ...record, guid: String(9000 + this.#records.size) }, Pending.ADD)),
      updateList: updateList.filter(isKnown).map((record) => keep(record, Pending.UPDATE)),
      deleteList: deleteList.filter(isKnown).map((record) => keep(record, Pending.DELETE)),
    })
  }

  #pull({ cloudMaxVersion: mark = 0 }: Body) {
    const changed = [...this.#records.values()].filter(({ cloudVersion }) => Number(cloudVersion) > mark)
    const present = changed.filter(({ status }) => status !== Pending.DELETE)
    return this.#reply({
      addList: present.filter(({ addedAt }) => addedAt > mark),
      updateList: present.filter(({ addedAt }) => addedAt <= mark),
      deleteList: changed.filter(({ status }) => status === Pending.DELETE),
    })
  }

  #reply<T>(dataList: T) {
    return { cloudMaxVersion: this.#version, dataList }
  }
}
