/** Joins the settings to the main process. */
import '../common/channels'
import { on } from '@/platform/main/channels'
import { showFolder } from './open-folder'
import { saveReportSwitch } from './report-switch'

export default function install() {
  on('settings/saveReportSwitch', (_sender, isOn) => saveReportSwitch(isOn))
  // A folder that can't be created is only logged: `showFolder` catches the error, so the caller
  // isn't told.
  on('settings/openFolder', (_sender, path) => showFolder(path))
}
