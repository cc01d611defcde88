/** Runs on the audio thread and passes the microphone's samples on. None is lost while the page is busy: they queue. */

declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void

class MicrophoneTap extends AudioWorkletProcessor {
  process(inputs: Float32Array[][]) {
    const samples = inputs[0]?.[0]
    // eslint-disable-next-line unicorn/require-post-message-target-origin -- a port has no origin
    if (samples) this.port.postMessage(samples)
    return true
  }
}

registerProcessor('microphone-tap', MicrophoneTap)

export {}
