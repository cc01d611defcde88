/**
 * The local framing: how this program and the maker's local services write to each other in HTTP bodies. A frame is the
 * payload's length in decimal digits, "#", and the payload, a JSON text. The length counts UTF-16 units, not bytes.
 */

export function frame(payload: string): string {
  return `${payload.length}#${payload}`
}

/** The two notices that the MTP service takes without a length. */
export function frameWithoutLength(payload: string): string {
  return `#${payload}`
}

/** The payload, up to its stated length. "" when the text is no frame or has no length. */
export function readFrame(text: string): string {
  const separator = text.indexOf('#')
  if (separator < 0) return ''
  const length = Number.parseInt(text.slice(0, separator), 10)
  return length > 0 ? text.slice(separator + 1, separator + 1 + length) : ''
}

/** As `readFrame`, for callers to whom a reply without payload is a failure. */
export function readFrameStrictly(text: string): string {
  const payload = readFrame(text)
  if (!payload) throw new Error(`Bad data: ${text}`)
  return payload
}

/** Everything after the first "#", whatever the length says; the whole text when there is none. */
export function readFrameRaw(text: string): string {
  return text.slice(text.indexOf('#') + 1)
}

/** What stands between the first and the second "#", whatever the length says. */
export function readFrameSplit(text: string): string {
  return text.split('#')[1] ?? ''
}

/** Whether the string is the JSON of an object, an array or null, as a payload must be. */
export function IsJson(text: string): boolean {
  try {
    return typeof JSON.parse(text) === 'object'
  } catch {
    return false
  }
}
