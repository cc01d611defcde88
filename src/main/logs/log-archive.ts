/** Packs the program's logs into an archive for the feedback service, and removes the archive once it is sent. */
import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { basename, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { completeFile } from '@/platform/main/temporary-paths'
import { logRoot } from '@/base/main/logger'
import { appPaths } from '@/platform/main/app-paths'
import { zipChunks } from '@/platform/common/zip'
import { isMac } from '@/platform/main/facts'
import { filesBelow, isCutOf, handleModuleLog } from './module-logs'

/** The logs of the suite's background services on macOS. */
const MAC_SERVICE_LOGS = [
  'com.quor.brolane.log',
  'com.quor.brolane.SyncService.log',
  'com.quor.brolane.ConnService.log',
]

interface PackedLog {
  /** In the archive, with "/" between folders. */
  name: string
  path: string
}

const reportFile = (timeStamp: string) => join(appPaths.userData, `overSizeLogInfo-${timeStamp}.txt`)
const reportEntry = (timeStamp: string): PackedLog => ({ name: 'overSizeLogInfo.txt', path: reportFile(timeStamp) })
const fullArchive = (timeStamp: string) => join(appPaths.userData, `log-${timeStamp}.zip`)
const reportArchive = (timeStamp: string) => join(appPaths.userData, `err-log-${timeStamp}.zip`)

/** Returns the archive's path. The time stamp goes into file names, so it may hold only digits. */
export async function getLogZip(timeStamp: string, maxFolderBytes?: number): Promise<string> {
  __log.info('enter getLogZip')
  checkTimeStamp(timeStamp)
  const { folders, report } = await handleModuleLog(logRoot(), timeStamp, maxFolderBytes)
  await completeFile(reportFile(timeStamp), (file) => writeFile(file, report))
  const archive = fullArchive(timeStamp)
  __log.info('begin pack log')
  __log.info(`logPath:${logRoot()}`)
  __log.info(`outputPath:${archive}`)
  const modules = await Promise.all(folders.map(entriesOf))
  const services = isMac() ? MAC_SERVICE_LOGS.map((name) => ({ name, path: `/var/log/${name}` })) : []
  const entries = [...modules.flat(), reportEntry(timeStamp), ...services]
  try {
    await completeFile(archive, (file) => writeZip(file, entries))
  } catch (error) {
    __log.error('LOG_FILE_ARCHIVE_ERROR: ', error)
    throw new Error('LOG_FILE_ARCHIVE_ERROR', { cause: error })
  }
  return archive
}

/** The archive for when the full one fails: only the list of the modules that are too large. */
export async function getTxtFileZip(timeStamp: string): Promise<string> {
  __log.info('enter getTxtFileZip')
  checkTimeStamp(timeStamp)
  __log.info('不打包模块日志，只打包overSizeLogInfo.txt文件')
  const archive = reportArchive(timeStamp)
  await completeFile(archive, (file) => writeZip(file, [reportEntry(timeStamp)]))
  return archive
}

export async function removeLogZip(timeStamp: string, errCode: number) {
  __log.info('enter remove log')
  checkTimeStamp(timeStamp)
  const cutFolders = (await readdir(logRoot())).filter((name) => isCutOf(name, timeStamp))
  const made = [
    errCode === 1 ? reportArchive(timeStamp) : fullArchive(timeStamp),
    reportFile(timeStamp),
    ...cutFolders.map((name) => join(logRoot(), name)),
  ]
  for (const path of made) {
    await rm(path, { recursive: true, force: true }).then(
      () => __log.info(`${path} 日志删除成功`),
      (error) => __log.error(`${path} 日志删除失败：${error}`),
    )
  }
}

/** Matches the time stamp in the name of every file that a packing creates. */
const TIME_STAMP = /(?<=log-|Info-)\d+(?=\.(zip|txt)$)|(?<=_)\d+(?=_cut$)/

/** Removes the files of all packings except the wanted one. */
export async function removeLogsBut(wanted: string | undefined) {
  const names = [...(await readdir(appPaths.userData)), ...(await readdir(logRoot()))]
  const timeStamps = new Set(names.flatMap((name) => TIME_STAMP.exec(name)?.[0] ?? []))
  for (const timeStamp of timeStamps) {
    if (timeStamp === wanted) continue
    for (const errCode of [0, 1]) await removeLogZip(timeStamp, errCode)
  }
}

async function entriesOf(folder: string): Promise<PackedLog[]> {
  const files = await filesBelow(folder)
  return files.map(({ path }) => ({
    name: [basename(folder), ...relative(folder, path).split(sep)].join('/'),
    path,
  }))
}

function checkTimeStamp(timeStamp: string) {
  if (!/^\d{1,20}$/.test(timeStamp)) throw new Error(`no time stamp: ${timeStamp}`)
}

/** Files that don't exist are left out. */
async function writeZip(target: string, logs: PackedLog[]) {
  const entries = logs
    .filter(({ path }) => existsSync(path))
    .map(({ name, path }) => ({ name, isCompressed: true, read: () => createReadStream(path) }))
  await pipeline(zipChunks(entries), createWriteStream(target))
}
