/** What the version page knows of the program's update, and what its button does with that. */
import { watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { setEnableGloblaTips } from '@/base/common/tip-flags'
import type { UpdateOffer } from '@/base/common/update-offer'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent, useChannel } from '@/base/listeners'
import { t } from '@/base/texts'
import { CommonMsgTips } from '@/base/topics'
import { send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'

/** Returns what a click on the button does. */
export function useUpdateButton() {
  const store = useCommonStore()
  /** The last check has answered that there is none. A feed that can't be read tells nothing either way. */
  let noUpdate = false
  let updateInfo: UpdateOffer | undefined

  function checkUpdate() {
    if (store.netStatus) send(UPDATE_MESSAGE_ENUM.CHECK_FOR_UPDATE)
  }

  useChannel(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, (found) => {
    noUpdate = !found.test
    store.HAS_UPDATER_RED_DOT(!noUpdate)
    if (found.test) updateInfo = found
  })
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
    if (noUpdate) $message.success(t('config.current-is-latest'))
    else if (!store.netStatus) {
      setEnableGloblaTips('netWork', true)
      CommonMsgTips.showFailNetWorkTips()
    } else if (!updateInfo) checkUpdate()
    else {
      eventBus.emit(EVENT_BUS_ENUM.SILENT_DOWNLOAD, true, updateInfo)
      sendTask({ eventId: EVENT.PC_UPDATE_DETECTED_CLICK_BTN, params: { click: 1 } })
    }
  }
}
