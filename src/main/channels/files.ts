/** Channels on which pages let the user choose files, drag them out of the window, and look at them in their folder. */
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { DIALOG_MESSAGE_ENUM, FILE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { openMainWindow } from '@/base/main/main-window'
import { on } from '@/platform/main/channels'
import { showInFolder } from '@/platform/main/desktop'
import { chooseFiles } from '@/platform/main/dialogs'
import { windowOf } from '../globals'

export function answerForFiles() {
  on(DIALOG_MESSAGE_ENUM.OPEN_DIRECTORY_DIALOG, async (sender, property) => {
    const paths = await chooseFiles({ property })
    // The asking page gets the first path only, and nothing when the dialog was cancelled.
    if (paths?.[0]) sender.send(FILE_MESSAGE_ENUM.SELECTED_ITEM, paths[0])
    // Sent after a choice as well as after a cancel; undefined paths mark the cancel.
    openMainWindow()?.page.send(FILE_MESSAGE_ENUM.FILE_CANCEL, paths)
  })

  on(FILE_MESSAGE_ENUM.ON_DRAG_START, (sender, paths, icon) => {
    // Splits the list in two: of a missing and an existing file, the first lands here and the
    // second in `dragged`.
    const failFileList = paths.filter((path) => !existsSync(path))
    const dragged = paths.filter((path) => !failFileList.includes(path))
    const answer = (isExistFailFile: boolean, error?: unknown) =>
      sender.send(FILE_MESSAGE_ENUM.ON_DRAG_END, {
        isExistFailFile,
        failFileList,
        ...(error !== undefined && { error }),
      })
    // With nothing left to drag the page is still answered, so each request ends in `ON_DRAG_END`.
    if (!dragged.length) return answer(true)
    try {
      __log.info(`start drag filePathList: ${JSON.stringify(dragged)}`)
      __log.info(`start drag failFileList: ${JSON.stringify(failFileList)}`)
      windowOf(sender)?.page.startDrag(dragged, icon)
      answer(failFileList.length > 0)
    } catch (error) {
      __log.info('drag err: ', error)
      // `isExistFailFile` is true here even if `failFileList` is empty; `error` then tells the
      // reason.
      answer(true, error)
    }
  })

  on(FILE_MESSAGE_ENUM.OPEN_PC_FILE, async (sender, path) => {
    try {
      // Rejects when the path doesn't exist, so the folder is opened only for something that is
      // there.
      await stat(path)
      showInFolder(path)
    } catch {
      sender.send(FILE_MESSAGE_ENUM.OPEN_PC_FILE_FAILED, path)
    }
  })
}
