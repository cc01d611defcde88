/** The main process's short token. Those of connection attempts are longer, and made by the page (`base/random.ts`). */
import { randomBytes } from 'node:crypto'

/** Four characters. */
export const generatorToken = () => randomBytes(3).toString('base64url')
