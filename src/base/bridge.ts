/** The page's half of the page bridge: `hybridBridge`, `hybridBridgeAsync` and `addBridgeListener`. */
import { lookUp, on, send } from '@/platform/channels'
import type { BridgeAnswer, BridgeData, BridgeName, BridgeReply } from './common/bridge'

/** Which window this page is in; set by the window's start script. */
export interface PageMetaData {
  isMainWindow?: boolean
  windowCollapse?: boolean
  moduleName?: string
}

declare global {
  var __metaData: PageMetaData | undefined
}

type Callback = (value: unknown) => void

const callbacks = new Map<number, Callback>()
let calls = 0

let knownWindowId: number | undefined

/** The number of the page's window. */
export const windowId = () => (knownWindowId ??= lookUp('windowId'))

/** Calls a method of the main process. The callback gets the reply's data, or {code: -1, error, message}. */
export function hybridBridge<N extends BridgeName>(
  bridgeName: N,
  data?: BridgeData<N>,
  callback?: (answer: BridgeAnswer<N>) => void,
  isListener = false,
) {
  if (typeof bridgeName !== 'string') throw new Error('bridge参数不能为空')
  const cid = ++calls
  callbacks.set(cid, typeof callback === 'function' ? (callback as Callback) : () => {})
  const windowCtx = { ...globalThis.__metaData, id: windowId() }
  send('postMessage', { bridgeName, data, cid, isListener, windowCtx })
}

/** The callback is called for every reply, for the rest of the page's life. */
export function addBridgeListener<N extends BridgeName>(
  bridgeName: N,
  data: BridgeData<N>,
  callback: (answer: BridgeAnswer<N>) => void,
) {
  hybridBridge(bridgeName, data, callback, true)
}

export function hybridBridgeAsync<N extends BridgeName>(bridgeName: N, data?: BridgeData<N>): Promise<BridgeAnswer<N>> {
  return new Promise((resolve, reject) => {
    hybridBridge(bridgeName, data, (answer) => {
      const failure = answer as { code?: unknown; error?: unknown } | undefined
      if (failure?.code === -1) reject(failure.error)
      else resolve(answer)
    })
  })
}

on('receiveMessage', (reply: BridgeReply) => {
  if (!(reply.cid >= 1)) throw new Error(reply.error?.message ?? 'message format error')
  const callback = callbacks.get(reply.cid)
  if (!callback) throw new Error(`Invalid callback id: ${JSON.stringify(reply)}`)
  callback(reply.error ?? reply.data)
  if (!reply.isListener) callbacks.delete(reply.cid)
})
