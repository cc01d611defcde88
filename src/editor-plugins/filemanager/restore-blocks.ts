/** An undo level may hold a block as it was while it waited for its file. This brings such blocks up to date. */
import type { Editor } from 'hugerte'
import { showVideoFacts } from '../qnotevideo/video-size'
import { findInNote } from '../shared/dom'
import { fire } from '../shared/events'
import { fileManager } from '../shared/resources'
import { removeFileBlock, setResourceData } from './file-blocks'
import { showFile } from './guid-to-url'

const WAITING = '[data-file-uid]:is(.prehide, .prehide *, :not([data-file-done="1"]))'

/** A file that is still on its way finds its block as it left it. */
export function restoreFileBlocks(editor: Editor, isOnItsWay: (uid: string) => boolean) {
  const waiting = findInNote(editor, WAITING)
  for (const resource of waiting) {
    const uid = resource.dataset.fileUid!
    // Writes back what the block has learnt since.
    setResourceData(editor, uid, {})
    const { fileDone, guid, filename } = resource.dataset
    const resolved = editor.uploadSuccessStore[uid]
    if (resource.matches('video')) showVideoFacts(editor, uid)
    if (isOnItsWay(uid)) continue
    if (fileDone !== '1') removeFileBlock(editor, uid)
    else if (resolved) void showFile(editor, { uid, guid }, { origin: resolved.src, thumb: '' })
    else fire(editor, 'GuidToURL', { uid, guid, filename })
  }
  if (!waiting.length) return
  editor.getContent()
  fileManager()?.onUploadProgress?.()
}
