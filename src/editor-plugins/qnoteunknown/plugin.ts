/** Content from a newer version of the notes app: shown as a placeholder, and written back as it came. */
import type { AstNode, Editor } from 'hugerte'
import { TAG, textOfData, UNKNOWN_SOURCE } from '@/notes/text/unknown-content'
import { holdsScript, withoutScript } from '../shared/active-content'
import { addBlockSerializer, collectKeyedValues, parseBlock, serializeEachSafely } from '../shared/blocks'
import { findAll } from '../shared/dom'
import { listen } from '../shared/events'
import { escapeHtml, parseInert, rawNode, translate } from '../shared/markup'
import { INLINE_ELEMENTS } from '../shared/note-elements'

/** In text that stays editable: the tag as it came, encoded. A span stands for a tag that the engine would drop. */
const FOREIGN_TAG = 'data-qnote-foreign'
const INLINE = 'qnote-inline-unknown'
const INLINE_LOOK = { style: 'border-bottom: 3px solid rgba(224,224,224,1);', class: 'notype' }

/**
 * Opening works on the note's DOM before the parser sees it, so the holders it leaves pass through
 * the filters below like other content. On saving, the attribute filter finds them by
 * `FOREIGN_TAG`.
 */
export default function qnoteunknown(editor: Editor) {
  listen(editor, 'BeforeParseNote', ({ root }) => openInline(editor, root))
  editor.on('PreInit', () => {
    editor.parser.addNodeFilter('qnote-unknown', (nodes) => nodes.forEach((node) => buildPlaceholder(editor, node)))
    editor.parser.addNodeFilter(INLINE, (nodes) => nodes.forEach(markInline))
    editor.serializer.addAttributeFilter(FOREIGN_TAG, (nodes) => nodes.forEach(restoreTag))
    addBlockSerializer(editor, 'qnote-unknown', (nodes) => serializeEachSafely(editor, nodes, restoreBlock))
    addBlockSerializer(editor, INLINE, (nodes) => serializeEachSafely(editor, nodes, unmarkInline))
  })
}

/** Nothing else stands as it is among text: the parsers would drop it, or move it out of the line. */
const isTextTag = (editor: Editor, name: string) =>
  name in editor.schema.getTextInlineElements() || ['a', 'br', 'script', 'iframe', ...INLINE_ELEMENTS].includes(name)

/**
 * Replaces each element by its decoded source, with foreign tags swapped for holders. `<foo
 * x="1">hi</foo>` becomes a span around `hi` that carries `<foo x="1">` encoded, so `hi` can be
 * edited.
 */
function openInline(editor: Editor, root: HTMLElement) {
  for (const element of findAll(root, `${INLINE}[${UNKNOWN_SOURCE}]`)) {
    const source = decodeURIComponent(element.getAttribute(UNKNOWN_SOURCE)!)
    const html = source.replace(TAG, (tag, ...match) => {
      // With named groups in the pattern, `replace` passes their object as the last argument.
      const { data, slash, emptySlash, name: tagName } = match.at(-1) as Partial<Record<string, string>>
      const name = tagName?.toLowerCase()
      if (!name) return textOfData(tag, data)
      if (name !== INLINE && isTextTag(editor, name)) return tag
      const holder = name === INLINE ? name : 'span'
      // A closing tag stores nothing, as `restoreTag` derives it from the opening one.
      const end = `</${holder}>`
      if (slash) return end
      // `encodeURIComponent` throws on a lone surrogate, hence `toWellFormed`. A holder for a
      // self-closed tag is closed at once, or it would swallow the text that follows.
      return `<${holder} ${FOREIGN_TAG}="${encodeURIComponent(tag.toWellFormed())}">${emptySlash ? end : ''}`
    })
    element.replaceWith(...parseInert(html).childNodes)
  }
}

/**
 * The source stays encoded in the hidden-key element's attribute, from which `restoreBlock` reads
 * it on saving.
 */
function buildPlaceholder(editor: Editor, node: AstNode) {
  const html =
    '<div class="plugin-qnoteunknown notype" contenteditable="false" data-delete-twice="true" ' +
    'data-qnote-tag="qnote-unknown" data-forbidden-tool="All" data-no-wordcount="true">' +
    '<div class="plugin-qnoteunknown-wrapper"><div class="text-container">' +
    `<p class="plugin-qnoteunknown-text">${escapeHtml(translate('当前应用版本暂不支持{0}显示', node.attr('alt') || '该数据'))}</p>` +
    `<p class="plugin-qnoteunknown-tips">${escapeHtml(translate('请升级至最新版本'))}</p></div></div>` +
    `<div class="plugin-qnoteunknown-content" data-qnote-key="content" data-value-attr="${UNKNOWN_SOURCE}" ` +
    `${UNKNOWN_SOURCE}="${escapeHtml(node.attr(UNKNOWN_SOURCE) ?? '')}"></div></div>`
  node.replace(parseBlock(editor, html))
}

function restoreBlock(block: AstNode) {
  block.replace(rawNode(withoutScript(decodeURIComponent(collectKeyedValues(block).content![0]!))))
}

/**
 * Puts the stored tag and its closing tag around the children as raw nodes, then removes the
 * holder. Where the tag has no readable name or holds script, only the children remain.
 */
function restoreTag(span: AstNode) {
  // Unlike `decodeURIComponent`, this does not throw on a malformed escape.
  const tag = new URLSearchParams(`tag=${span.attr(FOREIGN_TAG)}`).get('tag')!
  const name = /^<([^\s/>]+)/.exec(tag)?.[1]
  if (name && !holdsScript(parseInert(tag))) {
    const isEmpty = tag.endsWith('/>')
    // Text may have been typed into the holder of an empty tag. `<foo/>` then has to open: with
    // `a` inside it is written as `<foo>a</foo>`, and without children as `<foo/>`.
    span.parent!.insert(rawNode(isEmpty && span.firstChild ? tag.replace(/\/>$/, '>') : tag), span, true)
    if (!isEmpty || span.firstChild) span.append(rawNode(`</${name}>`))
  }
  span.unwrap()
}

/**
 * The look is for the editor only; `unmarkInline` takes it off again, since a null value removes
 * an attribute.
 */
const markInline = (node: AstNode) => node.attr({ ...INLINE_LOOK, 'data-qnote-tag': INLINE })

/** Most have been written as they came by now. */
const unmarkInline = (node: AstNode) =>
  node.attr({ class: null, style: null, 'data-mce-style': null, 'data-qnote-tag': null })
