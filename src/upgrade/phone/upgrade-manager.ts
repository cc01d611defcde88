/** `UpgradeManager`: keeps which apps a phone must get and at which address, and opens the dialog that sends them. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { invoke } from '@/platform/channels'
import '@/protocol/common/main-channels'
import { useCommonStore } from '@/state/common-store'
import '../common/channels'

export const showUpgradeDialog = (data: boolean) =>
  useCommonStore().SET_DATA_GENERAL({ key: 'updateDialogIsShow', data })

export class UpgradeManager {
  private static instance?: UpgradeManager
  static getInstance = () => (UpgradeManager.instance ??= new UpgradeManager())

  /** Full paths, in the order of installation. */
  private files: string[] = []
  private baseUrl = ''

  getFiles = () => this.files
  getBaseUrl = () => this.baseUrl

  /** `files` are names in the folder of APK files; `baseUrl` is the phone's connection server. */
  async show_confirm_or_cancel_upgrade(show: boolean, files: string[] = [], baseUrl = '') {
    if (isWeb) return
    const folder = await invoke('upgrade/apkFolder').catch((error) => {
      commonLog(`[UpgradeManager] no APK folder: ${errorText(error)}`, 'error')
      return ''
    })
    this.files = files.map((name) => `${folder}/${name}`)
    this.baseUrl = baseUrl
    showUpgradeDialog(show)
  }

  /** @public */
  async UsbInstallApk(serial: string, path: string) {
    if (isWeb) return
    try {
      return await invoke('deviceManager/startInstallPro', serial, path)
    } catch (cause) {
      commonLog(`[UpgradeManager] installApk ${path} failed  ${errorText(cause)}`)
      throw new Error('installApk failed', { cause })
    }
  }

  /** Never fails. @public */
  async NetInstallApk(path: string, url: string) {
    if (isWeb) return
    await invoke('deviceManager/uploadSimpleFile', path, url).catch((error) =>
      commonLog(`[UpgradeManager] upload of ${path} failed: ${errorText(error)}`),
    )
  }
}
