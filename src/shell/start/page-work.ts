/**
 * The long-lived work of the main window's page, begun once its first screen is shown: the account, the watch over the
 * network, what other programs report of their settings, and reports of the program's use.
 */
import '@/base/common/service-bridge'
import { watch } from 'vue'
import { hybridBridge } from '@/base/bridge'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import { isLogin } from '@/base/common/user'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { isOldUserByeVersion } from '@/base/first-run'
import { getISMainWindow } from '@/base/page'
import { CommonMsgTips } from '@/base/topics'
import { on } from '@/platform/channels'
import { forgetSpace, listenerMsgCheckSpace } from '@/state/cloud-space'
import { useCommonStore } from '@/state/common-store'
import { reUploadLog } from '@/state/log-upload'
import { isOnline } from '@/state/online-watch'
import { useSystemStore } from '@/state/system-store'
import { exportBrolaneReport, isConfirmUpdateReport, loginSuccesReport, webStartEnter } from '../frame/shell-reports'
import { brolaneUvReport, enterBrolaneReport, reportStart } from './usage-reports'

export async function startPageWork() {
  // Before the first request, whose failure is told once.
  if (getISMainWindow()) allowTips()
  eventBus.on(EVENT_BUS_ENUM.QUIT_NOTIFY, CommonMsgTips.quitAppTips)
  eventBus.on(EVENT_BUS_ENUM.INIT_USERINFO, initUserInfo)
  eventBus.on(EVENT_BUS_ENUM.LOGIN, loginSuccesReport)
  eventBus.on(EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE, checkSpace)
  if (isWeb) await readWebUser()
  else {
    reportStart()
    followSettings()
    // Not waited for: the database may be locked for seconds.
    readSettings().catch((error) => commonLog(`The switches are not reported: ${error}`, 'error'))
    await initUserInfo()
    readLoginItem()
    commonLog(`current user isOldUserByeVersion:${isOldUserByeVersion()}`)
  }
  isOnline()
  enterBrolaneReport()
  if (isWeb) return
  reportUse()
  if (getISMainWindow()) reUploadLog()
}

async function readWebUser() {
  const store = useCommonStore()
  if (isLogin()) {
    await store.GET_USER_INFO()
    await store.INIT_ACCOUNT_SETUP_INFO()
  } else {
    await store.GET_USER_DETAIL_INFO().catch(() => {})
    if (!store.userInfo.token) return
    // Somebody known by their cookies alone has settings too: the first save would replace them with the defaults.
    await store.GET_APP_CONFIG(store.userInfo.openId)
  }
  webStartEnter()
}

/** The switches are reported only once they are read: until then the store holds their defaults. */
async function readSettings() {
  const store = useCommonStore()
  await store.settingsRead()
  brolaneUvReport(store.appInfo)
}

async function initUserInfo() {
  commonLog('initUserInfo')
  await useCommonStore().GET_USER_INFO()
  commonLog('initUserInfo after')
}

function readLoginItem() {
  hybridBridge('getLoginItemSettings', undefined, ({ openAtLogin }) => {
    useCommonStore().SET_LOGIN_ITEM(openAtLogin)
    commonLog(`[getLoginItemSettings]:${openAtLogin}`)
  })
}

function followSettings() {
  const store = useCommonStore()
  eventBus.on(EVENT_BUS_ENUM.LOGOUT, forgetSpace)
  watch(
    () => store.checkLoginMode,
    (mode) => commonLog(`mode值:${mode}`),
    { immediate: true },
  )
  watch(
    () => store.appInfo.logOutMode,
    (mode) => Storage.setItem('MAC_LOGOUTMODE', String(mode)),
    { immediate: true },
  )
}

function allowTips() {
  setEnableGloblaTips('netWork', true)
  setEnableGloblaTips('spaceFull', true)
  setEnableGloblaTips('sfTipsComplete', false)
}

function reportUse() {
  exportBrolaneReport()
  on(APP_MESSAGE_ENUM.EXPORT_BROLANE_REPORT, () => {
    if (useSystemStore().sys.isWin) void checkSpace()
    exportBrolaneReport()
  })
  Storage.setItem('notificationDownloadImage', false)
  commonLog('notificationDownloadImage is reset')
  isConfirmUpdateReport()
}

function checkSpace() {
  return listenerMsgCheckSpace(async (question) => {
    const { albumApi } = await import('@/album/album-api')
    return albumApi.getPcSpaceModuleDetail(question)
  })
}
