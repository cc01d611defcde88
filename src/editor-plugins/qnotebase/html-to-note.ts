/** Answers `HtmlToQnoteXml`: pasted or dropped HTML becomes note XML that can be inserted at the caret. */
import type { Editor } from 'hugerte'
import { ACTIVE_ELEMENTS } from '../shared/active-content'
import { CONFIG_BLOCK, findAll, MARKER, rename, TITLE_BLOCK, TRANSIENT, unwrap } from '../shared/dom'
import { listen, log } from '../shared/events'
import { parseInert, parseNoteXml } from '../shared/markup'
import { COPIED_BLOCKS } from '../shared/note-html-exporter'
import { keepPreformatted } from './converter/preformatted'
import { QnoteXmlConverter } from './converter/qnote-xml-converter'
import { keepShownLines } from './converter/shown-lines'
import { keepStyledFormats } from './converter/styled-formats'

/** A button's label and what a form holds are text like any other. A note has one title and one configuration, and keeps its own. */
const NEVER_PASTED = [
  ...ACTIVE_ELEMENTS.filter((name) => name !== 'button' && name !== 'form'),
  ...['noscript', 'meta', 'link', 'title', 'qnote-title', 'qnote-config', TITLE_BLOCK, CONFIG_BLOCK],
].join()
const LOGGED_ELEMENTS = ['qnote-image', 'qnote-video', 'qnote-audio', 'qnote-audio2']

export function convertForeignHtml(editor: Editor) {
  listen(editor, 'HtmlToQnoteXml', (event) => {
    const wrapper = prepare(event.html, event.isInserIntoQnoteFont)
    const ownCopy = wrapper.querySelector<HTMLElement>('[data-copy-from="qnote"]')
    // As a block it would lose the blanks at its edges, and a moved word would run into its neighbour.
    if (ownCopy) unwrap(ownCopy)
    // Blocks that were copied out of a note come back as their stored elements.
    const stored = editor.serializer.serialize(wrapper, { format: 'html', getInner: true, selection: true })
    const dom = parseNoteXml(stored)
    Object.assign(dom.dataset, ownCopy?.dataset, { virtualTag: 'true' })
    event.xml = new QnoteXmlConverter(editor, stored, Boolean(ownCopy))
      .parse(event.isInserIntoQnoteFont)
      .slice('<div>'.length, -'</div>'.length)
    event.dom = dom
    const counts = LOGGED_ELEMENTS.map((name) => `${name}: ${dom.querySelectorAll(name).length} `)
    log(editor, `[HtmlToQnoteXml log] ${counts.join('')}`)
  })
}

function prepare(html: string, isIntoDecoration = false): HTMLElement {
  const wrapper = parseInert(html)
  for (const block of findAll(wrapper, COPIED_BLOCKS)) block.dataset.copy = '1'
  // A selected block is copied from the engine's off-screen twin of it.
  for (const holder of findAll(wrapper, `${TRANSIENT}:has([data-qnote-tag]):not([data-qnote-tag] *)`)) unwrap(holder)
  for (const element of findAll(wrapper, NEVER_PASTED)) element.remove()
  keepPreformatted(wrapper)
  findAll(wrapper, 'code').forEach(unwrap)
  for (const list of findAll(wrapper, 'menu')) rename(list, 'ul')
  for (const field of findAll(wrapper, 'select, input, textarea')) {
    // Of a drop-down the page shows only the option that was chosen.
    const chosen = field instanceof HTMLSelectElement ? field.selectedOptions[0] : undefined
    field.replaceWith(` ${chosen?.text ?? ''} `)
  }
  keepShownLines(wrapper)
  keepStyledFormats(wrapper)
  if (isIntoDecoration) for (const marker of findAll(wrapper, MARKER)) marker.remove()
  return wrapper
}
