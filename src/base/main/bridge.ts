/** The main process's half of the page bridge: finds the handler of each request and sends its replies to the page. */
import type { BridgeMethods, BridgeReply, BridgeRequest } from '../common/bridge'
import { answerAtStart, on, type PageHandle } from '@/platform/main/channels'
import { errorText } from '../common/error-text'

/** Answers a page; a listener's handler may call it any number of times. */
export type BridgeAnswerer<T> = (result?: T) => void

type DataOf<F> = F extends (data: infer D) => unknown ? D : undefined
type AnswerOf<F> = F extends (...args: never[]) => infer R ? R : never

/** What one module offers: a method's bare name to its handler. */
export type BridgeHandlers<M extends string> = {
  [K in keyof BridgeMethods as K extends `${M}/${infer Method}` ? Method : never]?: (
    data: DataOf<BridgeMethods[K]>,
    reply: BridgeAnswerer<AnswerOf<BridgeMethods[K]>>,
    sender: PageHandle,
  ) => unknown
}

type AnyHandler = (data: unknown, reply: BridgeAnswerer<unknown>, sender: PageHandle) => unknown

const bridges = new Map<string, Map<string, AnyHandler>>()

export function addBridges<M extends string>(module: M, handlers: BridgeHandlers<M>) {
  const known = bridges.get(module) ?? new Map()
  for (const [name, handler] of Object.entries(handlers)) known.set(name, handler as AnyHandler)
  bridges.set(module, known)
}

/** Modules whose code isn't loaded yet, or is being loaded. */
const lazyBridges = new Map<string, () => Promise<void>>()

/** Offers a module whose code is loaded with its first call. Calls that come meanwhile wait, and keep their order. */
export function addLazyBridges<M extends string>(module: M, load: () => Promise<BridgeHandlers<M>>) {
  let loading: Promise<void> | undefined
  const add = (handlers: BridgeHandlers<M>) => {
    addBridges(module, handlers)
    lazyBridges.delete(module)
  }
  lazyBridges.set(module, () => (loading ??= load().then(add)))
}

/** A handler's result is only sent while `isReplyWanted` says so: that is, while the main window is open. */
export function initBridgeListener(isReplyWanted: () => boolean) {
  __log.info('初始化bridge')
  answerAtStart('windowId', ({ id }) => id)
  on('postMessage', (sender, request) => void dispatch(sender, request, isReplyWanted))
}

async function dispatch(sender: PageHandle, request: BridgeRequest, isReplyWanted: () => boolean) {
  const { bridgeName, data, cid, isListener } = request
  if (!bridgeName) {
    console.warn('参数不合法')
    return
  }
  const { documentId } = sender
  const send = (result: Pick<BridgeReply, 'data' | 'error'>) => {
    if (sender.isDestroyed()) __log.error(`sender is destroyed ${bridgeName}, return`)
    // A reloaded page counts its calls from 1 again, and would take this reply for another call's.
    else if (sender.documentId === documentId) sender.send('receiveMessage', { bridgeName, cid, isListener, ...result })
  }
  const reply = (result?: unknown) => {
    if (isReplyWanted()) send({ data: result })
  }
  try {
    const parts = bridgeName.split('/')
    const [module = '', method = ''] = parts.length === 1 ? ['common', ...parts] : parts
    const load = lazyBridges.get(module)
    if (load) await load()
    const handler = findHandler(module, method)
    if (!handler) return
    if (method !== 'runDataBaseMethod') __log.info(`postmessage: + ${module}  ${method}`)
    await handler(data, reply, sender)
  } catch (error) {
    __log.error('出错了:', error)
    send({ error: { code: -1, error, message: errorText(error) } })
  }
}

function findHandler(module: string, method: string): AnyHandler | undefined {
  const handlers = bridges.get(module)
  const handler = handlers?.get(method)
  if (!handlers) console.warn(`无${module}对应的处理模块, 请补充`)
  else if (!handler) console.warn(`${module}下无${method}对应的处理函数, 请补充`)
  return handler
}
