/** What the system's crash reporter has written down when a process of the windows ended unexpectedly. */
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { appPaths } from './app-paths'

export const dumpFolder = () => join(appPaths.userData, 'crashes')

/** The paths of the dumps that lie there. */
export async function crashDumps(): Promise<string[]> {
  const names = await readdir(dumpFolder(), { recursive: true }).catch(() => [])
  return names.filter((name) => name.endsWith('.dmp')).map((name) => join(dumpFolder(), name))
}

/** Together with the reporter's own note about it. */
export async function removeDump(path: string) {
  await Promise.all([path, path.replace(/dmp$/, 'meta')].map((file) => rm(file, { force: true })))
}
