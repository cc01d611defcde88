/** MD5 (RFC 1321) of a short string. Fingerprints are made synchronously in pages too, where no library offers that. */
import { toHex } from '../../base/common/hex.ts'

/**
 * Four shifts for each round, used in turn by its steps.
 */
const SHIFTS = [7, 12, 17, 22, 5, 9, 14, 20, 4, 11, 16, 23, 6, 10, 15, 21]
const SINES = Array.from({ length: 64 }, (_, at) => Math.floor(Math.abs(Math.sin(at + 1)) * 2 ** 32))
const BLOCK_BYTES = 64

type State = [number, number, number, number]

/** Lower-case hexadecimal digest of the UTF-8 bytes. */
export function md5(text: string): string {
  const message = padded(new TextEncoder().encode(text))
  let state: State = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]
  for (let at = 0; at < message.byteLength; at += BLOCK_BYTES) state = withBlock(state, message, at)
  // Each word gives its lowest byte first; the unsigned shift and the mask also make negative
  // words come out right.
  const bytes = state.flatMap((word) => [0, 8, 16, 24].map((shift) => (word >>> shift) & 0xff))
  return toHex(bytes)
}

function padded(bytes: Uint8Array): DataView {
  // The 9 extra bytes are the 0x80 marker and the 64-bit length: 55 bytes of text still fit one
  // block, 56 need two.
  const message = new Uint8Array(Math.ceil((bytes.length + 9) / BLOCK_BYTES) * BLOCK_BYTES)
  message.set(bytes)
  message[bytes.length] = 0x80
  const view = new DataView(message.buffer)
  view.setBigUint64(message.length - 8, BigInt(bytes.length * 8), true)
  return view
}

function withBlock(state: State, message: DataView, offset: number): State {
  let [a, b, c, d] = state
  for (let step = 0; step < 64; step++) {
    const round = step >> 4
    const mixed = [(b & c) | (~b & d), (d & b) | (~d & c), b ^ c ^ d, c ^ (b | ~d)][round]!
    // The remainder applies to the chosen entry: step 17 is in round 1 and reads word 86 % 16 = 6.
    const word = [step, 5 * step + 1, 3 * step + 5, 7 * step][round]! % 16
    // The sum stays far below 2 ** 53, so it is exact until `| 0` wraps it to 32 bits.
    const sum = (a + mixed + SINES[step]! + message.getUint32(offset + 4 * word, true)) | 0
    const shift = SHIFTS[4 * round + (step % 4)]!
    ;[a, b, c, d] = [d, (b + ((sum << shift) | (sum >>> (32 - shift)))) | 0, b, c]
  }
  // Adding the incoming state chains the blocks, so they must be processed in order.
  return [(state[0] + a) | 0, (state[1] + b) | 0, (state[2] + c) | 0, (state[3] + d) | 0]
}
