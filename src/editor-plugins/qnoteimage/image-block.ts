/** The block of a picture. Its frame also serves the shorthand card. */
import type { Editor } from 'hugerte'
import { PICTURE } from '../filemanager/file-blocks'
import { runFileCommand, startFileWork, type FileOrigin } from '../filemanager/file-work'
import { checkBlockCount } from '../shared/block-counts'
import { blockAttributes, tag, type Attributes } from '../shared/block-rules'

/** 200 by 200 pixels of light grey. */
export const PLACEHOLDER =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAMgAAADICAAAAACIM/FCAAAA80lEQVR42u3PAQ0AIAzAMMC/XAQgg+XpFKz7rhmd3wMgIPFAaoHUAqkFUgukFkgtkFogtUBqgdQCqQVSC6QWSC2QWiC1QGqB1AKpBVILpBZILZBaILVAaoHUAqkFUgukFkgtkFogtUBqgdQCqQVSC6QWSC2QWiC1QGqB1AKpBVILpBZILZBaILVAaoHUAqkFUgukFkgtkFogtUBqgdQCqQVSC6QWSC2QWiC1QGqB1AKpBVILpBZILZBaILVAaoHUAqkFUgukFkgtkFogtUBqgdQCqQVSC6QWSC2QWiC1QGqB1AKpBVILpBZILZBaILVAao2BPAXzAoSedzGbAAAAAElFTkSuQmCC'

/** Keeps the engine from resizing a picture, and from taking it into a cache of its own. */
export const UNMANAGED_PICTURE = { 'data-mce-resize': 'false', 'data-mce-placeholder': '1' }

export const RETRY_LINK = tag('span', { class: 'plugin-image-retry', contenteditable: 'false', role: 'button' })

export interface ImageOptions extends FileOrigin {
  updatetime?: string
  rinfo?: string
  /** "tuya" for a doodle. */
  type?: string
  istuya?: boolean
  /** A doodle's drawing data. */
  tyfile?: File
}

/** Starts the picture's file work, and gives the parts of its frame; undefined when the picture is refused. */
export function buildPictureFrame(editor: Editor, options: ImageOptions, own: Attributes = {}) {
  if (!options.nocount && checkBlockCount(editor, 'qnote-image')) return undefined
  const work = startFileWork(editor, options.istuya ? { ...PICTURE, prefix: 'TUYA' } : PICTURE, options)
  if (!work) return undefined
  const { uid, attributes, hasNoFile } = work
  if (options.istuya && options.tyfile) runFileCommand(editor, 'UploadTuyaFile', { uid, file: options.tyfile })
  const picture = tag('img', {
    class: 'plugin-mode_main plugin-image_source',
    ...UNMANAGED_PICTURE,
    'data-qnote-key': 'src',
    'data-value-attr': 'src',
    ...own,
    ...attributes,
    src: options.src || PLACEHOLDER,
  })
  return { uid, state: hasNoFile ? 'load-error' : 'prehide', content: picture + tag('svg') + RETRY_LINK }
}

/** The empty string when the picture is refused. */
export function buildImageBlock(editor: Editor, options: ImageOptions): string {
  const { rinfo = '', type = '', updatetime = '' } = options
  const own = { 'data-qnote-rinfo': rinfo, 'data-image-type': type, 'data-updatetime': updatetime }
  const frame = buildPictureFrame(editor, options, own)
  if (!frame) return ''
  const attributes = {
    class: `plugin-image plugin-mode ${frame.state}`,
    ...blockAttributes('qnote-image'),
    'data-plugin-id': frame.uid,
    'data-image-type': type,
    'data-forbidden-tool': 'All',
  }
  return tag('div', attributes, frame.content)
}
