/**
 * The page bridge: a page names a method of the main process ("module/method", or a bare name for module "common") and
 * gets one reply, or many as a listener. Features add their methods to the table beside the handlers:
 *
 *     declare module '@/base/common/bridge' {
 *       interface BridgeMethods { 'common/getPing': (data: { ip: string }) => { res: 'OK' | 'FAILED' } }
 *     }
 */

/** Maps "module/method" to a function type: the data that a page sends, and the reply that it gets. */
export interface BridgeMethods {}

export interface BridgeRequest {
  bridgeName: string
  data?: unknown
  cid: number
  isListener: boolean
  windowCtx: Record<string, unknown>
}

export interface BridgeError {
  code: -1
  error: unknown
  message: string
}

export interface BridgeReply {
  bridgeName: string
  cid: number
  isListener: boolean
  data?: unknown
  error?: BridgeError
}

type Bare<K> = K extends `common/${infer Method}` ? Method : never
/** A method's name as a page may write it. */
export type BridgeName = keyof BridgeMethods | Bare<keyof BridgeMethods>
type Full<N> = N extends keyof BridgeMethods ? N : `common/${N & string}` & keyof BridgeMethods
export type BridgeData<N extends BridgeName> = BridgeMethods[Full<N>] extends (data: infer D) => unknown ? D : undefined
export type BridgeAnswer<N extends BridgeName> = BridgeMethods[Full<N>] extends (...args: never[]) => infer R
  ? R
  : never

declare module '@/platform/common/channels' {
  interface ToMain {
    postMessage: (request: BridgeRequest) => void
  }
  interface ToPage {
    receiveMessage: (reply: BridgeReply) => void
  }
  interface Lookups {
    /** The number of the window that shows the page. */
    windowId: () => number
  }
}
