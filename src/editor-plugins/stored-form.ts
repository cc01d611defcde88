/** Keeps the engine's parser and sanitizer from changing a note on its way in and out. */
import type { AstNode, Editor } from 'hugerte'
import { settleEdgeBlanks } from './edge-blanks'
import { parseNoteXml } from '@/notes/text/parse-xml'
import { isActiveAttribute } from './shared/active-content'
import { FILLER, findAll, isElement, LIST, matches, paragraphHasContent, rename, TRANSIENT, unwrap } from './shared/dom'
import { fire } from './shared/events'
import { createNode, descendants } from './shared/markup'
import { NOTE_ELEMENTS } from './shared/note-elements'

const NOTE_SELECTOR = NOTE_ELEMENTS.join()
/** Blocks of other programs' HTML. Only paragraphs, lists and note elements are saved at the top level. */
const FOREIGN_BLOCK =
  'div, h1, h2, h3, h4, h5, h6, pre, blockquote, address, center, section, article, main, header, footer, aside, nav, ' +
  'figure, figcaption, details, summary, fieldset, table, caption, thead, tbody, tfoot, tr, td, th, li, dt, dd'
const SAVED_AT_TOP_LEVEL = `p, ${LIST}, [data-qnote-tag], [data-mce-type], ${TRANSIENT}`
const SHELTER_PREFIX = 'qnote-sheltered.'

export function keepStoredForm(editor: Editor) {
  editor.on('BeforeSetContent', (event) => {
    if (event.format === 'raw') return
    const isWholeNote = !event.selection
    if (isWholeNote || event.content.includes('qnote-')) {
      const root = parseNoteXml(event.content)
      if (isWholeNote) turnForeignBlocksIntoParagraphs(root)
      fire(editor, 'BeforeParseNote', { root })
      shelterAttributes(root)
      event.content = root.innerHTML
    }
    // The engine strips the character and keeps the reference.
    event.content = event.content.replaceAll(FILLER, '&#xFEFF;')
  })
  editor.on('PreProcess', ({ node, selection }) => {
    shelterAttributes(node)
    // A selection's edges are not those of a line.
    if (selection) return
    saveStraysAsParagraphs(node)
    settleEdgeBlanks(editor, node)
  })

  // The engine gives a new line the attributes of the one above, but an id names one paragraph.
  editor.on('NewBlock', ({ newBlock }) => newBlock.removeAttribute('vid'))

  editor.on('PreInit', () => {
    for (const parser of [editor.parser, editor.serializer]) parser.addNodeFilter(NOTE_SELECTOR, restoreAttributes)
    editor.serializer.addAttributeFilter('data-qnote-tag', restoreAttributes)
    editor.parser.addAttributeFilter('data-qnote-tag', restoreAttributes)
    editor.parser.addNodeFilter('li', (items) => items.forEach(padIfEmpty))
    editor.serializer.addNodeFilter('p,li', (blocks) => blocks.forEach(settleLineBreak))
  })
}

function turnForeignBlocksIntoParagraphs(root: Element) {
  let node = root.firstChild
  while (node) {
    if (!isElement(node) || !node.matches(FOREIGN_BLOCK) || node.matches('[data-qnote-tag], [data-mce-bogus]')) {
      node = node.nextSibling
    } else if (node.querySelector(`${FOREIGN_BLOCK}, p, ul, ol, dl`)) {
      const first: ChildNode | null = node.firstChild
      unwrap(node)
      node = first
    } else node = rename(node, 'p').nextSibling
  }
}

/** Text that the browser, the engine or a plug-in has left outside the lines shows like any other. */
function saveStraysAsParagraphs(root: Element) {
  const isInPlace = (node: Node) => matches(node, SAVED_AT_TOP_LEVEL) || node.nodeName.startsWith('QNOTE-')
  for (const stray of [...root.children]) if (!isInPlace(stray) && !paragraphHasContent(stray)) stray.remove()
  turnForeignBlocksIntoParagraphs(root)
  let line: Element | undefined
  for (const node of [...root.childNodes]) {
    if (isInPlace(node) || !node.textContent!.trim()) line = undefined
    else {
      if (!line) node.before((line = root.ownerDocument.createElement('p')))
      line.append(node)
    }
  }
}

/**
 * The sanitizer drops harmless attributes for their looks: `name="title"`, a file called "JavaScript: a.pdf", a value
 * with "-->". And the engine drops U+FEFF, which would part a file from its name. Such values pass both encoded.
 */
function shelterAttributes(root: Element) {
  for (const element of findAll(root, `${NOTE_SELECTOR}, [data-qnote-tag], [data-qnote-tag] *`)) {
    for (const attribute of element.attributes) {
      const { name, value } = attribute
      const looksOdd = name === 'name' || name === 'id' || /[:<>\uFEFF]|^\s|\s$/.test(value)
      if (looksOdd && mayShelter(element.localName, name, value)) {
        attribute.value = SHELTER_PREFIX + encodeURIComponent(value.toWellFormed())
      }
    }
  }
}

function mayShelter(element: string, name: string, value: string): boolean {
  if (name === 'style' || name.startsWith('data-mce-') || isActiveAttribute(name, value)) return false
  return name.startsWith('data-') || NOTE_ELEMENTS.includes(element)
}

/** With all below them: the rule of a block reads its parts before their own turn has come. */
function restoreAttributes(nodes: AstNode[]) {
  for (const node of nodes.flatMap((each) => descendants(each, [each]))) {
    for (const { name, value } of [...(node.attributes ?? [])]) {
      if (!value.startsWith(SHELTER_PREFIX)) continue
      const restored = new URLSearchParams(`value=${value.slice(SHELTER_PREFIX.length)}`).get('value')!
      node.attr(name, mayShelter(node.name, name, restored) ? restored : null)
    }
  }
}

/** Fillers are not saved, and so don't count. */
export function padIfEmpty(block: AstNode) {
  const isFiller = ({ type, value }: AstNode) => type === Node.TEXT_NODE && !value?.replaceAll(FILLER, '')
  if (block.children().every(isFiller)) block.append(createNode('br'))
}

/** An empty line is stored with one line break; a line break that only ends a line is the browser's, and isn't. */
function settleLineBreak(block: AstNode) {
  const last = block.lastChild
  if (last?.name === 'br' && last.prev && last.prev.name !== 'br') last.remove()
  padIfEmpty(block)
}
