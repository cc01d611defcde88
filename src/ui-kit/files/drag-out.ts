/** Hands files to the main process, which lets the user drag them out of the window. */
import { toDataUrl } from '@/base/data-url'
import { FILE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { commonLog } from '@/base/common/log'
import { getPlatformSlash } from '@/base/program'
import { once, send } from '@/platform/channels'
import { readableAddress } from '@/platform/common/local-address'
import { genDragImage, renderDragImage } from './drag-image'

/** `showMantle` is called when the drag begins, and again when the main process has taken over or the drag has failed. */
export async function dragOut(paths: string[], iconSrc: string, showMantle: (isShown: boolean) => void) {
  const files = paths.map((path) => normalizePath(path, getPlatformSlash()))
  if (!files.length) return
  commonLog(`drag icon src: ${iconSrc}`)
  const icon = await readIcon(iconSrc)
  showMantle(true)
  try {
    const picture = await renderDragImage(genDragImage(icon, files.length))
    once(FILE_MESSAGE_ENUM.ON_DRAG_END, (result) => {
      commonLog(`DraggableItemVue ondragend: ${JSON.stringify(result)}`)
      showMantle(false)
    })
    send(FILE_MESSAGE_ENUM.ON_DRAG_START, files, picture)
  } catch (error) {
    commonLog(`drag image err: ${String(error)}`, 'error')
    showMantle(false)
  }
}

/** The icon as a data address, since nothing else is loaded while the picture is drawn. */
async function readIcon(src: string): Promise<string> {
  if (!src) return src
  try {
    return await toDataUrl(await (await fetch(readableAddress(src))).blob())
  } catch (error) {
    commonLog(`drag icon err: ${String(error)}`)
    return src
  }
}

/** With the system's separator and without "." and ".." parts. */
export function normalizePath(path: string, separator: string): string {
  const isWindows = separator === '\\'
  const [root = ''] = path.match(isWindows ? /^(?:[a-z]:)?[\\/]*/i : /^\//) ?? []
  const parts: string[] = []
  for (const part of path.slice(root.length).split(isWindows ? /[\\/]+/ : /\/+/)) {
    if (part === '..') parts.pop()
    else if (part && part !== '.') parts.push(part)
  }
  return (isWindows ? root.replaceAll('/', '\\') : root) + parts.join(separator)
}
