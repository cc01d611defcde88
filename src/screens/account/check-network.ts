/** Logging in and out needs the network. */
import { t } from '@/base/texts'
import { useCommonStore } from '@/state/common-store'
import { $message } from '@/ui-kit/feedback/message'

/** Tells the user when the network is down. */
export function checkNetwork(text = t('home.net-exception-check-ping')): boolean {
  const { netStatus } = useCommonStore()
  if (!netStatus) $message.error(text)
  return netStatus
}
