/** Pictures: `qnote-image` both ways, the picker, the viewer and the retry of one that failed to load. */
import type { AstNode, Editor } from 'hugerte'
import { chooseFiles } from '../filemanager/choose-files'
import { originOf } from '../filemanager/file-work'
import { addBlockRules, attributesOf, dataOf, isCopy, isStored, resourceOf } from '../shared/block-rules'
import { parseBlock } from '../shared/blocks'
import { findAll } from '../shared/dom'
import { delegateEvent, fire, later, sendTask } from '../shared/events'
import { IMAGE_EXTENSIONS, VIDEO_EXTENSIONS } from '../shared/file-names'
import { checkBlockWeightLimit } from '../shared/limits'
import { createNode, translate } from '../shared/markup'
import { changeQuietly } from '../shared/quiet-change'
import { recoverFailedResources } from '../shared/resources'
import { buildImageBlock } from './image-block'
import { viewPictureOf } from './viewer'

/**
 * Two selectors in one string. Wherever a combinator follows, the string has to be wrapped in
 * `:is()`, or the rest would apply to the second selector alone.
 */
const FRAME = '.plugin-image, .plugin-shorthand-image'
/** The style of a block in the middle of a drag, which an undo level may have caught. */
const DRAG_FADE = /^transition: opacity 0\.25s cubic-bezier\(0\.25, 0\.1, 0\.25, 1\)( 0s)?; opacity: 0(\.3)?;$/

export default function qnoteimage(editor: Editor) {
  addBlockRules(editor, 'qnote-image', { parse: (stored) => parseImage(editor, stored), serialize: serializeImage })
  editor.on('PreInit', () => editor.formatter.register('qnoteimage', { block: 'div', classes: 'plugin-image' }))
  editor.on('init', () => watchFrameSizes(editor))
  editor.on('Undo Redo', () => void later(editor, 0, () => removeDragFades(editor)))

  // The order of the tests matters: a frame with both `canrecover` and `load-error` is retried,
  // because the first test wins. One that is still `prehide`, or has failed without `canrecover`,
  // gets no reaction, and any other frame opens in the viewer.
  const activate = (frame: HTMLElement) => {
    if (frame.matches('.canrecover'))
      recoverFailedResources(editor, frame.dataset.imageType === 'tuya' ? '涂鸦' : '图片')
    else if (!frame.matches('.prehide, .load-error')) viewPictureOf(editor, frame)
  }
  // The child combinator guarantees that the link's parent is the frame itself, which is what
  // `activate` expects.
  delegateEvent(editor, `:is(${FRAME}) > .plugin-image-retry`, 'click', (link) => activate(link.parentElement!))
  delegateEvent(editor, FRAME, 'dblclick', activate)

  editor.addCommand('InsertQnoteImage', () => choosePictures(editor))
  const { addButton } = editor.ui.registry
  addButton('qnote-image', { text: '图片', onAction: () => editor.execCommand('InsertQnoteImage') })
  addButton('qnote-search', { text: '检索', onAction: () => editor.execCommand('InsertQnoteSearch') })
  addButton('qnote-tuya', {
    text: '插入',
    onAction: () =>
      editor.dispatch('ShowBubble', {
        params: { info: translate('请使用{0}涂鸦', 'Quor Z93'), action: 'tuya', param: { aa: '111' } },
      }),
  })
}

/**
 * Builds the block anew from the stored attributes, by way of the same function that makes its
 * HTML elsewhere. A picture that is refused there gives the empty string, so nothing takes its
 * place.
 */
function parseImage(editor: Editor, element: AstNode) {
  const stored = attributesOf(element)
  // `src` and `copy` together decide whether the block is lasting. With `src` alone it is marked
  // as bogus, and the engine leaves such an element out of the content it serializes. With both,
  // as `serializeImage` writes them for a copy, it stays an ordinary block.
  const { updatetime, rinfo, type, src, copy } = stored
  const html = buildImageBlock(editor, { ...originOf(editor, stored), updatetime, rinfo, type })
  if (!html) return ''
  const block = parseBlock(editor, html)
  // Set only now, as the parser drops what is transient.
  if (src && !copy) block.attr('data-mce-bogus', 'all')
  return block
}

function serializeImage(block: AstNode) {
  const picture = resourceOf(block)
  if (!isStored(picture)) return undefined
  // A copy carries its `metaid` and `src`, while any other picture carries `rinfo` in their place.
  // `parseImage` relies on this difference when it reads the element back.
  return createNode('qnote-image', {
    ...dataOf(picture, 'filename', 'updatetime'),
    type: picture.attr('data-image-type') ?? '',
    ...(isCopy(block)
      ? { copy: '1', ...dataOf(picture, 'metaid'), src: picture.attr('src') }
      : { rinfo: picture.attr('data-qnote-rinfo') ?? '' }),
  })
}

function choosePictures(editor: Editor) {
  // The picker offers videos as well as pictures, so both limits are asked before it opens. `some`
  // stops at the first that objects, so the second check doesn't run after a refusal.
  if (['qnote-image', 'qnote-video'].some((name) => checkBlockWeightLimit(editor, { name }))) return
  const extensions = [...VIDEO_EXTENSIONS, ...IMAGE_EXTENSIONS]
  chooseFiles({ extensions, id: 'qnoteimage-visiablity-input-file' }, (files) => {
    sendTask(editor, 'INSERT_SUCCESS', { btn_name: '20' })
    // The chosen files go to a command, not to `buildImageBlock`, since they may be videos.
    editor.execCommand('InsertQnoteDocFiles', false, { files })
  })
}

/** A picture that loads moves the text below it, and with it the bubble and the drawn decorations. */
function watchFrameSizes(editor: Editor) {
  const observer = new ResizeObserver(() =>
    requestAnimationFrame(() => {
      // The frame callback runs after the observer's own, and disconnecting the observer doesn't
      // cancel one that is already requested. The editor may therefore be gone by now.
      if (editor.removed) return
      fire(editor, 'FakeCaretReposition')
      fire(editor, 'qnoteDrawMak')
      // The engine moves the caret that it draws beside a block only on this event, or when the window is resized.
      editor.dispatch('FullscreenStateChanged', { state: false })
    }),
  )
  // Starting afresh on each change lets go of frames that were deleted and takes in new ones. An
  // observer also reports an element soon after it begins to watch it, so the caret and
  // decorations are brought up to date even if no frame changes its size.
  editor.on('SetContent input change', () => {
    observer.disconnect()
    for (const frame of editor.getBody().getElementsByClassName('plugin-mode')) observer.observe(frame)
  })
  editor.on('remove', () => observer.disconnect())
}

function removeDragFades(editor: Editor) {
  // The pattern is anchored at both ends, so only a style that consists of the fade alone counts.
  // A transition followed by `opacity: 0.3;` matches, but with `width: 10px;` behind it the block
  // is left as it is.
  const faded = findAll(editor.getBody(), 'div[style]').filter((each) => DRAG_FADE.test(each.getAttribute('style')!))
  // The engine keeps its own copy of a style in `data-mce-style` and would write the fade from
  // there, so both attributes have to go.
  if (faded.length) changeQuietly(editor, () => editor.dom.setAttribs(faded, { style: null, 'data-mce-style': null }))
}
