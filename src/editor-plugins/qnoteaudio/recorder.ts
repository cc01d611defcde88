/** Records the microphone to MP3. */
// The bundler gives the address of the built worklet.
// eslint-disable-next-line import/default
import workletAddress from './microphone-worklet?worker&url'
import type { Mp3Encoder } from './mp3-encoder'

const SAMPLE_RATE = 16_000

export enum RecorderState {
  Closed = 0,
  Recording = 1,
  Paused = 2,
}

export async function hasAudioInput(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => undefined)
  return Boolean(devices?.some(({ kind }) => kind === 'audioinput'))
}

/** One instance serves one recording. */
export class AudioRecorderAdapter {
  private state = RecorderState.Closed
  private isDone = false
  private stream?: MediaStream
  private context?: AudioContext
  private tap?: AudioWorkletNode
  private encoder?: Mp3Encoder

  /** `onMicrophoneLost` is called when the microphone in use is unplugged or taken away. */
  constructor(private readonly onMicrophoneLost: () => void) {}

  getState() {
    return this.state
  }

  /** Asks for the microphone and starts. After a failure the caller must call `close`. */
  async openRec() {
    this.encoder = await (await import('./mp3-encoder')).createMp3Encoder(SAMPLE_RATE)
    if (this.isDone) return
    this.context = new AudioContext({ sampleRate: SAMPLE_RATE })
    await this.context.audioWorklet.addModule(workletAddress)
    if (this.isDone) return
    const mono = { numberOfOutputs: 0, channelCount: 1, channelCountMode: 'explicit' } as const
    this.tap = new AudioWorkletNode(this.context, 'microphone-tap', mono)
    this.tap.port.onmessage = ({ data }: MessageEvent<Float32Array>) => this.encoder?.add(data)
    await this.continue()
  }

  /** Pauses. */
  stop() {
    this.state = RecorderState.Paused
    void this.context?.suspend()
  }

  /** Takes the present microphone, if the one before is gone. */
  async continue() {
    if (!this.stream?.active) {
      this.stream = await navigator.mediaDevices.getUserMedia({ audio: true })
      // The user may have taken long to allow it.
      if (this.isDone) return this.close()
      this.stream.getAudioTracks()[0]?.addEventListener('ended', this.onMicrophoneLost)
      this.context!.createMediaStreamSource(this.stream).connect(this.tap!)
    }
    // A recording that ends at once closes the context before it runs.
    this.context!.resume().catch(() => undefined)
    this.state = RecorderState.Recording
  }

  /** Returns the recording. The microphone is off afterwards, also when this fails. */
  async end(): Promise<Blob> {
    try {
      // Samples that are still on their way arrive before this is answered.
      await this.context!.suspend()
      return this.encoder!.finish()
    } finally {
      this.close()
    }
  }

  close() {
    this.isDone = true
    this.state = RecorderState.Closed
    for (const track of this.stream?.getTracks() ?? []) track.stop()
    void this.context?.close()
    this.context = this.encoder = undefined
  }
}
