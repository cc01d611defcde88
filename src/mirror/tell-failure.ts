/** How mirroring and coordination tell the user of a failure. */
import { errorText } from '@/base/common/error-text'
import { t, type TextKey } from '@/base/texts'
import { logFrom } from '@/connection/log'
import { $message } from '@/ui-kit/feedback/message'

/** The user gets the text, the log gets the cause. */
export function tellFailure(text: TextKey, cause: unknown) {
  logFrom('mirror', text)(errorText(cause))
  $message.error(t(text))
}
