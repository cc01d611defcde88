/** Shorthand cards from the phone: a time, and either some text or one picture. */
import type { AstNode, Editor } from 'hugerte'
import { originOf } from '../filemanager/file-work'
import { buildPictureFrame } from '../qnoteimage/image-block'
import { checkBlockCount } from '../shared/block-counts'
import {
  addBlockRules,
  attributesOf,
  blockAttributes,
  dataOf,
  isCopy,
  isStored,
  nodesOfClass,
  resourceOf,
  tag,
} from '../shared/block-rules'
import { collectKeyedValues, parseBlock } from '../shared/blocks'
import { formatDayAndTime } from '../shared/display-texts'
import { findInNote } from '../shared/dom'
import { delegateEvent } from '../shared/events'
import { createNode } from '../shared/markup'

const CARD = '.plugin-shorthand'
const CONTENT_CLASS = 'plugin-shorthand-content'

export default function qnoteshorthand(editor: Editor) {
  addBlockRules(editor, 'qnote-shorthand', {
    // Either attribute is enough to make it a picture card; an element with neither becomes a text
    // card.
    parse: (stored) => (stored.attr('src') || stored.attr('filename') ? pictureCard : textCard)(editor, stored),
    serialize: serializeCard,
  })
  // A card looks selected while its text is edited.
  editor.on('SelectionChange', () => {
    // With the caret outside the cards this is null, which equals no card, so the loop takes the
    // mark off them.
    const current = editor.selection.getNode().closest(CARD)
    for (const card of findInNote(editor, CARD))
      editor.dom.setAttrib(card, 'data-mce-selected', card === current ? '1' : null)
  })
  delegateEvent(editor, '.plugin-layout', 'click', (_layout, event) => event.stopPropagation())
}

/**
 * Gives an empty string when there is no time, so the card then starts with its content. The raw
 * value is kept in the time attribute, whether or not it can be shown.
 */
function timeLine(time: string | undefined, isCounted: boolean): string {
  if (!time) return ''
  const attributes = { class: 'plugin-shorthand-time', 'data-qnote-key': 'time', 'data-value-attr': 'time', time }
  // A value that isn't a number, or is "0", leaves the line without text while the attribute still
  // holds it.
  const text = Number(time) ? formatDayAndTime(Number(time)) : ''
  return tag('div', { ...attributes, 'data-no-wordcount': isCounted ? undefined : 'true' }, text)
}

function textCard(editor: Editor, stored: AstNode) {
  // The check runs under the name of the picture block; when it objects, the card is left out
  // altogether.
  if (checkBlockCount(editor, 'qnote-image')) return ''
  const content = tag('div', {
    class: CONTENT_CLASS,
    'data-qnote-key': 'content',
    'data-qnote-preventdelete': 'true',
    'data-forbidden-tool': 'All',
    contenteditable: 'true',
  })
  const attributes = { class: 'plugin-shorthand', ...blockAttributes('qnote-shorthand') }
  // The content area has to come last: the loop below finds it as lastChild, whether or not a time
  // line precedes it.
  const card = parseBlock(editor, tag('div', attributes, timeLine(stored.attr('timestamp'), true), content))
  // The nodes themselves move, so that the rules of what they hold still find them.
  for (const child of stored.children()) card.lastChild!.append(child)
  return card
}

/**
 * Unlike a text card, this one returns markup instead of a node, and the whole card refuses the
 * tools, not just its content area.
 */
function pictureCard(editor: Editor, element: AstNode) {
  const stored = attributesOf(element)
  const frame = buildPictureFrame(editor, { ...originOf(editor, stored), guid: stored.guid })
  if (!frame) return ''
  const frameAttributes = {
    class: `plugin-mode plugin-shorthand-image ${frame.state}`,
    'data-qnote-parnettag': 'qnote-shorthand',
    'data-plugin-id': frame.uid,
  }
  return tag(
    'div',
    {
      class: 'plugin-shorthand plugin-shorthandImage',
      ...blockAttributes('qnote-shorthand'),
      'data-forbidden-tool': 'All',
    },
    timeLine(stored.timestamp, false),
    tag('div', frameAttributes, frame.content),
  )
}

/**
 * The content area decides the form: with one, its children are stored as a text card. Without
 * one, a stored picture gives its guid and filename, and a picture that isn't stored leaves
 * nothing but the timestamp.
 */
function serializeCard(card: AstNode) {
  // An empty time becomes undefined, the same as a missing one.
  const timestamp = collectKeyedValues(card).time?.[0] || undefined
  const [content] = nodesOfClass(card, CONTENT_CLASS)
  const picture = resourceOf(card)
  if (content || !isStored(picture)) return createNode('qnote-shorthand', { timestamp }, content?.children())
  return createNode('qnote-shorthand', {
    timestamp,
    ...dataOf(picture, 'guid', 'filename'),
    ...(isCopy(card) && { copy: '1', ...dataOf(picture, 'metaid'), src: picture.attr('src') }),
  })
}
