/** Web build: somebody else has signed in to the browser while the page holds changes that aren't uploaded. */
import { nextTick, onScopeDispose } from 'vue'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { accountApi, failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { openLogins } from '../login/open-logins'
import { startAnew } from '../login/web-login'
import type { ModalState } from './modal-state'

export function useOthersLogin({ dialogName, initModal }: ModalState, showLogin: () => void) {
  function ask() {
    // A logout asks about the changes itself.
    const isLoggingOut = useCommonStore().checkLoginMode === UseLoginMode.ACTIVE_MODE
    if (!isLoggingOut && openLogins.count === 0) dialogName.value = 'othersLogin'
  }
  onScopeDispose(eventBus.on('others-login-found', ask))
  // Another tab has brought the login back, by which the changes go up.
  onScopeDispose(eventBus.on('own-login-found', () => dialogName.value === 'othersLogin' && initModal()))

  async function signInAgain() {
    initModal()
    // Otherwise the site would take the login that it has, and ask for none.
    await accountApi.logOut().catch((error) => commonLog(`The other login has not ended: ${failureText(error)}`))
    await nextTick()
    showLogin()
  }

  return { signInAgain, startAnew }
}
