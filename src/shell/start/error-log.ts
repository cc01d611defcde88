/** Errors that nobody catches end in the log; the page goes on. */
import type { App } from 'vue'
import { commonLog } from '@/base/common/log'

/** The browser's harmless notice that a layout took one more round. */
const LAYOUT_NOTICE = /^ResizeObserver loop/

/** For the time before there is a view; `logErrors` takes over from it. */
export function logStartErrors() {
  window.onerror = (message, source, line, column) => {
    commonLog(`捕获到全局异常：${message},${source},${line},${column}`)
  }
  window.addEventListener('unhandledrejection', ({ reason }) => commonLog(`uncaughtException:${reason}`, 'error'))
}

export function logErrors(app: App) {
  app.config.errorHandler = (error) => {
    commonLog(error instanceof Error ? `${error.message}\n${error.stack}` : error)
  }
  window.onerror = (message, source, line, column) => {
    if (!LAYOUT_NOTICE.test(String(message))) commonLog(`窗体异常${message},${source},${line},${column}`)
  }
}
