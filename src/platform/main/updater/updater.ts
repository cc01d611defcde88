/** The update facility: checks a feed, downloads the release that it found, and installs it. It does nothing unasked. */
import { join } from 'node:path'
import { app } from '../app'
import { appPaths } from '../app-paths'
import { isMac } from '../facts'
import { downloadRelease, isDownloaded, type DownloadJob } from './download'
import { FailureKind, UpdateFailure } from './failure'
import { isNewer, readFeed, type Feed, type Release } from './feed'
import { MacInstaller } from './mac-installer'
import { startInstaller } from './windows-installer'

export { isDownloaded, startInstaller }

export type DownloadedRelease = Release & { downloadedFile: string }

export class Updater {
  private readonly folder = join(appPaths.userData, 'updates')
  private readonly mac = new MacInstaller(join(this.folder, 'application'))
  private found?: { release: Release; feed: Feed }
  private downloaded?: DownloadedRelease
  private preparing?: Promise<void>

  constructor(private readonly ownVersion: string) {}

  async check(feed: Feed): Promise<{ release: Release; isAvailable: boolean }> {
    const release = await readFeed(feed)
    const isAvailable = isNewer(release.version, this.ownVersion)
    this.found = isAvailable ? { release, feed } : undefined
    return { release, isAvailable }
  }

  /** Downloads what the last check found. A cancelled download rejects with the signal's reason. */
  async download(job: DownloadJob): Promise<DownloadedRelease> {
    if (!this.found) throw new Error('No newer release is known')
    const { release, feed } = this.found
    const downloadedFile = await downloadRelease(release, feed, join(this.folder, 'pending'), job)
    this.preparing = undefined
    return (this.downloaded = { ...release, downloadedFile })
  }

  /** macOS: has the downloaded release installed when the program ends. May ask for an administrator's rights. */
  installAtQuit(): Promise<void> {
    return (this.preparing ??= this.checkedInstaller()
      .then((archive) => this.mac.prepare(archive))
      .catch((error) => {
        this.preparing = undefined
        throw error
      }))
  }

  /** The program quits only when the installation is under way. */
  async quitAndInstall() {
    if (isMac()) {
      await this.installAtQuit()
      await this.mac.reopenAfterwards()
    } else {
      await startInstaller(await this.checkedInstaller())
    }
    app.quit()
  }

  /** The file may have lain on the disk for days. */
  private async checkedInstaller(): Promise<string> {
    const release = this.downloaded
    if (!release) throw new Error('No release is downloaded')
    if (await isDownloaded(release, release.downloadedFile)) return release.downloadedFile
    throw new UpdateFailure(FailureKind.DIGEST, 'The installer has changed since it was downloaded')
  }
}
