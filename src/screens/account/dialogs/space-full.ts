/** The notice that the cloud space is full. The desktop shows it at most once in a run. */
import { ref } from 'vue'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { isEnableGloblaTips, setEnableGloblaTips } from '@/base/common/tip-flags'
import type { GlobalMessage } from '@/base/topics'
import { useCommonStore } from '@/state/common-store'
import { report } from '../reports'
import type { Logout } from './logout'
import type { ModalState } from './modal-state'

/** A failed sync that is reported within this time gets no toast beside the notice. */
const SAME_FAILURE_MS = 300
const MODELS: Record<string, string | undefined> = { 0: 'photo', 2: 'note' }

export function useSpaceFull({ dialogName, initModal, showOnly }: ModalState, logout: Logout) {
  const store = useCommonStore()
  const noTipForLater = ref(false)
  let spaceFullData: unknown = ''

  const alertKey = () =>
    isWeb ? (`${store.userInfo.openId}-cloud_space_full_alert` as const) : 'cloud_space_full_alert'

  function takeSpaceFull({ exdata }: GlobalMessage) {
    spaceFullData = exdata ?? ''
    const isWanted = isEnableGloblaTips('spaceFull') && !Storage.getItem(alertKey())
    if (isWeb) {
      if (isWanted) dialogName.value = 'spaceFull'
      return
    }
    if (isWanted && !isEnableGloblaTips('sfTipsComplete')) {
      showOnly('spaceFull')
      report({ pc: 'PC_CLOUD_SAPCE_DIG_SHOW' }, { exposure: 1 })
    }
    setEnableGloblaTips('sfTipsComplete', true)
    setTimeout(() => setEnableGloblaTips('spaceFull', false), SAME_FAILURE_MS)
  }

  function onCloudSpaceFullConfirm() {
    if (noTipForLater.value) Storage.setItem(alertKey(), Date.now())
    if (logout.isPending()) {
      logout.confirmLogOut()
      commonLog('onCloudSpaceFullConfirm - confirmLogOut:true')
    }
    initModal()
    const model = MODELS[moduleIn(spaceFullData)] ?? 'photo&&note'
    report({ pc: 'PC_I_KNOW_BTN_CLICK', web: 'WEB_I_KNOW_BTN_CLICK' }, { is_check: Number(noTipForLater.value), model })
  }

  return { noTipForLater, takeSpaceFull, onCloudSpaceFullConfirm }
}

/** The module whose sync met the full space; "" when the message doesn't say. */
function moduleIn(exdata: unknown): string {
  try {
    return String((typeof exdata === 'string' ? JSON.parse(exdata) : exdata).modeleId ?? '')
  } catch {
    return ''
  }
}
