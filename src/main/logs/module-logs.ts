/**
 * Sorts the log folders of the program's modules for an archive. A folder that has grown too large gives only the files
 * of its last two days, and when even those are too many a line that says so.
 */
import { copyFile, mkdir, readdir, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { localDay } from '@/base/main/rotating-file'

const MAX_FOLDER_BYTES = 300 * 1024 * 1024
const RECENT_MS = 48 * 60 * 60 * 1000
const MIB = 1024 * 1024
/** Marks a folder that holds the trimmed logs of a module that is too large. */
const CUT = 'cut'

interface LogFile {
  name: string
  path: string
  size: number
  time: Date
}

export interface SortedLogs {
  /** The folders to be packed: whole modules first. */
  folders: string[]
  /** Which modules are too large, and what is in them. */
  report: string
}

const calcDirSize = (files: LogFile[]) => files.reduce((sum, { size }) => sum + size, 0)
const inMib = (bytes: number) => Math.ceil((bytes / MIB) * 10) / 10

/** All files below a folder, depth first. Files that vanish meanwhile are skipped: logs rotate all the time. */
export async function filesBelow(folder: string): Promise<LogFile[]> {
  const files: LogFile[] = []
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) files.push(...(await filesBelow(path)))
    else if (entry.isFile()) {
      const found = await stat(path).catch(() => undefined)
      if (found) files.push({ name: entry.name, path, size: found.size, time: found.mtime })
    }
  }
  return files
}

/** Makes a cut folder in the log root for each module that is too large. */
export async function handleModuleLog(
  logRoot: string,
  timeStamp: string,
  limit = MAX_FOLDER_BYTES,
): Promise<SortedLogs> {
  const whole: string[] = []
  const cut: string[] = []
  const details: string[] = []
  for (const entry of await readdir(logRoot, { withFileTypes: true })) {
    if (!entry.isDirectory() || entry.name.includes(CUT)) continue
    const folder = join(logRoot, entry.name)
    try {
      const files = await filesBelow(folder)
      if (calcDirSize(files) <= limit) {
        whole.push(folder)
        continue
      }
      details.push(getFileInfo(folder, files))
      const cutFolder = join(logRoot, cutName(entry.name, timeStamp))
      await mkdir(cutFolder, { recursive: true })
      cut.push(cutFolder)
      await getLatestFile(entry.name, files, cutFolder, limit)
    } catch (error) {
      // The other modules' logs are wanted all the same.
      __log.error(`${folder} can't be packed as a whole: `, error)
    }
  }
  const report = `Number of Oversize Module Logs:${details.length}\n\n${details.join('')}`
  return { folders: [...whole, ...cut], report }
}

const cutName = (module: string, timeStamp: string) => `${module}_${timeStamp}_${CUT}`
export const isCutOf = (name: string, timeStamp: string) => name.endsWith(cutName('', timeStamp))

async function getLatestFile(module: string, files: LogFile[], cutFolder: string, limit: number) {
  const now = Date.now()
  const recent = files.filter(({ time }) => now - time.getTime() <= RECENT_MS)
  const size = `${module}模块最近2天的日志大小为${inMib(calcDirSize(recent))}M，`
  if (calcDirSize(recent) <= limit) {
    __log.info(`${size}打包该模块日志`)
    // When files in different folders have the same name, the last one wins.
    for (const { path, name } of recent) await copyFile(path, join(cutFolder, name))
  } else {
    __log.info(`${size}超过100M，不打包该模块日志`)
    const tip = `该模块最近2天的日志大小为${inMib(calcDirSize(recent))}M,超过100M，不打包该模块日志`
    await writeFile(join(cutFolder, 'tip.txt'), tip)
  }
}

function getFileInfo(folder: string, files: LogFile[]): string {
  const lines = files.map(
    ({ name, size, time }) =>
      `FileName: ${name}, Size:${Math.ceil(size / 1024)}KB, LastModifiedTime:${localDay(time)}\n`,
  )
  return `ModuleLogPath: ${folder},  TotalSize: ${inMib(calcDirSize(files))}M\n${lines.join('')}\n`
}
