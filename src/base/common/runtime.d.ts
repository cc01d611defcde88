// The globals that browser and Node both have, declared for the code in `common` folders.

declare function setTimeout(run: () => void, ms?: number): number
/**
 * Takes unknown because Node's timers are objects and a browser's are numbers, whatever the
 * declared return type says.
 */
declare function clearTimeout(timer: unknown): void
declare function setInterval(run: () => void, ms?: number): number
declare function clearInterval(timer: unknown): void
declare function queueMicrotask(run: () => void): void
/**
 * Throws on functions, and class instances come back as plain objects although the type stays T.
 */
declare function structuredClone<T>(value: T): T

declare const console: Record<'log' | 'info' | 'warn' | 'error', (...values: unknown[]) => void>
/**
 * Fills the given array in place and returns that same array.
 */
declare const crypto: { getRandomValues<T extends ArrayBufferView>(array: T): T }

declare class TextEncoder {
  encode(text?: string): Uint8Array<ArrayBuffer>
}
declare class TextDecoder {
  constructor(encoding?: string)
  /**
   * Malformed UTF-8 doesn't throw here but turns into replacement characters.
   */
  decode(bytes?: ArrayBufferView | ArrayBuffer): string
}
declare class URLSearchParams {
  constructor(query?: string | Record<string, string>)
  get(name: string): string | null
  set(name: string, value: string): void
  toString(): string
}
declare class URL {
  /**
   * Lets a caller test a string first, since the constructor throws on an invalid one.
   */
  static canParse(url: string, base?: string): boolean
  constructor(url: string, base?: string)
  readonly protocol: string
  readonly host: string
  readonly hostname: string
  readonly port: string
  readonly origin: string
  pathname: string
  search: string
  /**
   * Linked to its URL: setting a parameter here changes search and href too.
   */
  readonly searchParams: URLSearchParams
  href: string
}
