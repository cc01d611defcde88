/** Random strings: ids of connection attempts, tokens, and the key that this page's phones and helpers share. */
const ALPHABET = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789'

/** A whole number from min up to but not including max. */
export function createRandom(min: number, max: number): number {
  const [random] = crypto.getRandomValues(new Uint32Array(1))
  return Math.floor(min + (random! / 2 ** 32) * (max - min))
}

export function createRandomStr(length = 16): string {
  const count = Number.isNaN(Number(length)) ? 16 : length
  return Array.from({ length: count }, () => ALPHABET[createRandom(0, ALPHABET.length)]).join('')
}

export const createConnectionId = () => `${createRandomStr(4)}_${Date.now()}`

/** A token for one connection attempt, or one request to a phone. Never stored and never logged. */
export const generatorToken = () => createRandomStr(6)

const applicationKey = { key: createRandomStr(32), iv: createRandomStr(16) }

/** The same pair for as long as the page lives. */
export const getApplicationKey = () => ({ ...applicationKey })
