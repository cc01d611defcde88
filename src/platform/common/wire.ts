/**
 * Turns channel arguments into text and back: JSON, and beside it bytes, errors and `undefined`, which JSON loses. They
 * travel as records with a key of their own that begins with "$"; a record's real keys of that form get a second "$".
 */

type Marked = { $bytes: string } | { $error: { name: string; message: string; code?: unknown } } | { $undefined: true }

export function encode(value: unknown): string {
  return value === undefined ? '{"$undefined":true}' : JSON.stringify(value, mark)
}

export function decode(text: string): unknown {
  return unmark(JSON.parse(text))
}

// `this[key]` is the value before its `toJSON`, which would already have turned a Buffer into an object.
function mark(this: unknown, key: string, value: unknown): unknown {
  const raw = key === '' ? value : (this as Record<string, unknown>)[key]
  if (raw instanceof Uint8Array) return { $bytes: toBase64(raw) } satisfies Marked
  if (raw instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(raw)) } satisfies Marked
  if (raw instanceof Error) {
    const { name, message, code } = raw as Error & { code?: unknown }
    return { $error: { name, message, code } } satisfies Marked
  }
  if (raw === undefined && Array.isArray(this)) return { $undefined: true } satisfies Marked
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  return renameKeys(value as Record<string, unknown>, '$', (name) => `$${name}`)
}

/** Returns the same object when no key has the prefix. */
function renameKeys(record: Record<string, unknown>, start: string, rename: (key: string) => string) {
  if (!Object.keys(record).some((key) => key.startsWith(start))) return record
  return Object.fromEntries(
    Object.entries(record).map(([key, value]) => [key.startsWith(start) ? rename(key) : key, value]),
  )
}

function unmark(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(unmark)
  const record = value as Record<string, unknown>
  if ('$undefined' in record) return undefined
  if ('$bytes' in record) return fromBase64(record.$bytes as string)
  if ('$error' in record) return Object.assign(new Error(), record.$error)
  for (const key of Object.keys(record)) {
    const inner = record[key]
    if (typeof inner === 'object' && inner !== null) record[key] = unmark(inner)
  }
  return renameKeys(record, '$$', (name) => name.slice(1))
}

// Node and the browser each have a native Base64 codec. Plain script would block for seconds.
interface NodeBuffer {
  from(bytes: ArrayBufferLike, start: number, length: number): { toString(encoding: 'base64'): string }
  from(text: string, encoding: 'base64'): Uint8Array
}
interface BrowserBase64 {
  fromBase64(text: string): Uint8Array
  prototype: { toBase64(this: Uint8Array): string }
}
const { Buffer } = globalThis as { Buffer?: NodeBuffer }
const browser = Uint8Array as unknown as BrowserBase64

function toBase64(bytes: Uint8Array): string {
  if (Buffer) return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
  return browser.prototype.toBase64.call(bytes)
}

function fromBase64(text: string): Uint8Array {
  return Buffer ? new Uint8Array(Buffer.from(text, 'base64')) : browser.fromBase64(text)
}
