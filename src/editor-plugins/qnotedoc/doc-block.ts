/** The card of an audio file or a document. */
import type { Editor } from 'hugerte'
import { AUDIO, DOCUMENT } from '../filemanager/file-blocks'
import { startFileWork, type FileOrigin } from '../filemanager/file-work'
import { checkBlockCount } from '../shared/block-counts'
import { blockAttributes, div, shownText, tag } from '../shared/block-rules'
import { escapeHtml } from '../shared/markup'
import { fileManager } from '../shared/resources'
import { cardDescription, stateRows } from './card'

/**
 * On top of where the file comes from, these are the fields a stored card brings along. Size and
 * updatetime may be strings, and only the visible description turns them into numbers, with 0 for
 * what can't be read.
 */
export interface DocOptions extends FileOrigin {
  isAudio: boolean
  name?: string
  type?: string
  size?: string | number
  updatetime?: string | number
  duration?: string
}

/**
 * The className also steers behaviour: the plugin names a failed card a document when it has
 * plugin-attach, and audio otherwise.
 */
const AUDIO_CARD = {
  element: 'qnote-audio2',
  className: 'plugin-audio2',
  kind: AUDIO,
  loading: '音频正在加载',
} as const
const DOCUMENT_CARD = {
  element: 'qnote-doc',
  className: 'plugin-attach',
  kind: DOCUMENT,
  loading: '文件正在加载',
} as const

/** The empty string when the file is refused. */
export function buildDocBlock(editor: Editor, options: DocOptions): string {
  const { element, className, kind, loading } = options.isAudio ? AUDIO_CARD : DOCUMENT_CARD
  if (!options.nocount && checkBlockCount(editor, element)) return ''
  // Without a file manager this test lets the copy through. It and the count stand before
  // startFileWork, so a card refused here never gets that far.
  if (options.copy && !options.src && fileManager()?.IS_WEB) return ''
  const work = startFileWork(editor, kind, options)
  if (!work) return ''

  const { name = '', type = '', size = '', updatetime = '', duration, isAudio } = options
  // The type comes from the note, and must not bring along a class that means something else.
  const iconClass = /^[a-z\d]{1,4}$/i.test(type) ? type.toLowerCase() : ''
  // Saving reads these data attributes back, so their names must match those in serializeCard. A
  // type of PDF gives the icon class pdf but stays PDF in data-type, and a type of five letters
  // gives no class.
  return tag(
    'div',
    {
      class: `plugin-doc ${className}${work.hasNoFile ? '' : ' prehide'}`,
      ...blockAttributes(element),
      'data-plugin-id': work.uid,
      ...work.attributes,
      'data-name': name,
      'data-type': type,
      'data-updatetime': updatetime,
      'data-size': size,
      'data-duration': duration || '0',
      'data-forbidden-tool': 'All',
    },
    div(
      'doc__wrapper',
      tag('div', { class: `icon ${iconClass}`, 'data-is-audio': String(isAudio) }),
      div(
        'content',
        div('title', div('main', escapeHtml(name))),
        shownText('div', cardDescription(Number(updatetime) || 0, Number(size) || 0), 'desc'),
      ),
    ),
    stateRows('plugin-doc', loading),
  )
}
