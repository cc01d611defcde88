/** What the version page knows of the program's update, and what its button does with that. */
import { watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { UPDATE_MESSAGE_ENUM as UPDATE } from '@/base/common/app-channels'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import type { UpdateOffer } from '@/base/common/update-offer'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent, useChannel } from '@/base/listeners'
import { t, type TextKey } from '@/base/texts'
import { CommonMsgTips } from '@/base/topics'
import { send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'

const { PROCESS, COMPLETE } = UPGRADE_STATUS_ENUM

/** Returns what a click on the button does. */
export function useUpdateButton() {
  const store = useCommonStore()
  let updateInfo: UpdateOffer | undefined
  /** A click waits for the answer to a check. */
  let isAsked = false

  function checkUpdate() {
    if (store.netStatus) send(UPDATE.CHECK_FOR_UPDATE)
  }

  function hearAnswer(found: UpdateOffer) {
    store.HAS_UPDATER_RED_DOT(Boolean(found.test))
    updateInfo = found.test ? found : undefined
    if (isAsked && updateInfo) showUpdate(updateInfo)
    else if (isAsked) $message.success(t('config.current-is-latest'))
    isAsked = false
  }

  function hearFailure(reason: TextKey) {
    if (isAsked && updateInfo) showUpdate(updateInfo)
    else if (isAsked) $message.error(t(reason))
    isAsked = false
  }

  // The first answer since the start has a channel of its own. It may come this late when the feed was out of reach.
  useChannel(UPDATE.APP_UPDATE_MESSAGE, hearAnswer)
  useChannel(UPDATE.UPDATE_MESSAGE, hearAnswer)
  useChannel(UPDATE.UPDATE_NETWORK_ERR, () => hearFailure('home.net-exception-check-ping'))
  useChannel(UPDATE.LATEST_YML_ERR, () => hearFailure('config.server-exception'))
  useBusEvent(EVENT_BUS_ENUM.HAS_UPDATE_READOT, checkUpdate)
  watch(
    () => store.netStatus,
    (isOnline) => {
      if (isOnline) setEnableGloblaTips('netWork', false)
      checkUpdate()
    },
    { immediate: true },
  )

  return () => {
    if (!store.netStatus) {
      setEnableGloblaTips('netWork', true)
      CommonMsgTips.showFailNetWorkTips()
    } else if (updateInfo && [PROCESS, COMPLETE].includes(store.upgradeStatus)) {
      // The download has a dialog, which may be hidden.
      showUpdate(updateInfo)
    } else {
      // The last answer may be out of date: a release can come, and be withdrawn.
      isAsked = true
      checkUpdate()
    }
  }
}

function showUpdate(offer: UpdateOffer) {
  eventBus.emit(EVENT_BUS_ENUM.SILENT_DOWNLOAD, true, offer)
  sendTask({ eventId: EVENT.PC_UPDATE_DETECTED_CLICK_BTN, params: { click: 1 } })
}
