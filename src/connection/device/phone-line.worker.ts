/** Runs a phone's line beside the page. */
import { startLine, type LineOrder } from './phone-line'

const obey = startLine((event) => postMessage(event, {}))
addEventListener('message', ({ data }: MessageEvent<LineOrder>) => obey(data))
