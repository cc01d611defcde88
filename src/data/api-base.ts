/**
 * The base of every module of data calls. A call names both a server's route and a local database operation, and
 * `requestBranch` decides who answers it: the web build always asks the server, the desktop build has the operations
 * marked `sync` run in the main process.
 */
import { commonLog } from '@/base/common/log'
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import type { BridgeName } from '@/base/common/bridge'
import { ApiHttpClient, type ServerRequest } from './api-http-client'
import { apiModuleEnum } from './common/database-calls'
import { upgradeAddress } from './common/room-addresses'

export interface ApiRequest extends ServerRequest {
  /** The operation is local in the desktop build. */
  sync?: boolean
  /** The database operation's name. */
  syncName?: string
  /** "caldav" means the outside calendars' operations. */
  type?: string
  /** For the notes' client, which encrypts the data before the call. */
  encrypt?: boolean
  optimize?: boolean
}

type LocalOperations = Record<string, unknown>

const BRIDGE_NAMES: Partial<Record<apiModuleEnum, Extract<BridgeName, `${string}runDataBaseMethod`>>> = {
  [apiModuleEnum.FRAMEWORK_MODULE]: 'runDataBaseMethod',
  [apiModuleEnum.NOTE_MODULE]: 'note/runDataBaseMethod',
  [apiModuleEnum.CALENDAR_MODULE]: 'calendar/runDataBaseMethod',
  [apiModuleEnum.ALBUM_MODULE]: 'album/runDataBaseMethod',
}

export class ApiBase {
  readonly baseURL: string
  httpReq!: ApiHttpClient
  /** Whose database answers the local calls; set by the owner. */
  module?: apiModuleEnum
  /** These functions answer the local calls of an instance that has no module. */
  syncFns: LocalOperations = {}

  constructor(baseURL = upgradeAddress()) {
    this.baseURL = baseURL
    this.init()
  }

  init() {
    this.httpReq ??= new ApiHttpClient(this.baseURL)
  }

  /**
   * A server call rejects as `ApiHttpClient.request` does. A local call resolves with undefined when the operation
   * fails or doesn't exist; the reason is in the main process's log.
   */
  requestBranch<T>(options: ApiRequest): Promise<T> {
    if (isWeb || options.sync !== true) return this.httpReq.request<T>(options)
    return this.module ? this.callDatabase<T>(this.module, options) : this.handleDatabase<T>(options)
  }

  private async callDatabase<T>(module: apiModuleEnum, { syncName, data, type }: ApiRequest): Promise<T> {
    const bridgeName = BRIDGE_NAMES[module]
    if (!bridgeName) throw new Error(`The module "${module}" has no database`)
    globalThis._log?.info(`bridgeName:${bridgeName}, module:${module}, syncName:${syncName}`)
    const call = { methodName: syncName, data: JSON.stringify(data), type }
    return (await hybridBridgeAsync(bridgeName, call)) as T
  }

  /** Runs the injected function with the operation's name. Undefined when there is none. */
  async handleDatabase<T>({ syncName, data }: ApiRequest): Promise<T> {
    const operation = syncName === undefined ? undefined : this.syncFns[syncName]
    if (typeof operation !== 'function') return undefined as T
    try {
      return await operation(data)
    } catch (error) {
      commonLog(`handleDatabase  error:${error}`)
      throw error
    }
  }

  /** Adds members to this instance. @public */
  extends(members: object) {
    Object.assign(this, members)
  }

  injectSyncFns(operations: unknown) {
    const isObject = (typeof operations === 'object' && operations !== null) || typeof operations === 'function'
    if (isObject) this.syncFns = operations as LocalOperations
  }
}
