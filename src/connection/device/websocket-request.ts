/** One question to a phone over a websocket of its own: the first answer is taken, and the socket closes. */
import { errorText } from '@/base/common/error-text'
import { logFrom } from '../log'

const TIMEOUT_MS = 5000
const log = logFrom('WebsocketRequest', 'request')

export const WebsocketRequest = {
  createRequest: () => ({ request }),
}

/** Rejects without a reason when the socket fails or closes before the answer. */
async function request(address: string, question: Record<string, unknown>, timeout = TIMEOUT_MS): Promise<string> {
  log(`timeout: ${timeout}`)
  const ws = open(address)
  if (!ws) throw 'WebsocketRequest ws is null'
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise<string>((resolve, reject) => {
      timer = setTimeout(reject, timeout, 'WebsocketRequest timeout')
      ws.onopen = () => ws.send(JSON.stringify(question))
      ws.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
      ws.onclose = () => reject()
    })
  } finally {
    clearTimeout(timer)
    ws.close()
  }
}

function open(address: string): WebSocket | undefined {
  try {
    return new WebSocket(address)
  } catch (error) {
    log(errorText(error))
  }
}
