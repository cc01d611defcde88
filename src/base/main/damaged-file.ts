/** Keeps a damaged file for whoever wants to look at it, out of the program's way. */
import { renameSync } from 'node:fs'

export function putAside(path: string, error: unknown) {
  const aside = `${path}.damaged-${Date.now()}`
  renameSync(path, aside)
  globalThis.__log?.error(`${path} can't be read and was put aside as ${aside}: `, error)
}
