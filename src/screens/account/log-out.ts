/** The logout that a user asks for. */
import { isLogin } from '@/base/common/user'
import { t } from '@/base/texts'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'

/** False when the server has refused it, or wasn't reached: the user is told, and stays signed in. */
export async function logOut(): Promise<boolean> {
  await useCommonStore().LOG_OUT()
  if (!isLogin()) return true
  $message.error(t('home.log-out-failed'))
  return false
}
