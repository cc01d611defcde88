/** Skipping the login: data that an earlier account has synced to this computer is cleared first, if the user agrees. */
import { nextTick, ref } from 'vue'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { CommonMsg } from '@/base/common/sync-messages'
import { CommonMsgTips } from '@/base/topics'
import { useGlobalMessages } from '../global-messages'
import { setLoginMode } from '../login-mode'
import { report } from '../reports'
import { tellSyncService } from '../sync-commands'
import { AccountModalNames, type DialogName } from '../vocabulary'

export function useSkipLogin(onSkipped: () => void) {
  const dialogName = ref<DialogName>('')

  function checkSyncedData() {
    CommonMsgTips.showCheckSyncDataTips()
    tellSyncService(CommonMsg.CHECK_SYNCED_DATA_COMMON)
  }

  function clearSyncedData() {
    CommonMsgTips.showClearDataTips()
    tellSyncService(CommonMsg.CLEAR_SYNCED_LOCAL_DATA_COMMON)
  }

  async function skip() {
    await nextTick()
    report({ pc: 'PC_LOGIN_SKIP' }, { click: 1 })
    setLoginMode(UseLoginMode.LAST_MODE)
    onSkipped()
  }

  useGlobalMessages({
    [CommonMsg.IS_HAS_SYNCED_DATA_COMMON]({ exdata }) {
      CommonMsgTips.closeGlobalTips()
      if (exdata === '0') void skip()
      if (exdata === '1') dialogName.value = AccountModalNames.LOG_IN_BEFORE_MODAL
    },
    [CommonMsg.FINISH_CLEAR_SYNCED_DATA_COMMON]() {
      CommonMsgTips.closeGlobalTips()
      dialogName.value = ''
      void skip()
    },
  })

  return { dialogName, checkSyncedData, clearSyncedData }
}
