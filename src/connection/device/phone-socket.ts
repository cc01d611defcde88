/** The page's handle on the websocket to one phone, which runs in a worker. */
import { startLine, type LineEvent, type LineOrder } from './phone-line'
// oxlint-disable-next-line import/default -- the bundler makes it
import PhoneLineWorker from './phone-line.worker?worker&inline'

export class PhoneSocket {
  onopen?: () => void
  onerror?: () => void
  onclose?: () => void
  onmessage?: (text: string) => void
  /** For others than the socket's owner, who has the handlers above and removes them before it closes the socket. */
  readonly listeners = { close: [] as (() => void)[], error: [] as (() => void)[] }
  private readonly order: (order: LineOrder) => void
  private worker?: Worker

  /** Throws when the address is invalid. */
  constructor(url: string) {
    const address = new URL(url).href
    this.order = this.connect()
    this.order({ open: address })
  }

  send(text: string) {
    this.order({ send: text })
  }

  /** Sends the text now and then at every interval, until the socket closes. */
  beat(text: string, every: number) {
    this.order({ beat: text, every })
  }

  close() {
    this.order({ close: true })
  }

  private connect() {
    const hear = (event: LineEvent) => this.hear(event)
    if (typeof Worker === 'undefined') return startLine(hear)
    const worker = new PhoneLineWorker()
    this.worker = worker
    worker.onmessage = ({ data }: MessageEvent<LineEvent>) => hear(data)
    return (order: LineOrder) => worker.postMessage(order, [])
  }

  private hear(event: LineEvent) {
    if (event.type === 'message') return this.onmessage?.(event.text)
    if (event.type === 'open') return this.onopen?.()
    if (event.type === 'error') this.onerror?.()
    else {
      // No event follows the close, so the worker can go.
      this.worker?.terminate()
      this.onclose?.()
    }
    for (const listener of this.listeners[event.type]) listener()
  }
}
