/** Web build: takes over a login that has ended in the site's frame. The browser's cookies have it now. */
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { failureText } from '@/state/account-api'
import { isOthersLogin } from '@/state/browser-login'
import { useCommonStore } from '@/state/common-store'
import { giveUpChanges, hasUnsentChanges, uploadChanges } from '@/state/unsent-changes'

/** Never rejects. What waited for a login that had expired is uploaded, unless the new login is another account's. */
export async function takeOverWebLogin() {
  try {
    if (await isOthersLogin()) return hasUnsentChanges() ? eventBus.emit('others-login-found') : startAnew()
    await useCommonStore().GET_USER_DETAIL_INFO()
  } catch (error) {
    commonLog(`The login could not be taken over: ${failureText(error)}`, 'error')
  }
  await uploadChanges()
}

/** All that the page holds is another account's, and so is the note that its address may name. */
export function startAnew() {
  giveUpChanges()
  sessionStorage.clear()
  history.replaceState(null, '', location.pathname)
  location.reload()
}
