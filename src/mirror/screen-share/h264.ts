/** Reads as much of an H.264 byte stream as is needed to tell where playing can begin. */

export enum UnitType {
  PICTURE = 1,
  KEY_PICTURE = 5,
  SEQUENCE_PARAMETERS = 7,
  PICTURE_PARAMETERS = 8,
}

export interface Unit {
  type: UnitType
  /** With its start code. */
  bytes: Uint8Array
}

const START_CODE_LENGTH = 3
/** Of a unit's first byte. It includes the highest bit, which is never set in a sound unit. */
const TYPE_MASK = 0x9f

/** The units that the player needs. What precedes the first start code is the end of a frame that we missed. */
export function unitsOf(data: Uint8Array): Unit[] {
  const starts: number[] = []
  for (let at = data.indexOf(1, 2); at >= 0; at = data.indexOf(1, at + 1)) {
    if (data[at - 1] === 0 && data[at - 2] === 0) starts.push(at - 2)
  }
  return starts
    .map((start, index) => {
      let end = starts[index + 1] ?? data.length
      // The first zero of a four-byte start code is no part of the unit before it.
      while (end > start && data[end - 1] === 0) end--
      return { type: data[start + START_CODE_LENGTH]! & TYPE_MASK, bytes: data.subarray(start, end) }
    })
    .filter(({ type }) => type in UnitType)
}

/** An access unit delimiter. A reader knows that a unit is complete only when it sees the next one begin. */
const FRAME_END = Uint8Array.of(0, 0, 1, 9, 0xf0)

export function joinFrame(units: Unit[]): Uint8Array {
  const parts = [...units.map(({ bytes }) => bytes), FRAME_END]
  const frame = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    frame.set(part, at)
    at += part.length
  }
  return frame
}
