/** The tray icon: a way back to the main window and a way to quit, in the program's language. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { DEFAULT_LANGUAGE } from '@/base/common/languages'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { appPaths } from '@/platform/main/app-paths'
import { on } from '@/platform/main/channels'
import { setTray } from '@/platform/main/tray'

interface TrayTexts {
  quit_app: string
  app_name: string
  open_main_win: string
}

/** @public */
export const TRAY_TRANSLATE_FIELD_MAP: Record<string, TrayTexts> = {
  in_ID: { quit_app: 'Tutup aplikasi', app_name: 'Tolvane', open_main_win: 'Buka jendela utama' },
  en_US: { quit_app: 'Close app', app_name: 'Tolvane', open_main_win: 'Open main window' },
  th_TH: { quit_app: 'ปิดแอป', app_name: 'Tolvane', open_main_win: 'เปิดหน้าต่างหลัก' },
  zh_TW: { quit_app: '關閉應用程式', app_name: '拓澜', open_main_win: '打開主視窗' },
  hi_IN: { quit_app: 'ऐप बंद करें', app_name: 'Tolvane', open_main_win: 'मुख्य विंडो खोलें' },
  ms_MY: { quit_app: 'Tutup aplikasi', app_name: 'Tolvane', open_main_win: 'Buka tetingkap utama' },
  zh_CN: { quit_app: '关闭应用', app_name: '拓澜', open_main_win: '打开主窗口' },
  ru_RU: { quit_app: 'Закрыть приложение', app_name: 'Tolvane', open_main_win: 'Открыть основное окно' },
  ar_EG: { quit_app: 'إغلاق التطبيق', app_name: 'Tolvane', open_main_win: 'فتح النافذة الرئيسية' },
}

const MAC_ICON = 'macIconTemplate@2x.png'

export function initTray() {
  const icon = iconFile()
  __log.info(`iconpath:${icon}`)
  showTray(icon, Storage.getItem('currentLanguage') ?? DEFAULT_LANGUAGE)
  on(APP_MESSAGE_ENUM.APP_LANG_SCHEME_CHANGE, (_sender, { lang }) => showTray(icon, lang))
}

/** Chosen by the real system, since each tray reads only its own picture format. */
function iconFile(): string {
  if (process.platform === 'win32') return join(appPaths.exeDir, 'logo.ico')
  if (process.platform !== 'darwin') return join(appPaths.exeDir, 'snoretoast.png')
  // A build that isn't packaged has no resources folder.
  const packaged = join(appPaths.resources, MAC_ICON)
  return existsSync(packaged) ? packaged : join(appPaths.exeDir, MAC_ICON)
}

function showTray(icon: string, language: string) {
  const { quit_app, app_name, open_main_win } =
    TRAY_TRANSLATE_FIELD_MAP[language] ?? TRAY_TRANSLATE_FIELD_MAP[DEFAULT_LANGUAGE]!
  void setTray({
    icon,
    tooltip: app_name,
    menu: [
      {
        label: open_main_win,
        click() {
          __log.info('appIcon open:mainWindow initialized completed')
          showWindows()
        },
      },
      { label: quit_app, click: () => app.quit() },
    ],
    click() {
      __log.info('appIcon restore')
      __log.info('appIcon restore:mainWindow initialized completed')
      showWindows()
      openMainWindow()?.page.send(APP_MESSAGE_ENUM.EXPORT_BROLANE_REPORT)
    },
  })
}

function showWindows() {
  for (const window of globalThis.__windows.values()) if (!window.isDestroyed()) window.showInactive()
  openMainWindow()?.show()
}
