/** The phone's mirror service for browsers: it plays a clip as its screen, and takes input and dropped files. */
import { readFileSync } from 'node:fs'
import type { WebSocket } from 'ws'
import type { PhoneRequest, Reply } from './routes.ts'
import type { PhoneBehaviour, PhoneFacts } from './state.ts'

const ROUTES = ['/pc_file_manager/drop_files_info', '/upload/web_drop_file_to_phone']

/** The clip has 15 frames and one key frame a second. Each frame begins with an access unit delimiter. */
const FRAME_MS = 1000 / 15
const DELIMITER = Buffer.of(0, 0, 0, 1, 9)

export const answerMirrorRequest = ({ path }: PhoneRequest): Reply => ({ status: ROUTES.includes(path) ? 200 : 404 })

export function clipFrames(): Buffer[] {
  const frames: Buffer[] = []
  for (let rest = readFileSync(new URL('screen.h264', import.meta.url)); rest.length;) {
    const next = rest.indexOf(DELIMITER, 1)
    frames.push(next < 0 ? rest : rest.subarray(0, next))
    rest = rest.subarray(frames.at(-1)!.length)
  }
  return frames
}

const START_CODE = '\0\0\x01'
/** How the units begin that describe the stream. A phone sends them once, and again only when its picture changes size. */
const PARAMETERS = /^[\x67\x68]/

function withoutParameters(frame: Buffer): Buffer {
  const units = frame.toString('latin1').split(START_CODE)
  return Buffer.from(units.filter((unit) => !PARAMETERS.test(unit)).join(START_CODE), 'latin1')
}

interface MirroredPhone {
  facts: PhoneFacts
  behaviour: PhoneBehaviour
}

export class MirrorSockets {
  readonly screens = new Set<WebSocket>()
  readonly controls = new Set<WebSocket>()
  /** While nothing moves on its screen, a phone sends no frames. */
  isStill = false

  accept(socket: WebSocket, path: string, { facts, behaviour }: MirroredPhone) {
    const sockets = path === '/mirror/screen' ? this.screens : this.controls
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
    socket.on('message', (data) => String(data).startsWith('SCREEN_START:') && this.play(socket, facts, behaviour))
  }

  /** The phone's user stops the files that are coming in. */
  cancelUpload() {
    for (const socket of this.controls) socket.send('PC_TO_PHONE_UPLOAD_FILE_CHNCEL:{}')
  }

  private play(socket: WebSocket, { baseInfo }: PhoneFacts, behaviour: PhoneBehaviour) {
    const size = { video_width: baseInfo.widthPixels, video_height: baseInfo.heightPixels }
    socket.send(`DEVICE_INFO:${JSON.stringify(size)}`)
    const frames = clipFrames()
    const later = frames.map(withoutParameters)
    let sent = 0
    const next = () => (sent ? later[sent++ % later.length]! : frames[sent++]!)
    const timer = setInterval(() => this.isStill || behaviour.silent || socket.send(next()), FRAME_MS)
    socket.on('close', () => clearInterval(timer))
  }
}
