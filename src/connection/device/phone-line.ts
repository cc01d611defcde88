/**
 * The websocket to a phone and its heartbeat. In a page this runs in a worker, so that the phone hears of the computer in
 * time however busy the page is; see `phone-socket.ts`.
 */
export type LineOrder = { open: string } | { send: string } | { beat: string; every: number } | { close: true }
export type LineEvent = { type: 'open' | 'error' | 'close' } | { type: 'message'; text: string }

/** Returns the function that takes commands. Socket events are passed to `tell`. */
export function startLine(tell: (event: LineEvent) => void): (order: LineOrder) => void {
  let socket: WebSocket | undefined
  let heartBeatTimer: ReturnType<typeof setInterval> | undefined

  const send = (text: string) => {
    if (socket?.readyState === WebSocket.OPEN) socket.send(text)
  }

  function open(url: string) {
    socket = new WebSocket(url)
    socket.onopen = () => tell({ type: 'open' })
    socket.onerror = () => tell({ type: 'error' })
    socket.onmessage = ({ data }: MessageEvent<unknown>) => {
      if (typeof data === 'string') tell({ type: 'message', text: data })
    }
    socket.onclose = () => {
      clearInterval(heartBeatTimer)
      tell({ type: 'close' })
    }
  }

  return (order) => {
    if ('open' in order) open(order.open)
    else if ('send' in order) send(order.send)
    else if ('beat' in order) {
      clearInterval(heartBeatTimer)
      send(order.beat)
      heartBeatTimer = setInterval(send, order.every, order.beat)
    } else {
      clearInterval(heartBeatTimer)
      socket?.close()
    }
  }
}
