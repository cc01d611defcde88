/**
 * `CallableDialog`: a dialog that is opened by a function call, which resolves with the user's answer. It is mounted once
 * and reused. The confirm dialog and the choice of a mirrored device are built on it.
 */
import { createApp, nextTick, ref, shallowRef, type Component, type ShallowRef, type VNode } from 'vue'
import type { TextKey } from '@/base/texts'

export type Outcome = 'confirm' | 'cancel' | 'close'
export type Answer = (outcome: Outcome) => void

export interface DialogOptions {
  title: string
  /** Null for no line at all. */
  message: string | VNode | null
  width: string
  /** Gets every outcome in place of the call's promise, which then never settles. */
  callback?: Answer
  confirmText: TextKey
  cancelText: TextKey
  showCancel: boolean
  showConfirm: boolean
  showClose: boolean
  /** Dims the window behind the dialog. */
  modal: boolean
  closeAfterConfirm: boolean
  /** The Enter key confirms. */
  enterConfirm: boolean
  /** The device that the dialog is about. */
  mobileDeviceId?: string
}

export const defaultOptions: DialogOptions = {
  title: '',
  message: '',
  width: '300px',
  confirmText: 'home.que-ding',
  cancelText: 'home.qu-xiao',
  showCancel: true,
  showConfirm: true,
  showClose: false,
  modal: true,
  closeAfterConfirm: true,
  enterConfirm: false,
}

type Open<Options> = (wanted: Partial<Options> | string, answer?: Answer) => Promise<'confirm'>

/** What callers see of a dialog: the function that opens it, with the shortcuts that all such dialogs have. */
export function callsOf<Options extends DialogOptions>(dialog: CallableDialog<Options>, open: Open<Options>) {
  const openWith = (base: Partial<DialogOptions>, options?: Partial<Options>) =>
    open({ ...base, ...options } as Partial<Options>)
  return Object.assign(open, {
    /** Shows a message without a question. */
    notice: (title: string, message: string, options?: Partial<Options>) =>
      openWith({ title, message, showCancel: false, confirmText: 'home.bingo' }, options),
    confirm: (title: string, message?: string | VNode, options?: Partial<Options>) =>
      openWith({ title, message: message || null }, options),
    close: () => dialog.close(),
    disconnectAutoClose: (mobileDeviceId: string) => dialog.disconnectAutoClose(mobileDeviceId),
    isShow: () => dialog.visible.value,
  })
}

export class CallableDialog<Options extends DialogOptions = DialogOptions> {
  readonly visible = ref(false)
  readonly options: ShallowRef<Options>
  private readonly view: Component
  private readonly defaults: Options
  private isMounted = false
  /** Tells the caller what the user chose. Undefined while no question is open. */
  private listener: Answer | undefined

  /** The view gets the dialog as its property `dialog`. */
  constructor(view: Component, defaults: Options) {
    this.view = view
    this.defaults = defaults
    this.options = shallowRef(defaults)
  }

  /**
   * Resolves when the user confirms, and rejects with "cancel" or "close". A string argument is the message. A question
   * that is still open gives way, and its caller hears "close".
   */
  open(wanted: Partial<Options> | string, answer?: Answer): Promise<'confirm'> {
    const given = typeof wanted === 'string' ? { message: wanted } : wanted
    const present = Object.entries(given).filter(([, value]) => value !== undefined)
    const options: Options = { ...this.defaults, ...Object.fromEntries(present) }
    const { promise, resolve, reject } = Promise.withResolvers<'confirm'>()
    // Callers with a callback don't look at the promise.
    promise.catch(() => {})
    const settle = (outcome: Outcome) => {
      answer?.(outcome)
      if (outcome === 'confirm') resolve(outcome)
      else reject(outcome)
    }
    this.mount()
    const earlier = this.listener
    this.hide()
    this.options.value = options
    const listener = options.callback ?? settle
    this.listener = listener
    void nextTick(() => (this.visible.value = this.listener === listener))
    earlier?.('close')
    return promise
  }

  private mount() {
    if (this.isMounted) return
    this.isMounted = true
    createApp(this.view, { dialog: this }).mount(document.createElement('div'))
  }

  confirm() {
    if (this.options.value.closeAfterConfirm) this.leave('confirm')
    else this.listener?.('confirm')
  }

  cancel() {
    this.leave('cancel')
  }

  /** The close icon, or the program itself. */
  close() {
    this.leave('close')
  }

  private leave(outcome: Outcome) {
    const listener = this.listener
    this.hide()
    listener?.(outcome)
  }

  private hide() {
    this.visible.value = false
    this.listener = undefined
  }

  /** The device has gone: closes the dialog that was opened for it. */
  disconnectAutoClose(mobileDeviceId: string) {
    if (this.options.value.mobileDeviceId === mobileDeviceId) this.close()
  }
}
