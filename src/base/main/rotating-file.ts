/**
 * Appends lines to daily files, in order and without anybody waiting for the disk. A file that grows too large is
 * followed by a further one of the same day, and only the newest files are kept.
 */
import { appendFileSync, existsSync, mkdirSync, readdirSync, statSync, unlinkSync } from 'node:fs'
import { appendFile, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const MAX_FILE_BYTES = 15 * 1024 * 1024
const KEPT_FILES = 7

export interface RotatingFileOptions {
  folder: string
  stem: string
  maxBytes?: number
  now?: () => Date
}

export class RotatingFile {
  private waiting: string[] = []
  private writing: Promise<void> | undefined
  private current = { path: '', day: '', bytes: 0 }
  private readonly options: Required<RotatingFileOptions>

  constructor(options: RotatingFileOptions) {
    this.options = { maxBytes: MAX_FILE_BYTES, now: () => new Date(), ...options }
  }

  append(line: string) {
    this.waiting.push(`${line}\n`)
    this.writing ??= this.writeAll()
  }

  /** Completes when every line so far is in its file. */
  async flush() {
    await this.writing
  }

  /** Writes the pending lines synchronously, for a process that is exiting. */
  flushSync() {
    const text = this.waiting.splice(0).join('')
    if (!text) return
    try {
      appendFileSync(this.fileFor(Buffer.byteLength(text)), text)
    } catch {
      // A full disk loses log lines, but must not stop the rest of the exit.
    }
  }

  private async writeAll() {
    // Lines logged in the same tick are written together.
    await new Promise((resolve) => setImmediate(resolve))
    while (this.waiting.length) {
      const text = this.waiting.splice(0).join('')
      const before = this.current.path
      try {
        const path = this.fileFor(Buffer.byteLength(text))
        await appendFile(path, text)
        if (path !== before) await this.removeOld()
      } catch {
        // A full disk loses log lines, and nothing else.
      }
    }
    this.writing = undefined
  }

  private fileFor(bytes: number): string {
    // Somebody may have cleared the folder away since the last line.
    makeFolder(this.options.folder)
    const day = localDay(this.options.now())
    if (day !== this.current.day) this.current = this.lastFileOf(day)
    else if (this.current.bytes >= this.options.maxBytes) this.current = this.nextFileOf(day)
    this.current.bytes += bytes
    return this.current.path
  }

  private lastFileOf(day: string) {
    const { folder, stem, maxBytes } = this.options
    const last = readdirSync(folder)
      .filter((name) => name.startsWith(`${stem}-${day}`))
      .toSorted((a, b) => numberOf(a) - numberOf(b))
      .at(-1)
    if (!last) return { path: join(folder, `${stem}-${day}.log`), day, bytes: 0 }
    const path = join(folder, last)
    const { size } = statSync(path)
    return size >= maxBytes ? this.nextFileOf(day, numberOf(last)) : { path, day, bytes: size }
  }

  private nextFileOf(day: string, last = numberOf(this.current.path)) {
    const { folder, stem } = this.options
    return { path: join(folder, `${stem}-${day}.${last + 1}.log`), day, bytes: 0 }
  }

  private async removeOld() {
    const { folder, stem } = this.options
    const names = (await readdir(folder)).filter((name) => name.startsWith(`${stem}-`) && name.endsWith('.log'))
    const files = await Promise.all(
      names.map(async (name) => ({ name, time: (await stat(join(folder, name))).mtimeMs })),
    )
    const old = files.toSorted((a, b) => b.time - a.time || numberOf(b.name) - numberOf(a.name)).slice(KEPT_FILES)
    await Promise.all(old.map(({ name }) => rm(join(folder, name), { force: true })))
  }
}

/** A file that stands in the folder's place, or in that of a folder above it, has to go. */
function makeFolder(folder: string) {
  try {
    mkdirSync(folder, { recursive: true })
  } catch {
    let inTheWay = folder
    while (!existsSync(inTheWay)) inTheWay = dirname(inTheWay)
    unlinkSync(inTheWay)
    mkdirSync(folder, { recursive: true })
  }
}

/** "main-2024-01-25.3.log" is number 3, the day's first file 0. */
const numberOf = (name: string) => Number(/\.(\d+)\.log$/.exec(name)?.[1] ?? 0)

const two = (value: number) => String(value).padStart(2, '0')

export const localDay = (date: Date) => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`

export function localTime(date: Date): string {
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  return `${localDay(date)} ${time}.${String(date.getMilliseconds()).padStart(3, '0')}`
}
