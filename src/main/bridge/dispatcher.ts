/** The main process's half of the page bridge: finds the handler of each request and sends its replies to the page. */
import type { BridgeMethods, BridgeReply, BridgeRequest } from '@/base/common/bridge'
import { answerAtStart, on, type PageHandle } from '@/platform/main/channels'
import { openMainWindow } from '../globals'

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

export function initBridgeListener() {
  __log.info('初始化bridge')
  answerAtStart('windowId', ({ id }) => id)
  on('postMessage', dispatch)
}

function dispatch(sender: PageHandle, { bridgeName, data, cid, isListener }: BridgeRequest) {
  if (!bridgeName) {
    console.warn('参数不合法')
    return
  }
  const parts = bridgeName.split('/')
  const [module = '', method = ''] = parts.length === 1 ? ['common', ...parts] : parts
  const handlers = bridges.get(module)
  if (!handlers) {
    console.warn(`无${module}对应的处理模块, 请补充`)
    return
  }
  const handler = handlers.get(method)
  if (!handler) {
    console.warn(`${module}下无${method}对应的处理函数, 请补充`)
    return
  }
  if (method !== 'runDataBaseMethod') __log.info(`postmessage: + ${module}  ${method}`)

  const { documentId } = sender
  const send = (result: Pick<BridgeReply, 'data' | 'error'>) => {
    if (sender.isDestroyed()) __log.error(`sender is destroyed ${bridgeName}, return`)
    // A page that was loaded anew counts its calls from 1 again and would take this reply for another one's.
    else if (sender.documentId === documentId) sender.send('receiveMessage', { bridgeName, cid, isListener, ...result })
  }
  const reply = (result?: unknown) => {
    if (openMainWindow()) send({ data: result })
  }
  try {
    handler(data, reply, sender)
  } catch (error) {
    __log.error('出错了:', error)
    send({ error: { code: -1, error, message: error instanceof Error ? error.message : String(error) } })
  }
}
