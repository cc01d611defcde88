/** Lets the user choose a folder that the mirroring program can save its videos in. */
import { guid } from '@/base/common/random-words'
import { onScopeDispose } from 'vue'
import { commonLog } from '@/base/common/log'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import * as files from '@/platform/files'
import { $message } from '@/ui-kit/feedback/message'
import { useDirectoryPicker } from '@/ui-kit/helpers/directory-picker'
import { delayed } from '../delayed'

const TOAST_AFTER_MS = 200

/** Returns the function that opens the chooser. The callback gets only folders that will do. */
export function useFolderChoice(take: (path: string) => void) {
  const { openDirectory } = useDirectoryPicker()
  const toast = delayed(TOAST_AFTER_MS)
  const allowEscape = (isAllowed: boolean) => eventBus.emit(EVENT_BUS_ENUM.VDIALOG, isAllowed)
  onScopeDispose(() => allowEscape(true))

  async function check(path: string) {
    allowEscape(true)
    if (path.includes('%')) {
      toast.run(() =>
        $message({ message: t('config.choose-another-folder'), type: 'error', customClass: 'common-message' }),
      )
    } else if (await checkPathWritable(path)) take(path)
    else $message.error(t('config.no-access-to-path'))
  }

  return () => {
    allowEscape(false)
    openDirectory('store', check)
  }
}

async function checkPathWritable(folder: string): Promise<boolean> {
  // A name that no file of the user's has.
  const probe = `${folder}/.write-test-${guid()}`
  try {
    await files.write(probe, 'test')
    const isThere = await files.exists(probe)
    await files.remove(probe)
    return isThere
  } catch (error) {
    commonLog(`[checkPathWritable] ${error}`)
    // A full disk takes the empty file, and refuses only its content.
    await files.remove(probe).catch((error) => commonLog(`[checkPathWritable] ${error}`))
    return false
  }
}
