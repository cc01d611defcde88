/** One session with the phone's mirror service: the socket that brings the video, and the one that takes the input. */
import { getJsonParse } from '@/base/common/json'
import { PORTS } from '@/base/common/ports'
import type { TextKey } from '@/base/texts'
import { Player } from './player'

const SCREEN_START =
  'SCREEN_START:{"max_size":1920,"bit_rate":1080, "split_frame":false,"no_audio":true,"mime_type":"video/avc","support_drag":true,"image_quality":1}'
const UPLOAD_CANCELLED = 'PC_TO_PHONE_UPLOAD_FILE_CHNCEL'

/** In ms. */
export const SESSION_TIMES = {
  /** A phone sends nothing while its screen is still. After this silence it is asked whether it is there. */
  silence: 10_000,
  answer: 5000,
}

export interface SessionListener {
  /** The video's size in phone pixels, at the start and whenever it changes. */
  onSize(width: number, height: number): void
  onUploadCancelled(): void
  /** The phone has ended the session; or it couldn't be reached or has vanished, which the text says. */
  onEnd(failure?: TextKey): void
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
  let silence: ReturnType<typeof setTimeout> | undefined

  screen.binaryType = 'arraybuffer'
  screen.onopen = () => {
    wasReached = true
    screen.send(SCREEN_START)
  }
  screen.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    awaitSign()
    if (typeof data !== 'string') player.feed(new Uint8Array(data))
    else if (data.includes('DEVICE_INFO')) takeSize(data)
  }
  screen.onclose = ({ wasClean }) => end(wasClean)
  control.onmessage = ({ data }) => String(data).includes(UPLOAD_CANCELLED) && listener.onUploadCancelled()

  awaitSign()

  function awaitSign() {
    clearTimeout(silence)
    silence = setTimeout(() => void checkPhone(), SESSION_TIMES.silence)
  }

  /** The sockets to a phone that has left the network without closing them stay open for many minutes. */
  async function checkPhone() {
    const asked = silence
    const isThere = await answers(address)
    // The phone has sent something meanwhile, or the session is closed.
    if (asked !== silence) return
    if (isThere) awaitSign()
    else end(false)
  }

  function end(isByPhone: boolean) {
    if (!wasReached) listener.onEnd('home.mirror-start-failed')
    else listener.onEnd(isByPhone ? undefined : 'home.mirror-ended')
  }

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
      clearTimeout(silence)
      silence = undefined
      for (const socket of [screen, control]) {
        socket.onopen = socket.onmessage = socket.onclose = null
        socket.close()
      }
      player.stop()
    },
  }
}

/** Any answer will do, even a refusal. */
async function answers(address: string): Promise<boolean> {
  const signal = AbortSignal.timeout(SESSION_TIMES.answer)
  const request = fetch(`http://${address}:${PORTS.phoneScreenShare}/`, { mode: 'no-cors', cache: 'no-store', signal })
  return request.then(
    () => true,
    () => false,
  )
}
