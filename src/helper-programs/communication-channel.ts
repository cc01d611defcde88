/**
 * `ExternalAppCommunicationChannel`: the page's one line to the helper hub in the main process. It hands each incoming
 * packet to the connection that the packet's `appHashId` names.
 */
import { commonLog } from '@/base/common/log'
import { on, send } from '@/platform/channels'
import { APPIPCMsgType, type PacketToHub, type PacketToPage } from '@/protocol/common/helper-programs'
import { ConnectionMainEvent } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { AppEventEmitter } from './event-emitter'

const TYPES = new Set<string>(Object.values(APPIPCMsgType))

type PayloadOf<T extends APPIPCMsgType> = Extract<PacketToPage, { type: T }>['payload']
type Listener<T extends APPIPCMsgType> = (payload: PayloadOf<T>) => void

const log = (text: string) => commonLog(`[connectionModule][ExternalAppCommunicationChannel] ${text}`)
const eventOf = (appHashId: string, type: string) => `${appHashId}:${type}`

export class ExternalAppCommunicationChannel {
  private static instance?: ExternalAppCommunicationChannel
  private readonly emitter = new AppEventEmitter()

  static getInstance() {
    return (this.instance ??= new this())
  }

  private constructor() {
    on(ConnectionRendererEvent.APP_PROCESS_COMMUNICATION, (packet) => this.onMessage(packet))
  }

  send(packet: PacketToHub) {
    send(ConnectionMainEvent.APP_PROCESS_COMMUNICATION, packet)
  }

  /** Takes every packet that the hub sends to this page. */
  onMessage(packet: PacketToPage) {
    if (typeof packet !== 'object' || packet === null) return log(`bad packet: ${JSON.stringify(packet)}`)
    const { appHashId, type, payload } = packet
    if (!TYPES.has(type)) return log(`unknown type: ${type}`)
    if (!appHashId) return log('appHashId cannot be empty')
    this.emitter.emit(eventOf(appHashId, type), payload)
  }

  /** Listens until the returned function is called. */
  on<T extends APPIPCMsgType>(appHashId: string, type: T, listener: Listener<T>): () => void {
    return this.emitter.on(eventOf(appHashId, type), listener)
  }

  /** @public */
  once<T extends APPIPCMsgType>(appHashId: string, type: T, listener: Listener<T>): () => void {
    return this.emitter.once(eventOf(appHashId, type), listener)
  }

  /** @public */
  off<T extends APPIPCMsgType>(appHashId: string, type: T, listener: Listener<T>) {
    this.emitter.off(eventOf(appHashId, type), listener)
  }
}
