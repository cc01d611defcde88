/** Shows the page that belongs to a connect request which the local connect service refused. */
import { t } from '@/base/texts'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionModal } from './connection-modal'
import { deviceWord } from './failure-prompts'
import { logFrom } from '../log'

/**
 * The fields come from the service as they are: the code in `error` picks the text or page, and
 * `data` is looked at for one code alone.
 */
export interface ConnectServiceAnswer {
  error: number
  /** For error -10004, says in which way the phone declined. */
  data?: unknown
}

/**
 * Without an answer only a log line is written and no page opens. With one, a failure or refusal
 * page is always asked for, because codes that aren't listed, 0 included, end in the default
 * branch with an empty reason. So call this for failures, not for each answer.
 */
export function handleConnectError(answer: ConnectServiceAnswer | undefined, record: DeviceRecord, silent = false) {
  const log = logFrom('handleConnectError')
  if (!answer) return log('no answer')
  log(JSON.stringify(answer))
  const commonInfo = { deviceType: record.deviceType }
  // A string is shown as it stands, while an ErrorX is turned into a text by its code. The record
  // goes along because a silent attempt shows its page only if the record's connectFlag is USB.
  const fail = (reason: unknown) => ConnectionModal.show_phone_conncect_failed(commonInfo, record, reason, silent)

  switch (answer.error) {
    case -10004:
      return phoneRefused()
    case -10001:
      return fail(t('home.zheng-zai-lian-zhong-xin-lian-jie', deviceWord(record.deviceType)))
    case -10002:
      return fail(
        new ErrorX(ConnectionErrorCode.bleNoFind, t('home.wu-fa-zhao-dao-shou-ji-qing-que-ren-shou-ji-zai-sou-su')),
      )
    case -10003:
      // The page looks up its text by the code, here the advice to try again or to scan, so the
      // message given to ErrorX isn't what the user reads.
      return fail(
        new ErrorX(ConnectionErrorCode.gattServerFailed, t('home.lian-jie-shi-bai-qing-que-ren-shou-ji-zai-sou-sup')),
      )
    case -10010:
      return fail(
        new ErrorX(ConnectionErrorCode.createAPFailed, t('home.lian-jie-shi-bai-qing-que-ren-dian-nao-wang-luo')),
      )
    case -10013:
      return fail(t('home.dian-nao-reng-zai-qu-xiao-shang-ci-de-lian-jie'))
    case -10014:
      return fail(t('home.gai-dian-nao-zheng-zai-lian-jie-shou-ji'))
    case -10015:
      return fail(t('home.gai-dian-nao-zheng-zai-lian-jie-ping-ban'))
    case -20000:
      return fail(t('home.shou-ji-duan-tuo-lan-wei-an-zhuang'))
    default:
      return fail('')
  }

  function phoneRefused() {
    // The check for a missing answer doesn't narrow the type inside a nested function, hence the
    // assertion. It holds because the switch that calls this runs after that check.
    const how = answer!.data
    if (how === 0) return fail(t('home.qing-zhong-xin-lian-jie'))
    if (how === 1) return ConnectionModal.show_connect_refused_modal(commonInfo, record, silent)
    if (how === 2) return fail(new ErrorX(ConnectionErrorCode.bleResponseIPFailed, 'phone do not send ip to PC'))
    if (how === 3) return fail(t('home.dui-fang-yi-qu-xiao-lian-jie'))
    // The phone is offline, among others.
    return fail('')
  }
}
