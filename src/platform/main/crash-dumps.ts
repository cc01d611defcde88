/** The crash dumps that the browser writes when one of its processes dies. */
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { appPaths } from './app-paths'

export const dumpFolder = () => join(appPaths.userData, 'crashes')

/** The paths of all dumps. */
export async function crashDumps(): Promise<string[]> {
  const names = await readdir(dumpFolder(), { recursive: true }).catch(() => [])
  return names.filter((name) => name.endsWith('.dmp')).map((name) => join(dumpFolder(), name))
}

/** Also removes the dump's metadata file. */
export async function removeDump(path: string) {
  await Promise.all([path, path.replace(/dmp$/, 'meta')].map((file) => rm(file, { force: true })))
}
