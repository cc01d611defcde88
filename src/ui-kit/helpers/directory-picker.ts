/** Lets settings pages have the user choose a folder or a file on this computer. The web build has no such dialog. */
import { onScopeDispose, ref } from 'vue'
import { DIALOG_MESSAGE_ENUM, FILE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { t } from '@/base/texts'
import { on, send } from '@/platform/channels'

/** The folder in which the program keeps its files, below the one that the user chose. @public */
export const publicPath = { assetsPath: 'tessfinscreen' }

export const hasPathEndingSlash = (path: string) => /[/\\]$/.test(path)

/** "store" chooses a folder to store things in, "add" a file to add. */
export type PathKind = 'store' | 'add'

const DIALOG_PROPERTIES = { store: 'openDirectory', add: 'openFile' } as const

export function useDirectoryPicker() {
  const btnType = ref<PathKind>()
  const outPath = ref('')
  const filePath = ref('')
  let stopWaiting = () => {}
  onScopeDispose(() => stopWaiting())

  /** Calls back with the path that the user chose. Not called when the dialog is cancelled. */
  function openDirectory(kind: PathKind, callback: (path: string) => void) {
    if (isWeb) return
    btnType.value = kind
    stopWaiting()
    const stops = [
      on(FILE_MESSAGE_ENUM.SELECTED_ITEM, (path) => {
        stopWaiting()
        callback(path)
      }),
      // Comes after every dialog, without paths when it was cancelled.
      on(FILE_MESSAGE_ENUM.FILE_CANCEL, (paths) => {
        if (!paths?.length) stopWaiting()
      }),
    ]
    stopWaiting = () => stops.forEach((stop) => stop())
    send(DIALOG_MESSAGE_ENUM.OPEN_DIRECTORY_DIALOG, DIALOG_PROPERTIES[kind])
  }

  function getPath(path: string | undefined) {
    if (!path) throw new Error(t('home.select-file-or-folder'))
    if (btnType.value === 'store') outPath.value = path
    else if (btnType.value === 'add') filePath.value = path
  }

  return { btnType, outPath, filePath, openDirectory, getPath }
}
