/** The block of a video: its first frame, a play button and its length. */
import type { Editor } from 'hugerte'
import { VIDEO } from '../filemanager/file-blocks'
import { startFileWork, type FileOrigin } from '../filemanager/file-work'
import { NO_PRELOAD } from '../filemanager/live-media'
import { RETRY_LINK } from '../qnoteimage/image-block'
import { checkBlockCount } from '../shared/block-counts'
import { blockAttributes, tag } from '../shared/block-rules'
import { formatDuration } from '../shared/display-texts'
import { FILLER } from '../shared/dom'
import { translate } from '../shared/markup'
import { fileManager } from '../shared/resources'
import { measureVideo, videoStyle } from './video-size'

/** Numbers are kept as the note has written them. */
export interface VideoOptions extends FileOrigin {
  name?: string
  type?: string
  /** In milliseconds. */
  duration?: string
  width?: string
  height?: string
  /**
   * This and updatetime count only without a file; a picked file's own size and modification time
   * come first.
   */
  size?: string
  updatetime?: string
}

/** The empty string when the video is refused. */
export function buildVideoBlock(editor: Editor, options: VideoOptions): string {
  // Checked before startFileWork, so that a video over the limit starts no work on its file.
  if (!options.nocount && checkBlockCount(editor, 'qnote-video')) return ''
  const { copy, src, file, duration, width, height } = options
  if (copy && !src && fileManager()?.IS_WEB) return ''
  const work = startFileWork(editor, VIDEO, options)
  if (!work) return ''
  // Not awaited: the markup is returned first, and chooseVideo inserts it before the measuring can
  // go on. The uid then leads back to the block. A video from a stored note has no file here and
  // keeps the numbers it came with.
  if (file) void measureVideo(editor, work.uid, file)

  // The order of the spreads matters: a src among the work's attributes replaces the one above it,
  // while the data attributes below replace any of the same name. Without a width and height the
  // style falls back to a square of 200 by 200, which a new file shows until it is measured.
  const video = tag('video', {
    class: 'plugin-mode_main plugin-video_source',
    playsinline: 'true',
    'x5-playsinline': 'true',
    'webkit-playsinline': 'true',
    ...NO_PRELOAD,
    src: src || undefined,
    ...work.attributes,
    'data-duration': duration || 0,
    'data-size': file?.size ?? (options.size || 0),
    'data-updatetime': file?.lastModified ?? (options.updatetime || 0),
    'data-type': options.type ?? '',
    'data-name': file?.name ?? options.name ?? '',
    'data-width': width || 0,
    'data-height': height || 0,
    'data-mce-resize': 'false',
    style: videoStyle(editor, { width: Number(width), height: Number(height) }),
  })
  // The uid on the block is the one given to measureVideo. The length is shown through
  // data-duration on the play area, which showVideoFacts rewrites later; a missing or unreadable
  // length counts as 0.
  return tag(
    'div',
    {
      class: `plugin-video plugin-mode ${work.hasNoFile ? 'load-error' : 'prehide'}`,
      ...blockAttributes('qnote-video'),
      'data-plugin-id': work.uid,
      'data-forbidden-tool': 'All',
    },
    tag('div', { class: 'plugin-video-wrapper', 'data-qnote-key': 'video' }, video),
    tag(
      'div',
      { class: 'plugin-video-play', 'data-duration': formatDuration(Number(duration) || 0, 'ms') },
      tag('span', { role: 'button', 'aria-label': translate('播放') }, FILLER),
    ),
    RETRY_LINK,
  )
}
