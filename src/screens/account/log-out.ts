/** The logout that a user asks for. */
import { t } from '@/base/texts'
import { useCommonStore } from '@/state/common-store'
import { hasAccount } from '@/state/logged-in'
import { $message } from '@/ui-kit/feedback/message'

/** False when the server has refused it, or wasn't reached: the user is told, and stays signed in. */
export async function logOut(): Promise<boolean> {
  await useCommonStore().LOG_OUT()
  if (!hasAccount()) return true
  $message.error(t('home.log-out-failed'))
  return false
}
