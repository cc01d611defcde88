/** The local paths of files that the user has dropped on the page or chosen in it. The page itself isn't told them. */
import { hasShell, invoke } from './channels'
import './common/dropped-files'

let asked = 0

/** One path for each file, "" when it isn't on disk. An empty list where there is no main process. */
export async function localPaths(files: readonly File[]): Promise<string[]> {
  if (!files.length || !hasShell()) return []
  const variable = `__files${++asked}`
  const page = globalThis as Record<string, unknown>
  page[variable] = files
  try {
    return await invoke('page/localPaths', variable)
  } finally {
    delete page[variable]
  }
}
