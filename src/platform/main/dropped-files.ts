/** Tells pages the local paths of files that the user has dropped on them; see `platform/dropped-files.ts`. */
import '../common/dropped-files'
import { handle } from './channels'
import { allWindows } from './windows'

/** Called once, when the main process sets up its channels. */
export function answerLocalPaths() {
  handle('page/localPaths', (sender, variable) => {
    const page = allWindows().find((window) => window.page.id === sender.id)?.page
    return page?.localPaths(variable) ?? []
  })
}
