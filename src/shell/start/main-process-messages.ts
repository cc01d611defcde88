/**
 * What the main process tells the page of its own accord. The listeners stand before the page has loaded, because its
 * first messages come right then.
 */
import '@/base/common/service-bridge'
import { hybridBridge } from '@/base/bridge'
import {
  APP_MESSAGE_ENUM,
  NOTIFICATION_MESSAGE_ENUM,
  SERVER_MESSAGE_ENUM,
  TEST_MESSAGE_ENUM,
  WINDOW_MESSAGE_ENUM,
} from '@/base/common/app-channels'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import { commonLog } from '@/base/common/log'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { getISMainWindow } from '@/base/page'
import { openLink } from '@/base/system-calls'
import { setLocale, t } from '@/base/texts'
import { CommonMsgTips } from '@/base/topics'
import { on, send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { LanguageManager } from '@/state/language-manager'
import { quitTaskManagerInstance } from '@/state/quit-tasks'
import { useSystemStore } from '@/state/system-store'
import { $message } from '@/ui-kit/feedback/message'

export function listenToMainProcess() {
  // The window's role is read once, here, so it must be settled before this call: a page that
  // becomes the main window later gets none of these extra listeners.
  if (getISMainWindow()) listenAsMainWindow()

  on(NOTIFICATION_MESSAGE_ENUM.SYNC_NOTIFI_CLOSE, CommonMsgTips.closeSyncTips)
  on(NOTIFICATION_MESSAGE_ENUM.QUEST_NOTIFY_OPEN_LINK, openLink)
  // The language is chosen only after its locale is set. If `setLocale` rejects, `chooseLanguage`
  // doesn't run.
  on(TEST_MESSAGE_ENUM.TEST_SWICTH_LANG, async (language) => {
    await setLocale(language)
    LanguageManager.chooseLanguage(language)
  })
  // The answer goes back as a message on a channel of its own, not as a return value.
  on(WINDOW_MESSAGE_ENUM.GET_MAIN_WINDOW_VISIBLITY_STATE, () => {
    const visibleState = document.visibilityState
    commonLog(`visibleState:${visibleState}`)
    send(WINDOW_MESSAGE_ENUM.GET_MAIN_WINDOW_VISIBLITY_STATE_REPLY, { visibleState })
  })
  quitTaskManagerInstance.registerQuitEvent()
}

function listenAsMainWindow() {
  // One after the other: the setup info is asked for once the account has been read, and not at
  // all if that read rejects.
  on(APP_MESSAGE_ENUM.LOGIN_IN, async () => {
    commonLog('login relaod userInfo')
    await useCommonStore().GET_USER_INFO()
    await useCommonStore().INIT_ACCOUNT_SETUP_INFO()
  })
  on(APP_MESSAGE_ENUM.OPEN_LOGIN_DIALOG, () => {
    commonLog('OPEN_LOGIN_DIALOG')
    eventBus.emit(EVENT_BUS_ENUM.EVOKE_LOGIN)
  })
  on('desktop/openFailed', (target) => $message.error(t('home.cannot-open', target)))
  // `isMac` is read at this moment, not for each message, so the system store must know the
  // platform by now.
  if (useSystemStore().sys.isMac) on(SERVER_MESSAGE_ENUM.OPEN_DIALOG, startMacServices)
}

/** Starts the macOS services that the main process found stopped, unless an update is being installed. */
function startMacServices() {
  // Read anew for each message, so an update that has begun since the last one is noticed.
  const { upgradeStatus } = useCommonStore()
  if (upgradeStatus === UPGRADE_STATUS_ENUM.PROCESS) {
    commonLog(`mac升级过程中：不检测服务状态${upgradeStatus}`)
    return
  }
  // The callback does no more than log. The line after this call doesn't wait for it, so the log
  // can show the two in either order.
  hybridBridge('openMacAllService', undefined, () => commonLog('start server mac'))
  commonLog('addServerEventByMac:SERVER_MESSAGE_ENUM.OPEN_DIALOG')
}
