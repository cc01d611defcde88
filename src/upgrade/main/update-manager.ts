/**
 * `UpdateManager`: runs the program's own update for the main window, which asks for each step and hears how it went.
 * An installation that the user postponed runs at the next start, before any window opens.
 */
import { APP_MESSAGE_ENUM, UPDATE_MESSAGE_ENUM as UPDATE } from '@/base/common/app-channels'
import { getAppVersion } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { Storage } from '@/base/common/storage'
import { getDeviceId } from '@/base/main/device-id'
import { openMainWindow } from '@/base/main/main-window'
import { getArchModule } from '@/base/main/processor'
import { app } from '@/platform/main/app'
import { on } from '@/platform/main/channels'
import { runCommand } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'
import { FailureKind, UpdateFailure } from '@/platform/main/updater/failure'
import type { Release } from '@/platform/main/updater/feed'
import type { Updater } from '@/platform/main/updater/updater'
import { BUILT_IN_FEED, MAC_ARM_FEED, MAC_INTEL_FEED, windowsFeed } from './feeds'

/** What an update needs of the program around it. */
export interface UpdateHost {
  /** Opens the windows of a start that was held up for an installation. */
  openWindows(): void
  /** The flags by which the local services are stopped before an update and started anew after it. */
  services: { setRelaunchflags(): void; setKillServiceflags(): void; setRestartNowflags(): void }
}

const CHANNEL_OF = {
  [FailureKind.SIGNATURE]: UPDATE.ERROR_UPDATE_PROCESS,
  [FailureKind.DIGEST]: UPDATE.UPDATE_SHA512,
  [FailureKind.NETWORK]: UPDATE.UPDATE_NETWORK_ERR,
  [FailureKind.FEED]: UPDATE.LATEST_YML_ERR,
  [FailureKind.UNAUTHORIZED]: UPDATE.DOWNLOAD_UNAUTHORIZED,
} as const

/** The image name of a leftover update process, which keeps the installer's file busy. */
const UPDATE_PROCESS_IMAGE = '2.0.exe'

const loadFacility = () => import('@/platform/main/updater/updater')

export class UpdateManager {
  private static instance?: UpdateManager
  static getInstance = () => (UpdateManager.instance ??= new UpdateManager())

  private host!: UpdateHost
  private headers: Record<string, string> = {}
  private feedUrl = BUILT_IN_FEED
  private loaded?: Promise<Updater>
  private hasFirstResult = false
  private download?: AbortController

  /** Called once, at the start. It checks nothing by itself. */
  checkUpdate(host: UpdateHost) {
    this.host = host
    this.headers = { 'brolane-version': getAppVersion(), pcDeviceId: getDeviceId() }
    const report = (error: unknown) => this.reportFailure(error)
    on(UPDATE.CHECK_FOR_UPDATE, () => this.chooseAndCheck().catch(report))
    on(UPDATE.DOWNLOAD_UPDATE, () => this.downloadUpdate().catch(report))
    on(UPDATE.STOP_DOWNLOAD, () => this.stopDownload())
    on(UPDATE.CONFIRM_UPDATE, () => this.installNow().catch(report))
    on(APP_MESSAGE_ENUM.CLOSE_APP, () => {
      Storage.setItem('openTime', { openTime: '' })
      openMainWindow()?.destroy()
      app.quit()
    })
  }

  setWinUrl() {
    this.feedUrl = windowsFeed(Storage.getItem('serverRoomLabel'))
  }

  setIntelUrl() {
    this.feedUrl = MAC_INTEL_FEED
  }

  setAppM1Url() {
    this.feedUrl = MAC_ARM_FEED
  }

  async checkAndKillUpdateProcess() {
    if (isMac()) return
    try {
      const found = await runCommand('tasklist', ['/FI', `IMAGENAME eq ${UPDATE_PROCESS_IMAGE}`, '/FO', 'CSV', '/NH'])
      if (!found.toLowerCase().includes(UPDATE_PROCESS_IMAGE)) return
      await runCommand('taskkill', ['/im', UPDATE_PROCESS_IMAGE, '/f'])
    } catch (error) {
      __log.error(`[update] a leftover update process was not ended: ${errorText(error)}`)
    }
  }

  /** Runs the postponed installation. Whatever keeps it from that, the program starts as usual. */
  async downloadNotInstalled() {
    try {
      const { release, isAvailable } = await this.check()
      if (isAvailable) await this.updateInstall(release)
      else this.clearUpdateData()
    } catch (error) {
      __log.error(`[update] the postponed installation failed: ${errorText(error)}`)
      this.clearUpdateData()
    }
  }

  /** Installs the stored installer, provided that it is this release's. */
  async updateInstall(release: Release) {
    const { isDownloaded, startInstaller } = await loadFacility()
    const installer = Storage.getItem('updateDir')?.updateDir
    if (!installer || !(await isDownloaded(release, installer))) return this.clearUpdateData()
    await startInstaller(installer, { startsAgain: true })
    forgetPendingInstallation()
    Storage.setItem('openTime', { openTime: '' })
    app.quit()
    tellEnd()
  }

  clearUpdateData() {
    forgetPendingInstallation()
    if (!openMainWindow()) this.host.openWindows()
  }

  private updater(): Promise<Updater> {
    return (this.loaded ??= loadFacility().then(({ Updater }) => new Updater(getAppVersion())))
  }

  private get page() {
    return openMainWindow()?.page
  }

  private async chooseAndCheck() {
    if (!isMac()) this.setWinUrl()
    else if ((await getArchModule()) === 'arm64') this.setAppM1Url()
    else this.setIntelUrl()
    await this.check().catch((error) => {
      // During a download the page would take this for the download's failure, and cancel it.
      if (!this.download) throw error
      __log.error(`[update] no check during the download: ${errorText(error)}`)
    })
  }

  private async check() {
    const result = await (await this.updater()).check({ url: this.feedUrl, headers: this.headers })
    // The check for a postponed installation runs before there is a page that could announce what it has found.
    if (!this.page) return result
    const channel = this.hasFirstResult ? UPDATE.UPDATE_MESSAGE : UPDATE.APP_UPDATE_MESSAGE
    this.hasFirstResult = true
    this.page.send(channel, { info: result.release, test: result.isAvailable })
    return result
  }

  private async downloadUpdate() {
    if (this.download) return
    const { signal } = (this.download = new AbortController())
    const updater = await this.updater()
    try {
      await this.checkAndKillUpdateProcess()
      const info = await updater.download({
        signal,
        onProgress: (progress) => signal.aborted || this.page?.send(UPDATE.UPDATE_PROCESS, progress),
      })
      this.host.services.setRelaunchflags()
      this.host.services.setKillServiceflags()
      if (isMac()) this.quitMeansUpdate()
      this.page?.send(UPDATE.DOWNLOADED, { info, falg: true })
    } catch (error) {
      if (signal.aborted) return
      throw error
    } finally {
      // After a cancellation the field may hold the next download already.
      if (!signal.aborted) this.download = undefined
    }
    if (isMac()) await updater.installAtQuit()
  }

  private stopDownload() {
    this.download?.abort()
    this.download = undefined
  }

  private async installNow() {
    forgetPendingInstallation()
    if (isMac()) this.quitMeansUpdate()
    await (await this.updater()).quitAndInstall()
    tellEnd()
  }

  /** macOS: closing the window now stops the local services and ends the program, where it would only hide it. */
  private quitMeansUpdate() {
    this.host.services.setRelaunchflags()
    this.host.services.setRestartNowflags()
    globalThis.__quitFromUpdate = true
  }

  private async reportFailure(error: unknown) {
    const text = errorText(error)
    __log.error(`[update] ${text}`)
    if (error instanceof UpdateFailure) {
      if (error.kind === FailureKind.UNAUTHORIZED) __log.info('DOWNLOAD_UNAUTHORIZED')
      this.page?.send(CHANNEL_OF[error.kind])
    } else if (text.includes('EBUSY')) {
      await this.checkAndKillUpdateProcess()
      // As after a broken download, the window offers another try.
      this.page?.send(UPDATE.UPDATE_NETWORK_ERR)
    } else {
      this.page?.send(UPDATE.OTHER_ERRR, text)
    }
  }
}

/** For a start from the sources, where nothing opens the program again. */
const tellEnd = () => console.log('Tolvane ends here: the installer of its update has been started.')

/** Whether the user has put a downloaded update off until this start. macOS installs at the quit instead. */
export function hasPostponedInstallation(): boolean {
  const isPostponed = Storage.getItem('closeAfterUpdate')?.closeAfterUpdate === 1
  return isPostponed && Boolean(Storage.getItem('updateDir')?.updateDir) && !isMac()
}

export function forgetPendingInstallation() {
  Storage.setItem('closeAfterUpdate', { closeAfterUpdate: 0 })
  Storage.setItem('updateDir', { updateDir: '' })
}
