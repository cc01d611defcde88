/** Puts a text on the system's clipboard and says so. */
import { writeClipboard } from '@/base/clipboard'
import { commonLog } from '@/base/common/log'
import { t } from '@/base/texts'
import { $message } from '@/ui-kit/feedback/message'

/** Resolves with whether the text was copied. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await writeClipboard({ 'text/plain': text })
  } catch (error) {
    commonLog(`copy error:${error}`, 'error')
    return false
  }
  $message.success(t('config.copy-success'))
  return true
}
