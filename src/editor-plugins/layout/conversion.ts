/**
 * A layout on its way into the editor and out of it. The content of its parts is moved, never copied, so the rules of
 * the inline elements in it still find their nodes.
 */
import type { AstNode, Editor } from 'hugerte'
import { isKnownLayout, UNKNOWN_SOURCE } from '@/notes/text/unknown-content'
import { storedFileOf } from '../filemanager/stored-files'
import { withoutScript } from '../shared/active-content'
import { addBlockSerializer, parseBlock, serializeEachSafely } from '../shared/blocks'
import { colourToKeyOrDefault, defaultColourKey } from '../shared/colours'
import { findAll, moveChildren } from '../shared/dom'
import { listen } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { createNode, nodeText, parseInert, rawNode, serializeChildren, textNode } from '../shared/markup'
import { layoutTemplate, LayoutType, type SlotRecord } from './markup'

/** By type, the keys of its parts in the order in which they are stored. */
const STORED_KEYS: Record<string, string[]> = {
  image: ['title', 'desc', 'images'],
  border: ['title', 'desc'],
  quote: ['title', 'date', 'paragraph1', 'subtitle', 'paragraph2'],
  waterfall: ['title', 'paragraphs'],
  symbol: ['title', 'date', 'paragraphs'],
}
const ELEMENTS: Partial<Record<string, string>> = {
  images: 'layout-image',
  paragraphs: 'layout-paragraph',
  contents: 'layout-paragraph',
}
const DEFAULT_CARDS = 5

const elementFor = (key: string) => ELEMENTS[key] ?? `layout-${key}`

export function convertLayouts(editor: Editor) {
  listen(editor, 'BeforeParseNote', ({ root }) => findAll(root, `qnote-layout[${UNKNOWN_SOURCE}]`).forEach(showContent))
  editor.on('PreInit', () => {
    editor.parser.addNodeFilter('qnote-layout', (nodes) => nodes.forEach((node) => buildLayout(editor, node)))
    addBlockSerializer(editor, 'qnote-layout', (nodes) => serializeEachSafely(editor, nodes, storeLayout))
  })
}

/** The engine would take out the children of an unknown layout, so they are shown as paragraphs. */
function showContent(layout: HTMLElement) {
  const stored = parseInert(decodeURIComponent(layout.getAttribute(UNKNOWN_SOURCE)!)).firstElementChild!
  const paragraphs = [...stored.children].map((child) => {
    const paragraph = layout.ownerDocument.createElement('layout-paragraph')
    moveChildren(child, paragraph)
    return paragraph
  })
  layout.replaceChildren(...paragraphs)
}

function keyedParts(block: AstNode): AstNode[] {
  return block.children().flatMap((node) => (node.attr('data-qnote-key') ? [node] : keyedParts(node)))
}

function buildLayout(editor: Editor, stored: AstNode) {
  const type = stored.attr('type') || LayoutType.IMAGE
  const fallback = defaultColourKey(editor, 'layout', type)
  const children = Map.groupBy(stored.children(), ({ name }) => name)
  // A picture without its end tag holds the next one.
  const pictures = stored.getAll('layout-image').filter((picture) => picture.attr('guid'))
  const html = layoutTemplate(editor, {
    type,
    color: colourToKeyOrDefault(editor, stored.attr('vcolor'), fallback) || fallback,
    croppers: pictures.map((picture) => slotFor(editor, picture)),
    initDate: type === LayoutType.QUOTE ? (children.get('layout-date')?.[0]?.attr('date') ?? '') : undefined,
    count: children.get('layout-paragraph')?.length ?? (type === LayoutType.WATERFALL ? DEFAULT_CARDS : 0),
    originContent: stored.attr(UNKNOWN_SOURCE),
  })

  const block = parseBlock(editor, html)
  for (const part of keyedParts(block)) {
    const key = part.attr('data-qnote-key')!
    const content = key === 'images' ? [] : (children.get(elementFor(key))?.shift()?.children() ?? [])
    if (content.length) part.empty()
    for (const node of content) part.append(node)
  }
  stored.replace(block)
}

/** A picture that was pasted from another note gets a guid and a name of its own, as its file will be copied. */
function slotFor(editor: Editor, picture: AstNode): SlotRecord {
  const [guid, filename, cropper, pastedId] = ['guid', 'filename', 'cropper', 'metaid'].map((name) =>
    picture.attr(name),
  )
  const own = storedFileOf(editor, guid)
  if (own || !pastedId) return { guid, filename, cropper, metaId: own?.metaId }
  const newGuid = newResourceGuid()
  const newName = makeResourceFileName('IMG', newGuid, filename)
  return { guid: newGuid, filename: newName, cropper, metaId: pastedId, isCopy: true }
}

function storeLayout(block: AstNode) {
  const type = block.attr('data-layout-type')!
  const parts = Map.groupBy(keyedParts(block), (part) => part.attr('data-qnote-key')!)
  if (!isKnownLayout(type)) {
    const source = decodeURIComponent(parts.get('originContent')![0]!.attr('data-origin')!)
    return void block.replace(rawNode(withoutScript(source)))
  }

  const children = STORED_KEYS[type]!.flatMap((key) =>
    (parts.get(key) ?? []).map((part) => {
      if (key === 'images') return storePicture(part.getAll('img')[0]!, Boolean(block.attr('data-copy')))
      if (key === 'date' && type === LayoutType.QUOTE) {
        return createNode('layout-date', { date: block.attr('data-reserverdate') ?? '' }, [textNode(nodeText(part))])
      }
      // What the browser leaves in a part that was emptied.
      const isEmpty = /^(&nbsp;|<br>|<p><br><\/p>)?$/.test(serializeChildren(part))
      return createNode(elementFor(key), {}, isEmpty ? [] : part.children())
    }),
  )
  block.replace(createNode('qnote-layout', { type, vcolor: block.attr('data-popover-color') }, children))
}

function storePicture(picture: AstNode, isPasted: boolean): AstNode {
  // The note names a file only once it has it. The host saves when the content differs, and so then adds the resource.
  if (picture.attr('data-copy') && !isPasted) return createNode('layout-image', { cropper: '' })
  const [guid, filename, cropper] = ['guid', 'filename', 'cropper'].map((name) => picture.attr(`data-${name}`))
  return createNode('layout-image', {
    guid,
    filename,
    cropper,
    metaid: isPasted ? picture.attr('data-metaid') : undefined,
  })
}
