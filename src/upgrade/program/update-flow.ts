/**
 * The update flow: the main process finds, downloads and installs it; this asks for each step, keeps
 * what the dialogs show, and reacts when the network goes. An update that is forced ends the program when it is refused.
 */
import { reactive, toRefs, watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { APP_MESSAGE_ENUM, MENU_MESSAGE_ENUM, UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import { UpgradeWay, type UpdateInfo, type UpdateOffer } from '@/base/common/update-offer'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { CommonMsgTips } from '@/base/topics'
import { once, send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { useSystemStore } from '@/state/system-store'
import { $message } from '@/ui-kit/feedback/message'
import { useBusEvent, useChannel } from '@/base/listeners'

export enum UpdateStep {
  NONE = 0,
  OFFERED = 1,
  DOWNLOADING = 2,
  /** It waits for the restart. */
  DOWNLOADED = 3,
}

/** Lets the user see the first screen before a dialog covers it. */
const SHOW_AFTER_MS = 800
const GUIDE_AFTER_MS = 1000
/** macOS checks the package in the meantime. */
const MAC_CHECK_MS = 5000
const MAC_SECOND_CHECK_MS = 3000

/** `updateReport`'s number of the button. */
enum Button {
  UPDATE = 1,
  NOT_NOW = 2,
}

function updateReport(restartNow: boolean, button: Button) {
  sendTask({ eventId: restartNow ? EVENT.PC_CLICK_RESTART_NOW : EVENT.PC_CLICK_FORCED_UPDATATE, params: { button } })
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** An update has been downloaded, and `Storage` has its path under this name. */
    updateDir: () => void
  }
}

const { PROCESS, CANCEL, COMPLETE } = UPGRADE_STATUS_ENUM

export function useUpdateFlow() {
  const store = useCommonStore()
  const { sys, win } = useSystemStore()

  const state = reactive({
    updateStep: UpdateStep.NONE,
    offered: undefined as UpdateInfo | undefined,
    updateProgress: 0,
    updateAllProgress: 0,
    showUpdateDig: false,
    /** The question whether a running download is to be cancelled. */
    showDig: false,
    showNoNetDig: false,
    /** The network went while an update was offered or downloaded. */
    upgradeWayDig: false,
  })
  /** The settings show the update themselves. */
  let isShowAppDig = false
  /** The dialog was opened from the settings. */
  let setUpdateClick = false
  /** macOS: the last installation failed for want of an administrator's rights. */
  let unauthorizer = false
  let showBubbledig = false

  const isForced = () => state.offered?.upgradeWay === UpgradeWay.FORCED
  const closeApp = () => send(APP_MESSAGE_ENUM.CLOSE_APP)

  function offer({ info }: UpdateOffer) {
    state.offered = info
    state.updateStep = UpdateStep.OFFERED
  }

  function showNetworkTip() {
    setEnableGloblaTips('netWork', true)
    CommonMsgTips.showFailNetWorkTips()
  }

  function showGuideOnce() {
    if (!showBubbledig) eventBus.emit(EVENT_BUS_ENUM.SHOW_GUIDE_BUBBLE)
    showBubbledig = true
  }

  // Looking for an update.

  const checkUpdate = () => send(UPDATE_MESSAGE_ENUM.CHECK_FOR_UPDATE)

  /** The answer to the first check since the program was started. */
  useChannel(UPDATE_MESSAGE_ENUM.APP_UPDATE_MESSAGE, (found) => {
    store.HAS_UPDATER_RED_DOT(Boolean(found.test))
    if (found.test) {
      offer(found)
      setTimeout(() => (state.showUpdateDig ||= !isShowAppDig), SHOW_AFTER_MS)
    } else {
      setTimeout(() => eventBus.emit(EVENT_BUS_ENUM.SHOW_GUIDE_BUBBLE), GUIDE_AFTER_MS)
    }
  })

  useBusEvent(EVENT_BUS_ENUM.APP_UPDATE_MESSAGES, (isTakenOver) => {
    isShowAppDig = isTakenOver
    checkUpdate()
  })

  /** The answer to every later check. */
  useChannel(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, (found) => {
    if (isShowAppDig && found.test) state.offered = found.info
  })

  useBusEvent(EVENT_BUS_ENUM.SILENT_DOWNLOAD, (isClicked, found) => {
    setUpdateClick = isClicked
    if (state.updateStep === UpdateStep.NONE) offer(found)
    state.showUpdateDig = true
    if (sys.isMac && state.updateStep === UpdateStep.DOWNLOADED && unauthorizer) updateNow()
  })

  if (sys.isMac) {
    useChannel(MENU_MESSAGE_ENUM.MENU_CHECK_UPDATE, () => {
      checkUpdate()
      once(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, (found) => {
        if (!found.test) return $message.success(t('config.current-is-latest'))
        if (state.updateStep === UpdateStep.NONE) offer(found)
        state.showUpdateDig = true
      })
    })
    Storage.setItem('updateTime', Date.now())
    useChannel(APP_MESSAGE_ENUM.MAC_CHEK_UPDATE_AGAIN, () => {
      if (store.hasUpdateRedDot) state.showUpdateDig = true
      else checkUpdate()
    })
  }

  // Downloading and installing it.

  function updateNow() {
    if (state.upgradeWayDig) return showNetworkTip()
    if (!unauthorizer) state.updateStep = UpdateStep.DOWNLOADING
    store.SET_UPGRADE_STATUS(PROCESS)
    send(UPDATE_MESSAGE_ENUM.DOWNLOAD_UPDATE)
    updateReport(!isForced(), Button.UPDATE)
  }

  useChannel(UPDATE_MESSAGE_ENUM.UPDATE_PROCESS, ({ total, transferred }) => {
    state.updateAllProgress = total
    state.updateProgress = transferred
  })

  useChannel(UPDATE_MESSAGE_ENUM.DOWNLOADED, ({ info, falg }) => {
    store.SET_UPGRADE_STATUS(COMPLETE)
    // There is nothing left to cancel.
    state.showDig = false
    if (!falg) return
    if (isForced()) {
      Storage.setItem('updateNow', 1)
      send(UPDATE_MESSAGE_ENUM.CONFIRM_UPDATE)
      return
    }
    offerRestart()
    unauthorizer = false
    Storage.setItem('updateDir', { updateDir: info.downloadedFile })
    eventBus.emit('updateDir')
  })

  function offerRestart() {
    const showAsDownloaded = () => (state.updateStep = UpdateStep.DOWNLOADED)
    if (win.isCollapse) {
      state.showUpdateDig = false
      showAsDownloaded()
    } else if (sys.isMac && unauthorizer) {
      setTimeout(showAsDownloaded, MAC_SECOND_CHECK_MS)
    } else if (sys.isMac) {
      setTimeout(() => {
        if (state.updateStep === UpdateStep.DOWNLOADING) showAsDownloaded()
        state.showUpdateDig = true
      }, MAC_CHECK_MS)
    } else {
      showAsDownloaded()
      state.showUpdateDig = true
    }
  }

  useChannel(UPDATE_MESSAGE_ENUM.DOWNLOAD_UNAUTHORIZED, () => {
    commonLog('DOWNLOAD_UNAUTHORIZED')
    $message.error(t('home.update-needs-administrator'))
    state.showUpdateDig = false
    unauthorizer = true
  })

  // Putting it off.

  function notUpdate() {
    commonLog(`notUpdate:${state.offered?.upgradeWay}`)
    showGuideOnce()
    if (isForced()) return closeApp()
    state.showUpdateDig = false
    updateReport(true, Button.NOT_NOW)
  }

  function closeUpdateDig() {
    commonLog(`closeUpdateDig:${state.offered?.upgradeWay}`)
    showGuideOnce()
    if (isForced()) closeApp()
    else if (state.updateStep === UpdateStep.DOWNLOADING) state.showDig = true
    else {
      if (state.updateStep === UpdateStep.DOWNLOADED) Storage.setItem('closeAfterUpdate', { closeAfterUpdate: 1 })
      state.showUpdateDig = false
    }
    sendTask({ eventId: EVENT.PC_CONFIRM_UPDATE, params: { click: 2 } })
  }

  /** The download goes on. */
  function minimize() {
    state.showUpdateDig = false
  }

  function continueDownLoad() {
    store.SET_UPGRADE_STATUS(PROCESS)
    state.showDig = false
  }

  function stopDownLoad() {
    state.updateAllProgress = state.updateProgress = 0
    send(UPDATE_MESSAGE_ENUM.STOP_DOWNLOAD)
    state.updateStep = UpdateStep.OFFERED
    if (setUpdateClick && !isForced()) state.showUpdateDig = false
    store.SET_UPGRADE_STATUS(CANCEL)
    state.showDig = false
  }

  // When it fails.

  function downloadBroke() {
    if (state.updateStep !== UpdateStep.DOWNLOADING) return
    showNetworkTip()
    if (isForced()) state.showNoNetDig = true
    else stopDownLoad()
  }

  /** The disk is full, say, or the installer doesn't start. The update is offered again. */
  function installationFailed() {
    if (state.updateStep < UpdateStep.DOWNLOADING) return
    $message.error(t('home.an-zhuang-shi-bai'))
    stopDownLoad()
  }

  useChannel(UPDATE_MESSAGE_ENUM.UPDATE_NETWORK_ERR, downloadBroke)
  useChannel(UPDATE_MESSAGE_ENUM.UPDATE_SHA512, () => {
    if (state.updateStep === UpdateStep.DOWNLOADING) downloadBroke()
    else installationFailed()
  })
  useChannel(UPDATE_MESSAGE_ENUM.ERROR_UPDATE_PROCESS, installationFailed)
  useChannel(UPDATE_MESSAGE_ENUM.OTHER_ERRR, installationFailed)

  watch(
    () => store.netStatus,
    (isOnline) => {
      if (isOnline) {
        setEnableGloblaTips('netWork', false)
        state.upgradeWayDig = false
        checkUpdate()
        return
      }
      const isDownloading = state.updateStep === UpdateStep.DOWNLOADING
      if (isForced() && isDownloading) state.showNoNetDig = true
      else if (isDownloading || state.updateStep === UpdateStep.OFFERED) state.upgradeWayDig = true
      if (!isForced() && isDownloading) stopDownLoad()
      store.HAS_UPDATER_RED_DOT(false)
    },
  )
  // Not by running the watcher at once: that would switch off the network tip which the page's start has switched on.
  if (store.netStatus) checkUpdate()

  /** A forced download that moves again has its network back. */
  watch(
    () => state.updateProgress,
    (transferred) => {
      if (isForced() && transferred !== state.updateAllProgress) state.showNoNetDig = transferred === 0
    },
  )

  return {
    ...toRefs(state),
    ...{ updateNow, notUpdate, closeUpdateDig, minimize, continueDownLoad, stopDownLoad },
    noNetConfirm: closeApp,
  }
}
