/** One session with the phone's mirror service: the socket that brings the video, and the one that takes the input. */
import { getJsonParse } from '@/base/common/json'
import { PORTS } from '@/base/common/ports'
import { Player } from './player'

const SCREEN_START =
  'SCREEN_START:{"max_size":1920,"bit_rate":1080, "split_frame":false,"no_audio":true,"mime_type":"video/avc","support_drag":true,"image_quality":1}'
const UPLOAD_CANCELLED = 'PC_TO_PHONE_UPLOAD_FILE_CHNCEL'

export interface SessionListener {
  /** The video's size in phone pixels, at the start and whenever it changes. */
  onSize(width: number, height: number): void
  onUploadCancelled(): void
  /** The phone has ended the session, or couldn't be reached. */
  onEnd(wasReached: boolean): void
}

export interface Session {
  /** Drops the message unless the control socket is open. */
  controlSend(text: string): void
  /** The listener hears nothing after this, so that a late event can't end the next session. */
  close(): void
}

/** Throws when `address` is no host. */
export function openSession(address: string, video: HTMLVideoElement, listener: SessionListener): Session {
  const open = (name: string) => new WebSocket(`ws://${address}:${PORTS.phoneScreenShare}/mirror/${name}`)
  const screen = open('screen')
  const control = open('control')
  const player = new Player(video)
  let wasReached = false

  screen.binaryType = 'arraybuffer'
  screen.onopen = () => {
    wasReached = true
    screen.send(SCREEN_START)
  }
  screen.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data !== 'string') player.feed(new Uint8Array(data))
    else if (data.includes('DEVICE_INFO')) takeSize(data)
  }
  screen.onclose = () => listener.onEnd(wasReached)
  control.onmessage = ({ data }) => String(data).includes(UPLOAD_CANCELLED) && listener.onUploadCancelled()

  function takeSize(text: string) {
    const info = getJsonParse(text.slice(text.indexOf('{'))) as Record<string, unknown>
    const [width, height] = [Number(info.video_width), Number(info.video_height)]
    if (width > 0 && height > 0) listener.onSize(width, height)
  }

  return {
    controlSend(text) {
      if (control.readyState === WebSocket.OPEN) control.send(text)
    },
    close() {
      for (const socket of [screen, control]) {
        socket.onopen = socket.onmessage = socket.onclose = null
        socket.close()
      }
      player.stop()
    },
  }
}
