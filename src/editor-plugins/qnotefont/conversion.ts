/** Markers, bodies and highlights on their way into the editor and out of it. */
import type { AstNode, Editor } from 'hugerte'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { colourToKeyOrDefault, defaultColourKey } from '../shared/colours'
import { FontDecorationType } from '../shared/decoration-types'
import { FILLER } from '../shared/dom'
import { createNode, descendants, nodeText, textNode } from '../shared/markup'
import { padIfEmpty } from '../stored-form'
import { markerHtml } from './marker'

/** Backgrounds that other programs write for text without a highlight. */
const NO_HIGHLIGHT = [
  'rgba(0, 0, 0, 0)',
  'rgb(0, 0, 0)',
  '#000000',
  '#fff',
  '#ffffff',
  'rgb(255, 255, 255)',
  'white',
  'transparent',
]

export function convertDecorations(editor: Editor) {
  editor.on('PreInit', () => {
    const { parser, secondParser, serializer } = editor
    // The parent is tested at each node's turn, because converting one node can detach another
    // that is still in the list, and the converters insert or replace through the parent.
    const each = (convert: (editor: Editor, node: AstNode) => void) => (nodes: AstNode[]) => {
      for (const node of nodes) if (node.parent) convert(editor, node)
    }
    parser.addNodeFilter('qnote-font', each(buildMarker))
    secondParser.addNodeFilter('qnote-font', each(buildMarker))
    parser.addNodeFilter('qnote-underline', (bodies) => bodies.forEach(normaliseBody))
    parser.addNodeFilter('span', each(turnBackgroundIntoMark))
    parser.addNodeFilter('qnote-mark', each(normaliseMark))

    addBlockSerializer(editor, 'qnote-font', (nodes) => serializeEachSafely(editor, nodes, storeMarker))
    serializer.addAttributeFilter('qnote-font-tag', (nodes, name) => nodes.forEach((node) => node.attr(name, null)))
    serializer.addNodeFilter('qnote-mark', (marks) => marks.filter(isUnusedMark).forEach(dropMark))
  })
}

/**
 * A marker without a type counts as a border. For a background or a clearing type no marker is
 * built, and just the wrapper goes. Otherwise the marker is put before the node, so that the
 * unwrapped content ends up behind it.
 */
function buildMarker(editor: Editor, node: AstNode) {
  const type = node.attr('type') || FontDecorationType.BORDER
  if (type !== FontDecorationType.BACKGROUND && type !== FontDecorationType.CLEAR) {
    const color = colourToKeyOrDefault(editor, node.attr('vcolor'), defaultColourKey(editor, 'font', type))
    node.parent!.insert(
      parseBlock(editor, markerHtml({ type, color }, node.attr('position'), node.attr('uid'))),
      node,
      true,
    )
  }
  // Without its end tag a marker holds the text that follows it.
  node.unwrap()
}

/**
 * The way back from buildMarker: the colour returns to vcolor, and the uid is not stored.
 */
function storeMarker(marker: AstNode) {
  const [type, vcolor, position] = ['font-type', 'popover-color', 'position'].map((name) => marker.attr(`data-${name}`))
  marker.replace(createNode('qnote-font', { type, vcolor, position }))
}

/**
 * Gives nothing both for several children and for none, since an empty node has no first child to
 * return.
 */
const onlyChild = (node: AstNode) => (node.firstChild === node.lastChild ? node.firstChild : undefined)

/** Every body reads strong, for two types em, a highlight where it has one, and then its content. */
function normaliseBody(body: AstNode) {
  const isSlanted = ['slash', 'angle'].includes(body.attr('outer') ?? '')
  let mark: AstNode | undefined
  let holder = body
  // Goes down through single wrappers to the innermost one, remembering a highlight on the way. In
  // strong > qnote-mark > "abc" the holder ends as the mark, because a text has no children. A
  // span ends the descent too, and stays part of the content.
  for (let child = onlyChild(holder); child?.firstChild && child.name !== 'span'; child = onlyChild(holder)) {
    if (child.name === 'qnote-mark') mark = child
    // The other elements of a note mean more than a look.
    else if (child.name.startsWith('qnote-')) break
    holder = child
  }

  const isRebuilt =
    holder === body || holder === mark || holder.name === 'strong' || (isSlanted && holder.name === 'em')
  // A holder that is built anew below, or has a single child, gives up its children. Any other
  // one, such as a u around several nodes, is kept whole.
  let content = isRebuilt || onlyChild(holder) ? holder.children() : [holder]
  content = withoutWrappers(content, isSlanted ? ['strong', 'em'] : ['strong'])
  // An empty body gets a filler, so that the caret has a text to stand in.
  if (!content.length) content = [textNode(FILLER)]
  const [first] = content
  if (content.length === 1 && first!.name === 'span' && !first!.firstChild) first!.append(textNode(FILLER))
  if (mark) {
    // The element itself, whose own rule may still be due.
    for (const node of content) node.remove()
    // The content has to be detached before this, as empty() also cuts the links of everything
    // further down and would strip the content of its own children.
    mark.remove().empty()
    for (const node of content) mark.append(node)
    content = [mark]
  } else if (content.length === 1 && first!.type === Node.TEXT_NODE) content = [createNode('span', {}, content)]

  const strong = createNode('strong', {}, isSlanted ? [createNode('em', {}, content)] : content)
  // By now the content hangs in the new strong, so emptying the body only clears the old wrappers.
  body.empty().append(strong)
}

/** The whole body gets these again, and bold inside bold is drawn heavier still. */
const withoutWrappers = (nodes: AstNode[], names: string[]): AstNode[] =>
  nodes.flatMap((node) => (names.includes(node.name) ? withoutWrappers(node.children(), names) : [node]))

/**
 * Any real background becomes the same yellow highlight, whatever its colour, and the span's other
 * styles go with it. A span that is the only child of a highlight is just unwrapped, so that
 * highlights don't nest.
 */
function turnBackgroundIntoMark(editor: Editor, span: AstNode) {
  const style = span.attr('style')
  if (!style?.includes('background-color')) return
  const { 'background-color': background, ...others } = editor.dom.parseStyle(style)
  if (!background) return
  if (NO_HIGHLIGHT.includes(background.toLowerCase())) {
    // Only the background is taken out here. If no other style is left, null removes the
    // attribute.
    span.attr({ style: editor.dom.serializeStyle(others) || null, 'data-mce-style': null })
  } else if (span.parent!.name === 'qnote-mark' && onlyChild(span.parent!)) span.unwrap()
  else span.replace(createNode('qnote-mark', { vcolor: 'yellow', type: '1' }, span.children()))
}

/**
 * A missing or unknown colour falls back to the default for backgrounds.
 */
function normaliseMark(editor: Editor, mark: AstNode) {
  const fallback = defaultColourKey(editor, 'font', FontDecorationType.BACKGROUND)
  mark.attr('vcolor', colourToKeyOrDefault(editor, mark.attr('vcolor'), fallback) ?? null)
}

/** A highlight that was switched on at the caret, and never typed in. */
function isUnusedMark(mark: AstNode): boolean {
  // A highlight with any other element inside, such as a picture, is kept even without text. One
  // with no content at all passes this test and is dropped.
  const holdsOnlyText = descendants(mark).every(({ name }) => name === 'strong' || name === '#text')
  return holdsOnlyText && !nodeText(mark).replaceAll(FILLER, '')
}

function dropMark(mark: AstNode) {
  // Read before the removal, which clears the parent. A paragraph or list item left empty is then
  // padded.
  const line = mark.parent
  mark.remove()
  if (line?.name === 'p' || line?.name === 'li') padIfEmpty(line)
}
