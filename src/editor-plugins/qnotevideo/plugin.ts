/** Videos: `qnote-video` both ways, the picker, and opening a video or an attachment with the system's program. */
import type { AstNode, Editor } from 'hugerte'
import { chooseFiles } from '../filemanager/choose-files'
import { originOf } from '../filemanager/file-work'
import { openOrDownload, openWithSystem } from '../filemanager/open-file'
import { roomAtSelection, warnOfOverdrawn } from '../shared/block-counts'
import { addBlockRules, attributesOf, dataOf, isCopy, isStored, resourceOf } from '../shared/block-rules'
import { findInNote } from '../shared/dom'
import { delegateEvent, fire, later, listen } from '../shared/events'
import { extensionOf, VIDEO_EXTENSIONS } from '../shared/file-names'
import { createNode } from '../shared/markup'
import { changeQuietly } from '../shared/quiet-change'
import { recoverFailedResources } from '../shared/resources'
import { buildVideoBlock } from './video-block'
import { refitVideo } from './video-size'

interface OfferedFile {
  filePath?: string
  mimeType?: string
}

declare module '../shared/events' {
  interface NoteEvents {
    /** The host is about to insert these files; those that the note has no room for are taken out. */
    InsertBeforeCheck: { res: { data: OfferedFile[] } }
  }
}

/** A burst of requests, as from the clicks of a double click, opens the file once. */
const OPEN_WAIT_MS = 100

export default function qnotevideo(editor: Editor) {
  addBlockRules(editor, 'qnote-video', { parse: (stored) => parseVideo(editor, stored), serialize: serializeVideo })
  editor.addCommand('InsertQnoteVideo', () => chooseVideo(editor))
  editor.ui.registry.addButton('qnote-video', { text: '视频', onAction: () => editor.execCommand('InsertQnoteVideo') })
  // The filtered list goes back on the event's own res object, so it has to be assigned there and
  // not just returned.
  listen(editor, 'InsertBeforeCheck', ({ res }) => (res.data = keepFitting(editor, res.data)))

  // Serves both the button and the area around it, and needs a block with a video inside, as
  // buildVideoBlock makes it. The click handler takes a detail below 2: a first click has 1 and a
  // click from the keyboard 0, while the second click of a pair has 2 and is dropped.
  const play = (button: HTMLElement, event: MouseEvent) => {
    event.stopPropagation()
    openOrDownload(editor, button.closest('.plugin-video')!.querySelector('video')!)
  }
  // The second click of a double click may come later than the wait below.
  delegateEvent(
    editor,
    '.plugin-video-play > span',
    'click',
    (button, event) => event.detail < 2 && play(button, event),
  )
  // A double click on the button bubbles up to this area too. Without the target check it would
  // open the video again, after the first click has done so.
  delegateEvent(editor, '.plugin-video-play', 'dblclick', (area, event) => event.target === area && play(area, event))
  delegateEvent(editor, '.plugin-video.load-error > .plugin-image-retry', 'click', () =>
    recoverFailedResources(editor, '视频'),
  )

  let opening: number | undefined
  // Each request restarts the wait, so the file opens 100 ms after the last one. What is selected
  // is read then, not when the request came.
  listen(editor, 'QnoteOpenFileBySys', () => {
    clearTimeout(opening)
    opening = later(editor, OPEN_WAIT_MS, () => openSelected(editor))
  })
  // An undo level brings back the width that was written under the picture mode of its time. A
  // video of 1280 by 720 may return as 1280px wide in small-picture mode, where it should get
  // about 356px.
  editor.on('Undo Redo', () => {
    const videos = findInNote(editor, 'video')
    if (videos.length) changeQuietly(editor, () => videos.forEach((video) => refitVideo(editor, video)))
  })
}

/**
 * Attributes are picked by name. A new one has to be added here, in VideoOptions, in the video's
 * tag and in serializeVideo, or it is lost when a note is loaded and saved.
 */
function parseVideo(editor: Editor, element: AstNode) {
  const stored = attributesOf(element)
  const { name, type, duration, width, height, size, updatetime } = stored
  return buildVideoBlock(editor, { ...originOf(editor, stored), name, type, duration, width, height, size, updatetime })
}

/**
 * Only a copy gets its src and metaid written. One without an address is saved with an empty src,
 * which buildVideoBlock refuses on the next load if the file manager has IS_WEB set.
 */
function serializeVideo(block: AstNode) {
  const video = resourceOf(block)
  if (!isStored(video)) return undefined
  return createNode('qnote-video', {
    ...dataOf(video, 'duration', 'type', 'filename'),
    ...(isCopy(block) && { copy: '1', ...dataOf(video, 'metaid'), src: video.attr('src') ?? '' }),
    ...dataOf(video, 'name', 'width', 'height', 'size', 'updatetime'),
    alt: '视频',
  })
}

function chooseVideo(editor: Editor) {
  chooseFiles({ extensions: VIDEO_EXTENSIONS, multiple: false }, ([file]) => {
    // Only the file and its extension are known yet. Size and length are filled in by
    // measureVideo, once the block is in the note.
    const html = buildVideoBlock(editor, { file, type: extensionOf(file!.name) })
    if (!html) return
    // Sent while the old selection still stands, since insertContent replaces it. A refused video
    // has returned before this, so it neither sends the event nor touches the selection.
    fire(editor, 'QnoteContextChange', { action: 'Delete' })
    editor.insertContent(html)
  })
}

function openSelected(editor: Editor) {
  const node = editor.selection.getNode()
  // A video's guid stands on the video element inside its block, an attachment's on the block
  // itself. With neither selected, the guid passed on is undefined.
  const resource = node.closest('.plugin-video')?.querySelector('video') ?? node.closest<HTMLElement>('.plugin-doc')
  void openWithSystem(editor, resource?.dataset.guid, '未检测到可打开该文件的软件')
}

function keepFitting(editor: Editor, offered: OfferedFile[]): OfferedFile[] {
  const room = roomAtSelection(editor)
  // The count goes down last, so a file without a path or of another type uses up no room. With
  // room for 2 videos and 3 offered, it runs 1, 0, -1: the third is dropped, and the negative rest
  // is what warnOfOverdrawn gets to see.
  const kept = offered.filter(({ filePath, mimeType }) => {
    const major = mimeType?.split('/')[0]
    return filePath && (major === 'image' || major === 'video') && --room[`qnote-${major}`] >= 0
  })
  warnOfOverdrawn(editor, room, ['qnote-image', 'qnote-video'])
  return kept
}
