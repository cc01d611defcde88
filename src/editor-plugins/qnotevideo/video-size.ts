/** How large a video is shown, and the size and length that its block keeps. */
import type { Editor } from 'hugerte'
import { changeFileBlock, findFileBlock, setResourceData } from '../filemanager/file-blocks'
import { probeMedia } from '../filemanager/probes'
import { formatDuration } from '../shared/display-texts'

/** The height of every video in small-picture mode, and the side of one whose size is unknown. */
const SMALL_PX = 200

interface Size {
  width: number
  height: number
}

export function videoStyle(editor: Editor, size: Size): string {
  const { width, height } = size.width > 0 && size.height > 0 ? size : { width: SMALL_PX, height: SMALL_PX }
  const isSmall = editor.getBody().dataset.imageMode === '1'
  const shown = isSmall ? `${(SMALL_PX * width) / height}px !important` : `${width}px`
  return `width: ${shown}; aspect-ratio: ${width} / ${height};`
}

export function fitVideo(editor: Editor, video: HTMLElement, size: Size) {
  video.removeAttribute('data-mce-style')
  video.setAttribute('style', videoStyle(editor, size))
}

/** For when the picture mode may have changed since the video got its width. */
export function refitVideo(editor: Editor, video: HTMLElement) {
  const [width = 0, height = 0] = video.style.aspectRatio.split('/').map(Number)
  if (width) fitVideo(editor, video, { width, height })
}

/** Shows the size and the length that stand in the block's data. */
export function showVideoFacts(editor: Editor, uid: string) {
  changeFileBlock(editor, uid, ({ block, resource }) => {
    const { width, height, duration } = resource.dataset
    fitVideo(editor, resource, { width: Number(width), height: Number(height) })
    block
      .querySelector('.plugin-video-play')
      ?.setAttribute('data-duration', formatDuration(Number(duration) || 0, 'ms'))
  })
}

/** Fills in the block of a new file, once the browser has read the file's head. */
export async function measureVideo(editor: Editor, uid: string, file: Blob) {
  const facts = await probeMedia(file, 'loadedmetadata')
  if (!facts) return
  const { width, height, duration } = facts
  setResourceData(editor, uid, {
    'data-width': width,
    'data-height': height,
    'data-duration': Math.floor(duration * 1000),
  })
  showVideoFacts(editor, uid)
  // A small file may be stored, and the note saved, before this.
  if (findFileBlock(editor, uid)) editor.getContent()
}
