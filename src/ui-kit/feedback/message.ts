/**
 * `$message`: toasts. The same text doesn't come again within three seconds. Templates have it by name, scripts import
 * it from here.
 */
import type { MessageHandler } from 'element-plus/es/components/message/index.mjs'
import './message.css'

export type ToastType = 'success' | 'warning' | 'info' | 'error'

export interface Toast {
  message: string
  type?: ToastType
  /** In milliseconds. */
  duration?: number
  customClass?: string
}

const REPEAT_MS = 3000

/** The text shown last, for as long as its repeats are dropped. */
let recent: string | undefined
let forgetting: ReturnType<typeof setTimeout> | undefined

function isRepeat(text: string): boolean {
  if (text === recent) return true
  recent = text
  clearTimeout(forgetting)
  forgetting = setTimeout(() => (recent = undefined), REPEAT_MS)
  return false
}

type Shown = Pick<MessageHandler, 'close'>

/** At the window's top it would cover the heading, or the buttons that close the dialog or window. */
const PLACE = { placement: 'bottom', offset: 24 } as const

/** The toast component. It comes right after the first screen: once the network is lost, no toast could tell of it. */
export const loadControl = async () => (await import('element-plus/es/components/message/index.mjs')).ElMessage

function show(toast: Toast): Shown {
  const shown = loadControl().then((control) => control({ ...PLACE, ...toast }))
  return { close: () => void shown.then(({ close }) => close()) }
}

/** Returns the toast, so that it can be closed early; undefined when it was dropped as a repeat. */
export function $message(toast: Toast): Shown | undefined {
  return isRepeat(toast.message) ? undefined : show(toast)
}

const typed = (type: ToastType) => (message: string) => $message({ message, type })

$message.success = typed('success')
$message.warning = typed('warning')
$message.info = typed('info')
$message.error = typed('error')
/** Closes every toast. */
$message.closeAll = () => void loadControl().then((control) => control.closeAll())

/** `$soleMessage`: closes every toast and shows this one. */
export function showToast(message: string, type: ToastType = 'error', duration = 3000) {
  // In one load: of two that run at the same time the second may end first, and this toast would be closed as well.
  void loadControl().then((control) => {
    control.closeAll()
    control({ ...PLACE, message, type, duration })
  })
}
