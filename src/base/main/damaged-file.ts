/** Renames a damaged file out of the program's way, so that it can still be inspected. */
import { renameSync } from 'node:fs'

export function putAside(path: string, error: unknown) {
  const aside = `${path}.damaged-${Date.now()}`
  renameSync(path, aside)
  globalThis.__log?.error(`${path} can't be read and was put aside as ${aside}: `, error)
}
