/** Joins the program's own update and the upgrade of the phone's apps to the main process. */
import { PathUtil } from '@/base/main/paths'
import { handle } from '@/platform/main/channels'
import { stat } from '@/platform/main/files/disk'
import '../common/channels'
import { UpdateManager, type UpdateHost } from './update-manager'

export default function install(host: UpdateHost) {
  UpdateManager.getInstance().checkUpdate(host)
  handle('upgrade/apkFolder', apkFolder)
}

/** Where the phone's apps aren't installed beside the program, the folder in TOLVANE_APK_STAND_IN takes their place. */
async function apkFolder(): Promise<string> {
  const folder = PathUtil.getUpdateApkPath()
  return (await stat(folder)) ? folder : (process.env.TOLVANE_APK_STAND_IN ?? folder)
}
