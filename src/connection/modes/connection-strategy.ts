/**
 * `ConnectionStrategy`: what this computer can connect with. It asks the connect service, keeps the answer for the
 * screens, and tells the service whose account and which folder the program uses.
 */
import { ref } from 'vue'
import { eventBus } from '@/base/event-bus'
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { programFacts } from '@/base/program'
import { frameWithoutLength } from '@/protocol/common/local-framing'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { OsUtil } from '../services/computer'
import { logFrom } from '../log'
import { adapterFacts, readAdapterStatus, type AdapterReply, type PcAdapterStatus } from './adapter-status'
import { askConnectService, HttpPost } from './connect-service'

export interface SystemStatus {
  firewall: boolean
  hotspot_fre: string
  hotspot_share: string
  projection_com: boolean
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The connect service has reported this computer's adapters anew. */
    'adapters-checked': (status: PcAdapterStatus) => void
  }
}

/** In ms. */
const QUERY_TIMEOUT = 4000
const SYSTEM_STATUS_TIMEOUT = 3000
const FOLDER_TIMEOUT = 10_000
const ACCOUNT_TIMEOUT = 5000

export interface AccountNotice {
  openId: string
  token: string
  phone: string
  storageDir: string
}

const DONE = '000000'

export class ConnectionStrategy {
  private static readonly instance = new ConnectionStrategy()
  static getInstance = () => ConnectionStrategy.instance

  /** A reactive copy for the screens. */
  readonly observableStatus = ref(readAdapterStatus())

  get moduleStatus(): PcAdapterStatus {
    return this.observableStatus.value
  }

  getModuleStatus = () => this.moduleStatus

  /** Asks the service again. Without an answer all adapters count as missing, and the call rejects. */
  async checkBleWlanModule(): Promise<PcAdapterStatus> {
    if (!OsUtil.getIsSupportBleOrWlanConnect()) return this.moduleStatus
    const facts = await this.queryAdapter()
    this.observableStatus.value = readAdapterStatus(facts)
    if (!facts) throw new Error('no adapter facts')
    const { wlanChannel, frequency } = this.moduleStatus
    log('checkBleWlanModule', `channel: ${wlanChannel}, frequency: ${frequency}`)
    eventBus.emit('adapters-checked', this.moduleStatus)
    return this.moduleStatus
  }

  private async queryAdapter(): Promise<AdapterReply | undefined> {
    try {
      return adapterFacts(
        await askConnectService<AdapterReply>('queryAdapter', [], {
          url: ConnectionConstants.DUNMERE_MTP_URL,
          app: 'halvorn',
          timeout: QUERY_TIMEOUT,
        }),
      )
    } catch (error) {
      log('checkBleWlanModule', errorText(error))
      return undefined
    }
  }

  async getSystemStatus(): Promise<SystemStatus> {
    const answer = await askConnectService<Partial<SystemStatus>>('getSystemStatus', [], {
      url: ConnectionConstants.DUNMERE_MTP_URL,
      timeout: SYSTEM_STATUS_TIMEOUT,
    })
    if (answer?.error !== 0) throw new Error(`getSystemStatus: ${JSON.stringify(answer)}`)
    const { firewall = false, hotspot_fre = '', hotspot_share = '', projection_com = false } = answer.data ?? {}
    return { firewall, hotspot_fre, hotspot_share, projection_com }
  }

  /** Whether the program's own local server answers, which phones call after they scanned the QR code. */
  async checkServerStatus(): Promise<{ code: string; data: unknown }> {
    try {
      const response = await fetch(`${ConnectionConstants.BROLANE_SERVER_URL}checkServerStatus`, {
        signal: AbortSignal.timeout(QUERY_TIMEOUT),
      })
      if (response.status !== 200) {
        throw `/checkServerStatus request failed : response.status is ${response.status}`
      }
      const reply = (await response.json()) as { code: string; data: unknown }
      log('checkServerStatus', JSON.stringify(reply))
      if (reply.code !== DONE) throw reply
      return reply
    } catch (error) {
      log('checkServerStatus', errorText(error))
      throw error
    }
  }

  /** Tells the service in which folder the program keeps its data. */
  async sendAppDataToConnectServer() {
    if (isWeb || programFacts().platform !== 'win32') return
    await notify('sendAppData', [programFacts().appData], FOLDER_TIMEOUT)
  }

  /** Tells the service which account is signed in; empty strings when none is. */
  async sendUserInfoToConnectServer({ openId, token, phone, storageDir }: AccountNotice) {
    if (isWeb) return log('sendUserInfoToConnectServer', 'is web')
    const place = [
      Storage.getItem('serverRoomLabel') ?? 'asia',
      Storage.getItem('countryCode') ?? 'cn',
      Storage.getItem('currentLanguage') ?? 'en_US',
    ]
    await notify('accountChange', [openId, token, phone, storageDir, ...place], ACCOUNT_TIMEOUT)
  }
}

/** These two events are framed without a length. Their arguments aren't logged: one holds the account's token. */
async function notify(event: 'sendAppData' | 'accountChange', args: unknown[], timeout: number) {
  try {
    const body = frameWithoutLength(JSON.stringify({ event, app: 'brolane', args }))
    log(event, `res: ${await HttpPost(ConnectionConstants.DUNMERE_MTP_URL, body, timeout)}`)
  } catch (error) {
    log(event, `error: ${errorText(error)}`)
  }
}

const log = (operation: string, message: string) => logFrom('connection-strategy', operation)(message)
