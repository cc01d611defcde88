/** Tells the user why an attachment or a report has not arrived. */
import { commonLog } from '@/base/common/log'
import { t, type TextKey } from '@/base/texts'
import { failureText } from '@/state/account-api'
import { $message } from '@/ui-kit/feedback/message'

export function handleHttpFiveCodeErr(error: unknown) {
  commonLog(`feedback error:${failureText(error)}`, 'error')
  const message = messageFor(typeof error === 'string' ? error : '')
  if (message) $message.error(t(message))
}

function messageFor(failure: string): TextKey | undefined {
  if (failure.includes('timeout')) return 'config.network-timeout'
  if (/code 50[1-4]/.test(failure)) return 'config.server-exception'
  return failure.includes('code 500') ? undefined : 'config.commit-failed'
}
