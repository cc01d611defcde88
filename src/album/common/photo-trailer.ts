/**
 * The trailer that the maker's phones append to a photo. It ties the shots of a burst together. Offsets count back from
 * the end of the file:
 *
 *     59 vendor code | 47 the number 47 | 43 hash, which ends with: 20 full-view flag, 19 group id | 15 FF FF FF FF | 11 marker
 */

export interface PhotoTrailer {
  /** Read from every file, with or without a trailer. */
  vendorCode: number
  hashBytes?: string
  groupid?: number
  fullview?: number
}

/** How much of a file's end is read. A shorter file has no trailer. */
export const TAIL_BYTES = 100
export const GROUP_ID_FROM_END = 19

const VENDOR_CODE_FROM_END = 59
const TRAILER_BYTES = 47
const HASH_FROM_END = 43
const FULL_VIEW_FROM_END = 20
const HASH_END_FROM_END = 15
const MARKER = [0x1b, 0x2a, 0x39, 0x48, 0x57, 0x66, 0x75, 0x84, 0x93, 0xa2, 0xb1]
const JPEG_END = [0xff, 0xd9]

const endsWith = (tail: Uint8Array, end: number[]) => end.every((byte, at) => tail.at(at - end.length) === byte)

export const hasGroupMarker = (tail: Uint8Array) => endsWith(tail, MARKER)
export const endsLikePlainJpeg = (tail: Uint8Array) => endsWith(tail, JPEG_END)

/** Takes the last `TAIL_BYTES` bytes of a file. */
export function readTrailer(tail: Uint8Array): PhotoTrailer {
  const view = new DataView(tail.buffer, tail.byteOffset, tail.length)
  const numberAt = (fromEnd: number) => view.getInt32(tail.length - fromEnd)

  const trailer: PhotoTrailer = { vendorCode: numberAt(VENDOR_CODE_FROM_END) }
  if (numberAt(TRAILER_BYTES) === TRAILER_BYTES && numberAt(HASH_END_FROM_END) === -1) {
    trailer.hashBytes = new TextDecoder().decode(tail.subarray(-HASH_FROM_END, -HASH_END_FROM_END))
  }
  if (hasGroupMarker(tail)) {
    trailer.groupid = numberAt(GROUP_ID_FROM_END)
    trailer.fullview = tail.at(-FULL_VIEW_FROM_END)
  }
  return trailer
}
