/** The login mode is kept twice: in the store for the screens, and in `Storage` for the next start. */
import type { UseLoginMode } from '@/base/common/app-vocabulary'
import { changeUseLogin } from '@/base/common/user'
import { useCommonStore } from '@/state/common-store'

export function setLoginMode(mode: UseLoginMode) {
  void changeUseLogin(mode)
  useCommonStore().SET_LOGIN_MODE(mode)
}
