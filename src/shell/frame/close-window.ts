/** What the title bar's close button does: ask, hide to the tray, or quit. */
import '@/base/common/window-bridge'
import { hybridBridge } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import { CloseMode } from '@/base/common/app-vocabulary'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { report } from './report'

/** Asks the user, unless a choice is remembered. */
export function closeMainPanel() {
  // The remembered flag alone decides here. The stored mode isn't read until the question is
  // skipped.
  if (!Storage.getItem('rememberCloseMode')) {
    commonLog('点击关闭按钮弹出退出方式弹窗')
    eventBus.emit(EVENT_BUS_ENUM.CLOSE_MAIN_PANEL_DIALOG)
    report(({ reportQuestion }) => reportQuestion())
    // Nothing is closed on this path; the dialog that hears the event takes over.
    return
  }
  commonLog('点击关闭按钮直接退出')
  // A beforeunload handler could hold up a close that is already decided, so it is taken off
  // first.
  window.onbeforeunload = null
  // With a remembered choice but no stored mode, the window is hidden.
  closeMainWindow(Storage.getItem('closeMode') ?? CloseMode.HIDE)
}

export function closeMainWindow(closeMode: string) {
  commonLog(`[header-pc] closeMode:${closeMode}`)
  // The request goes out before the report, whose code may still have to be loaded. The report is
  // made for whichever mode is passed.
  hybridBridge('closeMainWindow', { closeMode })
  report(({ reportMainWindowClose }) => reportMainWindowClose())
}

export function closeOtherWindow(moduleName: string) {
  commonLog('非主窗口关闭')
  hybridBridge('closeSlaveWindow', { moduleName })
  report(({ reportOtherWindowClose }) => reportOtherWindowClose(moduleName))
}
