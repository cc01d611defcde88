/** Reads JSON that comes from phones, services and older versions, and may be none. */

type Json = Record<string, unknown> | unknown[]

/** Whether a text holds a record or a list. Anything that isn't a text gives nothing. */
export function isJSON(value: unknown): boolean | undefined {
  return typeof value === 'string' ? parse(value) !== undefined : undefined
}

/** The record or list in the text, else an empty one of the expected kind. */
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

/** The record in a text that may have been made JSON text more than once. */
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
