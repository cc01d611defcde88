/**
 * Turns samples into MP3 as they come. It loads with the first recording. The encoder, LAME, is under the LGPL and
 * stays a file of its own.
 */
import { createEncoder } from 'wasm-media-encoders'
import encoderAddress from 'wasm-media-encoders/wasm/mp3?url'

const BITRATE_KBPS = 16
/** The encoder yields a few dozen bytes at a time; hours of those are better kept as blobs. */
const PIECES_PER_BLOB = 1000

export async function createMp3Encoder(sampleRate: 16000) {
  const encoder = await createEncoder('audio/mpeg', await (await fetch(encoderAddress)).arrayBuffer())
  encoder.configure({ channels: 1, sampleRate, outputSampleRate: sampleRate, bitrate: BITRATE_KBPS })
  const blobs: Blob[] = []
  const pieces: BlobPart[] = []

  function keep(bytes: Uint8Array) {
    // The bytes lie in the encoder's own memory, which its next call overwrites.
    if (bytes.length) pieces.push(bytes.slice())
    if (pieces.length >= PIECES_PER_BLOB) blobs.push(new Blob(pieces.splice(0)))
  }

  return {
    add: (samples: Float32Array) => keep(encoder.encode([samples])),
    finish() {
      keep(encoder.finalize())
      return new Blob([...blobs, ...pieces], { type: 'audio/mpeg' })
    },
  }
}

export type Mp3Encoder = Awaited<ReturnType<typeof createMp3Encoder>>
