/** A page's logger: its lines are written by the main process. */
import { send } from '@/platform/channels'
import { messageText, type Logger, type PageLogLine } from './common/log'

export interface RenderLogOptions {
  moduleName?: string
  encrypt?: boolean
}

/** Lines logged in the same tick are sent together. */
let waiting: PageLogLine[] = []

export function initRenderLog({ moduleName = 'render', encrypt = false }: RenderLogOptions = {}): Logger {
  const write = (level: PageLogLine['level'], message: unknown, values: unknown[]) => {
    if (!waiting.length) queueMicrotask(handOver)
    waiting.push({ name: moduleName, encrypt, level, message: messageText(message, values) })
  }
  return {
    info: (message, ...values) => write('info', message, values),
    error: (message, ...values) => write('error', message, values),
  }
}

function handOver() {
  send('pageLog', waiting)
  waiting = []
}
