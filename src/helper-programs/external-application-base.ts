/** What every connection to a helper program has: its name and ids, its status, and the procedures that it offers. */
import { markRaw, shallowRef } from 'vue'
import { guid } from '@/base/common/random-words'
import { sleep } from '@/base/common/sleep'
import type { DeviceRecord } from '@/protocol/common/device-record'
import type { AppProcessName } from '@/protocol/common/helper-programs'
import { AppEventEmitter } from './event-emitter'

export enum ConnectionStatus {
  CONNECTED = 'CONNECTED',
  CONNECTING = 'CONNECTING',
  DISCONNECTED = 'DISCONNECTED',
}

/** The connected phone or tablet that a helper program serves. Its record fills while it is being connected. */
export interface ServedDevice {
  readonly device?: Pick<DeviceRecord, 'device_id' | 'mobileDeviceId'>
}

/** Gets the call's raw payload. Its return value, awaited, is the answer. */
export type Procedure = (payload: string) => unknown

const HELLO_MS = 1000

export class ExternalApplicationBase extends AppEventEmitter {
  /** Reactive, so that screens can follow it. */
  readonly connectionStatusRef = shallowRef(ConnectionStatus.DISCONNECTED)
  private readonly procedures = new Map<string, Procedure>()

  constructor(
    readonly appName: AppProcessName,
    readonly device?: ServedDevice,
    private readonly baseId: string = guid(),
  ) {
    super()
    // Stores hold devices, which hold their helpers, and a reactive proxy would unwrap the refs in them.
    markRaw(this)
    this.registerRPC('sayHello', async (payload) => {
      const { name } = JSON.parse(payload)
      await sleep(HELLO_MS)
      if (!name) throw new Error('Parameter error')
      return `Hello ${name}`
    })
  }

  /** Names the running program everywhere: at the hub, in its command line, in every packet. */
  get appHashId(): string {
    return this.baseId + (this.device?.device?.device_id ?? '')
  }

  get deviceId(): string | undefined {
    return this.device?.device?.mobileDeviceId
  }

  /** Offers a procedure to the program until the returned function is called. */
  registerRPC(name: string, procedure: Procedure): () => void {
    if (typeof procedure !== 'function') throw new Error('wrong method type')
    if (this.procedures.has(name)) throw new Error('method is registered')
    this.procedures.set(name, procedure)
    return () => this.removeRPC(name)
  }

  removeRPC(name: string) {
    this.procedures.delete(name)
  }

  async callbackRPC(name: string, payload: string): Promise<unknown> {
    const procedure = this.procedures.get(name)
    if (!procedure) throw new Error('method does not exist')
    return procedure(payload)
  }
}
