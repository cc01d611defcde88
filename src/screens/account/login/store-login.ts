/** Takes over a finished login. It goes on to its end also when the login dialog is closed meanwhile. */
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { CommonMsgTips } from '@/base/topics'
import { loginRecord } from '@/data/common/account'
import { failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { setLoginMode } from '../login-mode'

/** Never rejects. After a failure the record stays stored, but the login isn't announced. */
export async function storeLogin(values: string[], clearCache: () => Promise<void>) {
  commonLog('login-success')
  try {
    Storage.setItem('userInfo', loginRecord(values))
    setLoginMode(UseLoginMode.LAST_MODE)
    await useCommonStore().GET_USER_DETAIL_INFO()
    Storage.removeItem('calendarType')
    await clearCache()
    CommonMsgTips.loginSuccessHandle()
  } catch (error) {
    commonLog(`login error:${failureText(error)}`, 'error')
  }
}
