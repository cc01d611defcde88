/** Records what this run has started, so that the next start can clean up if this run is killed. */
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appPaths } from './app-paths'

export interface RunJournal<T> {
  /** What a killed run had recorded last. */
  left: T[]
  write(now: T[]): void
}

export function openRunJournal<T>(name: string): RunJournal<T> {
  const file = join(appPaths.userData, `${name}.json`)
  return {
    left: readList(file) as T[],
    write(now) {
      try {
        if (!now.length) return rmSync(file, { force: true })
        // Write and rename, so that a kill during the write leaves the earlier journal intact.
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
