/** Parses JSON from phones, services and older versions, which may be malformed. */

type Json = Record<string, unknown> | unknown[]

/** Whether a string holds a JSON object or array. Undefined for anything but a string. */
export function isJSON(value: unknown): boolean | undefined {
  return typeof value === 'string' ? parse(value) !== undefined : undefined
}

/** The parsed object or array; an empty one of the expected kind when the string holds none. */
export function getJsonParse(value: unknown, kind: 'object' | 'array' = 'object'): Json {
  return (typeof value === 'string' && parse(value)) || (kind === 'array' ? [] : {})
}

function parse(text: string): Json | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null ? (value as Json) : undefined
  } catch {
    return undefined
  }
}

export function isJsonObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Parses an object that may have been serialised more than once. */
export function deserializeJson(value: unknown): Record<string, unknown> {
  let current = value
  while (typeof current === 'string') {
    try {
      current = JSON.parse(current)
    } catch (error) {
      throw new Error('Invalid JSON string', { cause: error })
    }
  }
  if (!isJsonObject(current)) throw new Error('Invalid JSON string')
  return current
}
