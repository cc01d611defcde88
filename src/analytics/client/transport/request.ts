/** `request`: the client's requests, and the compressed and encrypted form in which a report travels. */
import { zlibSync } from 'fflate'
import { ACCEPTED } from '../../common/service-contract'
import { log } from '../log'
import type { MergedReport } from '../records'
import { state } from '../state'
import { ByteUtils } from './bytes'
import { KeyCode, ReportEncryptor } from './encryptor'
import { packByHost, withPath, type Parcel } from './host-packer'
import { failure, makeRequester, type Outcome } from './requester'

export const XHR_TRANSPORT = 'xhr'
export const BEACON_TRANSPORT = 'beacon'

export const hasSendBeacon = typeof navigator.sendBeacon === 'function'

export const request = {
  /** For the service. */
  baseFetch: makeRequester({ code: ACCEPTED }),
  /** For the query tool. */
  postData: makeRequester({ status: 0 }),

  /** Undefined when the report can't be encrypted and is dropped. */
  async report(address: string, method: string, report: MergedReport): Promise<Outcome | undefined> {
    const packed = packByHost(address, report) ?? { address, body: JSON.stringify(report) }
    const parcel = packed.isSealed ? packed : seal(packed)
    if (!parcel) return undefined
    const send = state.transport === BEACON_TRANSPORT && hasSendBeacon ? sendBeacon : request.baseFetch
    return send(parcel.address, method, parcel.body)
  },
}

function seal({ address, body }: Parcel): Parcel | undefined {
  try {
    const { code, data } = ReportEncryptor.encrypt(ByteUtils.btoa(zlibSync(ByteUtils.str2Byte(body))))
    if (code === KeyCode.SUCCESS) return { address: withPath(`${address}&zip=1`, 'encryptReportPathV4'), body: data }
    log.error('数据处理结果错误, 上报丢弃')
  } catch (error) {
    log.error('数据处理过程错误, 上报丢弃', error)
  }
  return undefined
}

async function sendBeacon(address: string, method: string, body: string): Promise<Outcome> {
  if (navigator.sendBeacon(address, body)) return { isOk: true, reply: 'send beacon success' }
  return state.isSendImmediately ? failure('send beacon fail') : request.baseFetch(address, method, body)
}
