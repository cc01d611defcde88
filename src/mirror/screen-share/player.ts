/** Plays the phone's H.264 frames in a video element, each as soon as it arrives. */
import JMuxer from 'jmuxer'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { joinFrame, unitsOf, UnitType, type Unit } from './h264'

/** No longer than a frame of the fastest phone, so that playing is always quicker than arriving and no delay builds up. */
const FRAME_MS = 16
/** A picture that is further behind, as after a time in a hidden tab, jumps to the newest frame. */
const MAX_DELAY_MS = 200
/** Many times what the first picture takes. */
const FIRST_PICTURE_MS = 2000

/** The library's published types lack this method. */
type Muxer = JMuxer & { releaseBuffer(): void }

type Parameters = ReadonlyMap<UnitType, Unit>

/** iPhones have only `ManagedMediaSource`, which the muxer takes as well. */
const { ManagedMediaSource } = globalThis as { ManagedMediaSource?: typeof MediaSource }

export const isSupported = () =>
  Boolean((globalThis.MediaSource ?? ManagedMediaSource)?.isTypeSupported('video/mp4; codecs="avc1.42E01E"'))

export class Player {
  private readonly video: HTMLVideoElement
  /** Absent until a key frame has come: nothing before it can be decoded. */
  private muxer: Muxer | undefined
  /** The frames that came before the muxer was ready; it would drop them. */
  private waiting: Uint8Array[] | undefined
  /** A phone sends these once, and again only when its picture changes size. */
  private parameters: Parameters = new Map()
  /** Those with which a picture was last shown: others may have been noise. */
  private proven?: Parameters
  /** When the muxer got its first frame. */
  private begun = 0

  constructor(video: HTMLVideoElement) {
    this.video = video
  }

  /** Takes one message of the phone: a whole frame, its parameters, or both. */
  feed(message: Uint8Array) {
    if (this.video.error) this.recover(this.video.error.message)
    else if (this.video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) this.proven = this.parameters
    else if (this.isBlank()) this.recover('its parameters give no picture')
    const units = unitsOf(message)
    const pictures = units.filter(({ type }) => type <= UnitType.KEY_PICTURE)
    for (const unit of units) if (!pictures.includes(unit)) this.keepParameters(unit)
    if (!pictures.length) return

    if (this.muxer) return this.play(joinFrame(pictures))
    const sequence = this.parameters.get(UnitType.SEQUENCE_PARAMETERS)
    const picture = this.parameters.get(UnitType.PICTURE_PARAMETERS)
    if (sequence && picture && pictures[0]!.type === UnitType.KEY_PICTURE) {
      this.begin(joinFrame([sequence, picture, ...pictures]))
    }
  }

  /** Empties the video element. Playing begins again with the next key frame. */
  stop() {
    this.muxer?.destroy()
    this.muxer = this.waiting = undefined
    this.video.removeAttribute('src')
    // A managed source has an element of its own.
    this.video.replaceChildren()
    this.video.load()
  }

  private keepParameters(unit: Unit) {
    if (String(this.parameters.get(unit.type)?.bytes) === String(unit.bytes)) return
    this.parameters = new Map(this.parameters).set(unit.type, unit)
    // A muxer keeps its first parameters for good.
    if (this.muxer) this.stop()
  }

  /** The browser takes bogus parameters without an error. */
  private isBlank(): boolean {
    const isUntried = this.proven !== undefined && this.proven !== this.parameters
    return this.muxer !== undefined && isUntried && performance.now() - this.begun > FIRST_PICTURE_MS
  }

  private begin(keyFrame: Uint8Array) {
    this.begun = performance.now()
    this.waiting = [keyFrame]
    this.muxer = new JMuxer({
      node: this.video,
      mode: 'video',
      flushingTime: 0,
      maxDelay: MAX_DELAY_MS,
      onReady: (_isReset?: boolean, source?: MediaSource) => {
        const frames = this.waiting ?? []
        this.waiting = undefined
        for (const frame of frames) this.play(frame)
        // A frame that finds the browser busy is held until the next one, and a still screen sends no next one.
        source?.sourceBuffers[0]?.addEventListener('updateend', () => this.muxer?.releaseBuffer())
      },
      // The muxer goes on working after this call, and must not be destroyed under its feet.
      onError: (error) => queueMicrotask(() => this.recover(JSON.stringify(error))),
    }) as Muxer
  }

  private play(video: Uint8Array) {
    if (this.waiting) return void this.waiting.push(video)
    try {
      this.muxer?.feed({ video, duration: FRAME_MS })
    } catch (error) {
      this.recover(errorText(error))
    }
  }

  private recover(cause: string) {
    commonLog(`[screenShare] The video can't be played, and waits for a key frame: ${cause}`, 'error')
    this.stop()
    // The new ones may be right after all, and have their turn again if the old ones fail.
    if (this.proven) [this.parameters, this.proven] = [this.proven, this.parameters]
  }
}
