/**
 * The page's one channel for notes data. Each request names a route of the notes cloud and a method of the notes
 * database: the desktop build has the database answer where it can, the web build always asks the cloud.
 */
import { getProxyServer, isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { ApiBase, type ApiRequest } from '@/data/api-base'
import { ApiConfig } from '@/data/api-config'
import { PROXY_ENUM } from '@/data/common/address-tables'
import { apiModuleEnum } from '@/data/common/database-calls'
import { QNoteServerKesfel } from '@/data/reply-cipher'
import type { ArgumentOf, NoteMethodName, ResultOf } from '../common/database-methods'

class NoteApiClient extends ApiBase {
  override module = apiModuleEnum.NOTE_MODULE

  /** A local write that fails rejects with its message; a local read that fails resolves with undefined. */
  override async requestBranch<T>(request: ApiRequest): Promise<T> {
    if (!isWeb && request.sync === true) {
      return super.requestBranch<T>(request).catch((failure: unknown) => {
        throw new Error(errorText(failure))
      })
    }
    if (!request.encrypt) return super.requestBranch(request)
    const data = { wbq_param: QNoteServerKesfel.encrypt(JSON.stringify(request.data)).data }
    return super.requestBranch({ ...request, data })
  }
}

/** The desktop build reaches the notes cloud through the gateway, the web build through its own host. */
const gatewayAddress = `${ApiConfig.getInstance().currentRuntimeConfig.gatewayServer}/${PROXY_ENUM.NOTE_PROXY}`

export const noteApiClient = new NoteApiClient(getProxyServer(gatewayAddress, 'note-api'))

if (isWeb) Object.assign(globalThis, { QNoteServerKesfel })

export interface Route {
  url: string
  encrypt?: boolean
}

export const plain = (url: string): Route => ({ url })
export const encrypted = (url: string): Route => ({ url, encrypt: true })

/** Asks the cloud in both builds. Resolves with undefined when the login has expired. */
export const askCloud = <T>(route: Route, data: unknown) =>
  noteApiClient.requestBranch<T | undefined>({ ...route, method: 'POST', data })

/**
 * Asks the database, or in the web build the cloud; without a route the operation is for the desktop only. The data may
 * hold further fields for the cloud.
 */
export function ask<N extends NoteMethodName, Data extends ArgumentOf<N> | object>(
  syncName: N,
  data: Data & (undefined extends ArgumentOf<N> ? unknown : ArgumentOf<N>),
  route = plain(''),
) {
  return noteApiClient.requestBranch<ResultOf<N> | undefined>({ ...route, method: 'POST', data, sync: true, syncName })
}

/** The login has expired, or the database could not be read, as when another program holds it locked. */
export class NoAnswer extends Error {
  constructor() {
    super('The notes could not be read')
  }
}

/** For callers that must not take a failed read for an empty answer. Rejects with `NoAnswer`. */
export async function answered<T>(request: Promise<T | undefined>): Promise<T> {
  const reply = await request
  if (reply === undefined) throw new NoAnswer()
  return reply
}

/**
 * The cloud has refused the request, and changed nothing. After any other failure it may have carried the request out:
 * then only the answer was lost.
 */
export const isRefusal = (failure: unknown) => typeof (failure as { code?: unknown } | undefined)?.code === 'number'

/** Neither the cloud nor this program has refused: the network has failed. */
export const isOffline = (failure: unknown) => isWeb && !isRefusal(failure) && !(failure instanceof Error)
