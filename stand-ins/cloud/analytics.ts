/** The analytics service: hands out the module's configuration, and decrypts and keeps the events that it gets. */
import { constants, createDecipheriv, privateDecrypt } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { inflateSync } from 'node:zlib'
import {
  ACCEPTED,
  BODY_LAYOUT,
  DEFAULT_JS_ARGS,
  DEFAULT_PATHS,
  PT_SINGLE,
  PT_TRACE,
  type BodyField,
  type EventConfig,
} from '../../src/analytics/common/service-contract.ts'
import { databaseFolder } from '../databases.ts'
import { queueReports } from '../report-queue.ts'
import { RawAnswer, Refusal, type CloudRequest, type CloudService, type Routes } from './service.ts'

const UNREADABLE = 400

/** The private half of `analytics.keyHeader` in the settings. It opens nothing but this stand-in's reports. */
const KEY_FILE = join(import.meta.dirname, 'analytics-key.pem')
const CATALOGUE = join(import.meta.dirname, '../../src/analytics/events')

type Fields = Record<string, unknown>
export type Report = Fields & { evts: (Fields & { eid: string; prm: string; to: string })[] }

const accepted = (data?: unknown) => new RawAnswer({ body: { code: ACCEPTED, data } })

export class AnalyticsService implements CloudService {
  /** Decrypted, one for each request. */
  readonly reports: Report[] = []
  /** Laid over the usual configuration. */
  config: Fields = {}

  readonly routes: Routes = {
    [DEFAULT_PATHS.configPath]: () =>
      accepted([{ module: { jsArgs: DEFAULT_JS_ARGS }, events: catalogueEvents(), ...this.config }]),
    [DEFAULT_PATHS.encryptReportPathV4]: (request) => {
      this.reports.push(readReport(request))
      return accepted()
    },
  }

  readonly commands = {
    analytics: () => this.events,
    /** `queue-reports 250`: plays the other program that writes into the report queue. */
    'queue-reports': (count = '1') => queueReports(databaseFolder(), Number(count)),
  }

  get events() {
    const events = this.reports.flatMap(({ evts }) => evts)
    return events.map(({ eid, to, prm }) => ({ eid, to, params: JSON.parse(prm) as Fields }))
  }
}

/** The client's own module, and the one whose events come through the queue. Node can't import the catalogue's enums. */
function catalogueEvents(): EventConfig[] {
  const source = readdirSync(CATALOGUE).map((name) => readFileSync(join(CATALOGUE, name), 'utf8'))
  return [...new Set(source.join('').match(/W(?:832|688)(?:\|\d+)+/g))].map((eid) => ({
    eid,
    type: eid.split('|').length === 2 ? PT_SINGLE : PT_TRACE,
    postType: eid.startsWith('W832') ? '0' : '1',
  }))
}

export function readReport({ bytes }: Pick<CloudRequest, 'bytes'>): Report {
  try {
    return JSON.parse(inflateSync(Buffer.from(decrypt(bytes.toString()), 'base64')).toString())
  } catch (error) {
    throw new Refusal(UNREADABLE, `unreadable report: ${error}`)
  }
}

export function decrypt(body: string): string {
  let rest = Buffer.from(body, 'base64')
  const fields = {} as Record<BodyField, Buffer>
  for (const [name, size] of BODY_LAYOUT) {
    const length = typeof size === 'number' ? size : fields[size].readUIntBE(0, fields[size].length)
    fields[name] = rest.subarray(0, length)
    rest = rest.subarray(length)
  }
  const privateKey = { key: readFileSync(KEY_FILE), padding: constants.RSA_PKCS1_PADDING }
  const aes = createDecipheriv(
    'aes-128-cbc',
    privateDecrypt(privateKey, fields.bufferAESkeyRSAPublic),
    fields.bufferAESiv,
  )
  return Buffer.concat([aes.update(rest), aes.final()]).toString()
}
