/** Downloads a release's installer. The file gets its name only once its digest matches the feed's. */
import { createHash } from 'node:crypto'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readChunks, remove, stat } from '../files/disk'
import { download } from '../files/transfers'
import { completeFile } from '../temporary-paths'
import { FailureKind, UpdateFailure } from './failure'
import { installerAddress, installerName, type Feed, type Release } from './feed'

export interface DownloadJob {
  signal: AbortSignal
  /** In bytes. */
  onProgress(progress: { total: number; transferred: number }): void
}

/** Lies beside the installer and says which release it is. */
const INFO_FILE = 'update-info.json'
const PROGRESS_EVERY_MS = 100
const DISK_CALLS = ['mkdir', 'open', 'write', 'close', 'rename']

/** Returns the installer's path. One that is there already isn't fetched again. */
export async function downloadRelease(release: Release, feed: Feed, folder: string, job: DownloadJob): Promise<string> {
  const fileName = installerName(release)
  const installer = join(folder, fileName)
  if (!(await isDownloaded(release, installer))) {
    await completeFile(installer, async (temporary) => {
      await fetchInstaller(release, feed, temporary, job)
      const digest = await sha512Of(temporary)
      if (digest !== release.sha512) {
        throw new UpdateFailure(FailureKind.DIGEST, `The installer's digest is ${digest}, not ${release.sha512}`)
      }
      job.signal.throwIfAborted()
    })
    await writeFile(join(folder, INFO_FILE), JSON.stringify({ sha512: release.sha512, fileName }))
    await removeOthers(folder, [fileName, INFO_FILE])
  }
  job.signal.throwIfAborted()
  return installer
}

/** Whether this file is the release's installer, by the info file beside it and by its own bytes. */
export async function isDownloaded(release: Release, installer: string): Promise<boolean> {
  const info = await readInfo(dirname(installer))
  if (info?.sha512 !== release.sha512 || info.fileName !== installerName(release)) return false
  return Boolean(await stat(installer)) && (await sha512Of(installer)) === release.sha512
}

/** Undefined when the info file is missing or damaged. */
function readInfo(folder: string): Promise<{ sha512?: string; fileName?: string } | undefined> {
  return readFile(join(folder, INFO_FILE), 'utf8')
    .then((text) => JSON.parse(text.trim()))
    .catch(() => undefined)
}

async function fetchInstaller(release: Release, feed: Feed, path: string, { signal, onProgress }: DownloadJob) {
  const total = release.files.size
  let transferred = 0
  let told = 0
  function tell() {
    if (transferred !== told) onProgress({ total, transferred })
    told = transferred
  }
  function count({ loaded }: { loaded: number }) {
    if (loaded > total) throw new UpdateFailure(FailureKind.DIGEST, `The installer is larger than ${total} bytes`)
    transferred = loaded
  }
  const telling = setInterval(tell, PROGRESS_EVERY_MS)
  try {
    await download(installerAddress(release, feed), path, { headers: feed.headers }, { signal, onProgress: count })
    tell()
  } catch (error) {
    if (error instanceof UpdateFailure) throw error
    const { syscall = '', message } = error as NodeJS.ErrnoException
    if (signal.aborted || DISK_CALLS.includes(syscall)) throw error
    throw new UpdateFailure(FailureKind.NETWORK, `The download broke off: ${message}`, { cause: error })
  } finally {
    clearInterval(telling)
  }
}

async function sha512Of(path: string): Promise<string> {
  const hash = createHash('sha512')
  for await (const chunk of readChunks(path)) hash.update(chunk)
  return hash.digest('base64')
}

/** Earlier releases only take up room. One that is in use stays until the next update. */
async function removeOthers(folder: string, kept: string[]) {
  const others = (await readdir(folder)).filter((name) => !kept.includes(name))
  await Promise.allSettled(others.map((name) => remove(join(folder, name), true)))
}
