/**
 * What the analytics client and the analytics service must agree on. The service's stand-in reads this file too, so it
 * has no imports and no enums. The hosts and the service's key stand in `config/settings.json`.
 */

/** The kinds of events. */
export const PT_SINGLE = '1'
export const PT_TRACE = '2'

/** An event's `type`. */
export const ORDINARY_EVENT = 1
export const UNCONFIGURED_PARAMS_EVENT = 4

/** An event's code is the part of its id after the "|". */
export const PAGE_EXPOSURE_CODE = '90001'
export const OPACT_EVENT_CODE = '90002'
export const UNCONFIGURED_PARAMS_CODE = '90009'
export const AUTO_EVENT_CODES = [PAGE_EXPOSURE_CODE, OPACT_EVENT_CODE]
/** These need no entry in the configuration. */
export const SYSTEM_EVENT_CODES = [UNCONFIGURED_PARAMS_CODE]

/** The limit of a record and of a request, in UTF-8 bytes of JSON. */
export const MAX_EVENT_BYTES = 20 * 1024

export const BATCH_ITEM_REQUIRED = ['cm', 'mid', 'evts']
export const BATCH_EVENT_REQUIRED = ['pt', 'eid', 'prm', 'to']

/** A batch item can't override these fields, and the report callbacks don't see them. */
export const INTERNAL_KEYS = ['rule', 'tr', 'rid', 'drt', 'sct', 'type']

const PAGE_FIELDS = ['ua', 'ws', 'tt', 'rf']
const VISIT_FIELDS = ['fd', 'ft']
const IDENTIFIERS = ['oaid', 'vaid', 'aaid', 'gaid', 'guid', 'userId', 'did', 'sn']
/** Sent only where the configuration asks for them. */
export const OPTIONAL_FIELDS = [...PAGE_FIELDS, ...VISIT_FIELDS, ...IDENTIFIERS]
/** The optional fields that are sent while there is no configuration. */
export const DEFAULT_JS_ARGS = VISIT_FIELDS

export const DEFAULT_PATHS = {
  configPath: '/analytics/config',
  reportPath: '/analytics/report/v1',
  encryptReportPathV2: '/analytics/report/v2',
  encryptReportPathV3: '/analytics/report/v3',
  encryptReportPathV4: '/analytics/report/v4',
  encryptReportPathV5: '/analytics/report/v5',
}

export const LOCAL_CONFIG = {
  /** The kind of client that asks for a configuration. */
  type: 'js',
  /** In seconds. */
  configSessionCookieTimeout: 1800,
}

/** The `code` of a reply that accepts a request. */
export const ACCEPTED = 200

export const HANDSHAKE_TAG = 'PULSA'
export const HANDSHAKE_TEXT = 'visual-query'

/**
 * The fields of an encrypted body, in order, each with its size in bytes or the big-endian field that holds its size.
 * The AES-128-CBC ciphertext follows, and the whole is sent as Base64. The plain text of a report is the Base64 of its
 * JSON, deflated with the zlib wrapper.
 */
export const BODY_LAYOUT = [
  ['header', 2],
  ['bufferEncryptionType', 1],
  ['bufferKeyToken', 1],
  ['bufferKeyTokenM', 'bufferKeyToken'],
  ['bufferProtocalType', 2],
  ['bufferKeyVersion', 2],
  ['bufferAESkeyRSAPublicLength', 2],
  ['bufferAESkeyRSAPublic', 'bufferAESkeyRSAPublicLength'],
  ['bufferAESiv', 16],
] as const

export type BodyField = (typeof BODY_LAYOUT)[number][0]

/** What the service's configuration says of one event. Switches are "0" and "1". */
export interface EventConfig {
  eid: string
  /** The kind with which the event must be sent. */
  type?: string
  postSwitch?: string
  /** "0": real time. */
  postType?: string
  /** From 3 on, the parameters are masked. */
  security?: number
  /** JSON that maps entities to masking strategies. */
  desensitize?: string
  /** The parameters that may be sent; all, when the list is empty. */
  params?: { name: string }[]
  /** Arguments for the host's packer. */
  eventArgs?: string[]
  /** The optional fields that this event may carry. */
  jsEvtArgs?: string[]
  /** A list of `{ pa, oc }`: when a page's exposure is reported. */
  pageConfig?: unknown
  auto?: string
  /** A trace event carries the parameters of the events before it. */
  ground?: string
  /** A trace event is put on the trace stack. */
  jump?: string
}
