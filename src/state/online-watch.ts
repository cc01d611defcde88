/** Asks the account server again and again, so that the store knows whether the network is there. */
import { isWeb } from '@/base/common/build'
import { accountApi, failureText } from './account-api'
import { useCommonStore } from './common-store'
import { setFbNetStatus } from './server-reactions'

const CHECK_EVERY_MS = 5000

/** Starts the watch, which lasts as long as the page. */
export function isOnline() {
  if (isWeb) return
  void check()
  setInterval(check, CHECK_EVERY_MS)
}

/** Any answer, even an error, shows that the network is there. */
async function check() {
  try {
    await accountApi.getUserCookie()
    useCommonStore().SET_NET_STATUS(true)
    setFbNetStatus('200')
  } catch (error) {
    useCommonStore().SET_NET_STATUS(error !== 'Network Error')
    setFbNetStatus(failureText(error))
  }
}
