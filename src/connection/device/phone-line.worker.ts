/** Runs a phone's websocket and heartbeat in a worker. */
import { startLine, type LineOrder } from './phone-line'

const obey = startLine((event) => postMessage(event, {}))
addEventListener('message', ({ data }: MessageEvent<LineOrder>) => obey(data))
