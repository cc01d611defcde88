/** Notes what this run has going on, for the next start to clean up after it when it is killed. */
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appPaths } from './app-paths'

export interface RunNote<T> {
  /** What a killed run had noted last. */
  left: T[]
  write(now: T[]): void
}

export function openRunNote<T>(name: string): RunNote<T> {
  const file = join(appPaths.userData, `${name}.json`)
  return {
    left: readList(file) as T[],
    write(now) {
      try {
        if (!now.length) return rmSync(file, { force: true })
        // At once: a run that is killed while it writes must leave its earlier note.
        writeFileSync(`${file}.next`, JSON.stringify(now))
        renameSync(`${file}.next`, file)
      } catch (error) {
        __log.error(`${file} could not be written: `, error)
      }
    },
  }
}

function readList(file: string): unknown[] {
  try {
    const list: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}
