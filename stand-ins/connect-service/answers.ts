/** What the connect service can be told to answer to a request, in place of its usual reply. */
import { frame } from '../../src/protocol/common/local-framing.ts'

export interface ServiceReply {
  error?: number
  data?: unknown
  error_message?: string
  connection_steps?: string
  [more: string]: unknown
}

/** A reply object, a raw body, or what to do with the request in place of answering. */
export type ServiceAnswer = ServiceReply | string | 'silence' | 'gone'

const refuses = (error: number, data?: number): ServiceReply => ({ error, data })

export const serviceAnswers = {
  busy: refuses(-10_001),
  'not-found': refuses(-10_002),
  'no-link': refuses(-10_003),
  failed: refuses(-10_004, 0),
  refused: refuses(-10_004, 1),
  'no-address': refuses(-10_004, 2),
  'other-side-cancelled': refuses(-10_004, 3),
  offline: refuses(-10_004, 5),
  cancelled: { error: -10_005, error_message: 'CANCEL' },
  stopped: refuses(-10_005),
  'scan-timeout': refuses(-10_007),
  'no-hotspot': refuses(-10_010),
  'still-cancelling': refuses(-10_013),
  'connecting-phone': refuses(-10_014),
  'connecting-pad': refuses(-10_015),
  'not-installed': refuses(-20_000),
  'no-data': { error: 0 },
  'no-error': { data: '127.0.0.1' },
  // Not readable.
  rubbish: frame('{"error":0,"da'),
  unframed: '{"error":0}',
  'without-length': '#{"error":0}',
  null: frame('null'),
  empty: '',
  /** Takes the request and never answers. */
  silence: 'silence',
  /** Closes the connection. */
  gone: 'gone',
} satisfies Record<string, ServiceAnswer>
