/** Tells the user why an attachment or a report has not arrived. */
import { commonLog } from '@/base/common/log'
import { t, type TextKey } from '@/base/texts'
import { failureText } from '@/state/account-api'
import { $message } from '@/ui-kit/feedback/message'

export function handleHttpFiveCodeErr(error: unknown) {
  commonLog(`feedback error:${failureText(error)}`, 'error')
  $message.error(t(messageFor(typeof error === 'string' ? error : '')))
}

function messageFor(failure: string): TextKey {
  if (failure.includes('timeout')) return 'config.network-timeout'
  return /code 50[0-4]/.test(failure) ? 'config.server-exception' : 'config.commit-failed'
}
