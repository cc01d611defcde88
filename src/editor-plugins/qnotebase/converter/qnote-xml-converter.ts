/** Rewrites HTML into the paragraphs, runs of text, lists, tables and blocks that a note can hold, within its limits. */
import type { Editor } from 'hugerte'
import { removeActiveContent } from '../../shared/active-content'
import { isCounted } from '../../shared/block-counts'
import { findAll, isElement, isText, moveChildren, rename, unwrap } from '../../shared/dom'
import { makeResourceFileName } from '../../shared/file-names'
import { newResourceGuid } from '../../shared/ids'
import { parseInert, parseNoteXml, writeNoteXml } from '../../shared/markup'
import { hackFontByNode } from './decoration-markers'
import { getListNode } from './list-items'
import { PasteBudget } from './paste-budget'
import { getNodeText, getTableData } from './table-data'
import {
  BLOCK_SELECTOR,
  isCustomInlineElement,
  isDeepParseTag,
  isInlineTag,
  isListTag,
  isNoteElement,
  singleLineText,
  StyleFilter,
} from './tags'

/** One instance serves one conversion. */
export class QnoteXmlConverter {
  private readonly budget: PasteBudget
  private readonly styles: StyleFilter
  private readonly result = parseInert('')
  /**
   * Set by addParagraph and not reset: from then on no text joins the bare first line.
   */
  private hasParagraph = false
  /** The container whose edge was passed last: text that follows opens a paragraph, in its style. */
  private passedEdge: Element | undefined
  /**
   * Set by parse before the walk. It turns stored to-dos into flat lists and leaves out the
   * decoration markers.
   */
  private isIntoDecoration = false

  constructor(
    private readonly editor: Editor,
    private readonly html: string,
    isCopyFromNote: boolean,
  ) {
    // Measures the note and its selection now, so the selection must already be the one that the
    // paste will replace.
    this.budget = new PasteBudget(editor)
    this.styles = new StyleFilter(editor)
    this.styles.IsCopyDataFromQnote = isCopyFromNote
  }

  /** The note XML, wrapped in one div. */
  parse(isIntoDecoration = false): string {
    this.isIntoDecoration = isIntoDecoration
    const source = parseNoteXml(this.html)
    this.visitChildren(source)
    if (!isIntoDecoration) hackFontByNode(this.result)
    // A line break or an empty container has left a paragraph without text, which gets a br to
    // hold its line.
    for (const paragraph of findAll(this.result, 'p')) if (!paragraph.textContent) paragraph.append(this.create('br'))
    return `<div>${writeNoteXml(this.result)}</div>`
  }

  private visitChildren(parent: Node) {
    // Walks a copy of the list, because a visit moves nodes into the result and a live list would
    // then skip siblings.
    for (const node of [...parent.childNodes]) {
      // Tested before each node, so hitting the word limit deep inside nested containers ends the
      // loops around them too.
      if (!this.budget.canParseContinue) return
      if (isText(node)) this.appenInlineElmToP(node)
      else if (isElement(node)) this.visit(node)
    }
  }

  private visit(element: HTMLElement) {
    if (isNoteElement(element)) return this.takeNoteElement(element)
    // Runs before the tag is sorted, so the data attributes read further down survive only because
    // KEPT_ATTRIBUTES lists them.
    this.styles.filterTextNodeAttr(element)
    if (isInlineTag(element)) this.takeInline(element)
    else if (isDeepParseTag(element) && element.dataset.virtualTag !== 'true') this.takeContainer(element)
    else if (element.matches('table')) this.takeTable(element, () => this.buildTable(element))
    else if (isListTag(element)) this.takeList(element)
    else if (element.matches('img')) this.takePicture(element)
    else if (element.matches('br')) this.addParagraph()
    else if (element.matches('hr')) this.passedEdge = element
    else this.visitChildren(element)
  }

  private takeNoteElement(element: HTMLElement) {
    const name = element.localName
    // The weight test changes nothing, while takeOne uses up room. Testing the weight first means
    // that an element refused for it doesn't cost a place.
    if (!this.budget.canAppendPluginToRes(name)) return
    if (isCustomInlineElement(element)) this.appenInlineElmToP(element)
    else if (name === 'qnote-table') this.takeTable(element, () => element)
    else if (!isCounted(name)) this.result.append(element)
    else if (this.budget.takeOne(name)) {
      // Counted here: the block's builder needn't count again.
      element.setAttribute('nocount', '1')
      this.result.append(element)
    }
  }

  /**
   * Brings an inline element into the current line, cut at its line breaks. Bold text of a, br, c
   * becomes bold a at the end of this line and bold c in a new paragraph. If a block stands
   * inside, the wrapper is dropped and its children are visited one by one.
   */
  private takeInline(element: HTMLElement) {
    const isBare = element.localName === 'span' && !element.attributes.length
    if (isBare || element.querySelector(BLOCK_SELECTOR)) return this.visitChildren(element)
    // Each pass removes the break that it found, which is what ends the loop.
    for (let lineBreak; (lineBreak = element.querySelector('br'));) {
      this.takeRun(cutBefore(lineBreak, element))
      lineBreak.remove()
      this.addParagraph()
    }
    this.takeRun(element)
  }

  private takeRun(element: HTMLElement) {
    // A break at the very start of the run leaves nothing before it.
    if (!element.firstChild) return
    this.styles.clearNode(element)
    // What a run of text can't hold goes, and leaves its text.
    for (const other of findAll(element, ':not(qnote-inline-unknown *)')) if (!isInlineTag(other)) unwrap(other)
    // A background on any tag but span moves to a new span, which takes over the children and the
    // filtered style.
    if (element.localName === 'span' || !element.style.backgroundColor) return this.appenInlineElmToP(element)
    const highlighted = this.create('span', { type: '1', style: element.getAttribute('style') })
    moveChildren(element, highlighted)
    this.appenInlineElmToP(highlighted)
  }

  /**
   * Marks the edge before and after the children, so text inside and text behind both start a new
   * paragraph. Edges overwrite each other: a div in a div around one word still gives one
   * paragraph. An empty container gives an empty line, but one that holds only blanks gives none.
   */
  private takeContainer(container: HTMLElement) {
    if (!container.firstChild) this.addParagraph(container)
    this.passedEdge = container
    this.visitChildren(container)
    this.passedEdge = container
  }

  /** A table too many leaves its text. */
  private takeTable(table: Element, build: () => Element) {
    // The words are counted once for the whole table, since its text is taken even when no table
    // fits any more.
    if (!this.budget.canAppendToRes(table)) return
    const caption = table.querySelector(':scope > caption')
    if (caption?.textContent.trim()) this.addParagraph().append(singleLineText(caption))
    // The caption already has its own paragraph, and would otherwise turn up again in the text of
    // a refused table.
    caption?.remove()
    // Built only once there is room, so a refused table leaves no entry in metaSourceMap.
    if (this.budget.takeOne('qnote-table')) return this.result.append(build())
    const text = getNodeText(table)
    if (text) this.addParagraph().append(text)
  }

  private buildTable(source: Element): Element {
    const guid = newResourceGuid()
    const filename = makeResourceFileName('TABLE', guid)
    ;(this.editor.metaSourceMap ??= {})[filename] = guid
    const table = this.create('qnote-table', { style: source.getAttribute('style'), filename })
    for (const cells of getTableData(source)) {
      const row = table.appendChild(this.create('table-tr'))
      for (const text of cells) row.appendChild(this.create('table-td')).append(text)
    }
    return table
  }

  private takeList(list: HTMLElement) {
    if (!this.budget.canAppendToRes(list)) return
    const storedTodos = list.dataset.qnoteCopytarget
    // The stored note XML replaces the list, and each of its elements has to pass the limits by
    // itself.
    if (storedTodos && !this.isIntoDecoration) return storedElements(list).forEach((each) => this.takeNoteElement(each))
    // A note's own list may be nested, and hold blocks and several lines to an item.
    if (!storedTodos && this.styles.IsCopyDataFromQnote) {
      for (const holder of findAll(list, '[data-qnote-copytarget]')) holder.replaceWith(...storedElements(holder))
      return this.result.append(list)
    }
    const flat = this.result.appendChild(getListNode(list, this.styles))
    if (!storedTodos) return
    // The flat list is a clone of the pasted one and still carries the stored XML.
    flat.removeAttribute('data-qnote-copytarget')
    rename(flat, 'dl').dataset.qnoteTag = 'qnote-todo'
  }

  private takePicture(picture: HTMLElement) {
    if (picture.dataset.qnoteCopy === 'true') storedElements(picture).forEach((each) => this.takeNoteElement(each))
    else if (this.budget.takeOne('qnote-image'))
      this.result.append(this.create('qnote-image', { src: picture.getAttribute('src') }))
  }

  /** Before the first block, text stays bare: it joins the line at the caret. */
  private appenInlineElmToP(node: Node) {
    // Picks the line for the node: the bare start of the result, the last paragraph, or a new one
    // after an edge or a block.
    const last = this.result.lastElementChild
    const isBare = !this.passedEdge && (!last || (!this.hasParagraph && isInlineTag(last)))
    const isInLine = isBare || (!this.passedEdge && last!.matches('p'))
    // Blanks between two blocks mustn't open a paragraph. A no-break space isn't in this set, so
    // it does.
    if (!isInLine && isText(node) && !/[^ \t\r\n\f]/.test(node.data)) return
    if (!this.budget.canAppendToRes(node)) return
    // Comes after the word test, so refused text doesn't leave an empty paragraph behind.
    const line = isBare ? this.result : isInLine ? last! : this.addParagraph(this.passedEdge ?? last!)
    line.append(node)
  }

  private addParagraph(styledLike?: Element): HTMLElement {
    this.hasParagraph = true
    // Without this, each further piece of text would open another paragraph instead of joining
    // this one.
    this.passedEdge = undefined
    const style = this.styles.filterTextStyle(styledLike?.getAttribute('style') ?? null)
    return this.result.appendChild(this.create('p', { style }))
  }

  private create(name: string, attributes: Record<string, string | null> = {}): HTMLElement {
    const element = this.result.ownerDocument.createElement(name)
    for (const [attribute, value] of Object.entries(attributes)) if (value) element.setAttribute(attribute, value)
    return element
  }
}

/** Note XML that travelled in an attribute of our own clipboard HTML. */
function storedElements(holder: HTMLElement): HTMLElement[] {
  const stored = parseNoteXml(holder.dataset.qnoteCopytarget ?? '')
  removeActiveContent(stored)
  // Only note elements at the top level count; bare text and foreign elements between them are
  // dropped.
  return [...stored.children].filter(isElement).filter(isNoteElement)
}

/** Takes what stands in the run before the node, each piece in copies of the formats around it. */
function cutBefore(node: Node, run: HTMLElement): HTMLElement {
  const range = run.ownerDocument.createRange()
  range.setStart(run, 0)
  range.setEndBefore(node)
  // The range lies inside the run, so the run's own element has to be copied separately.
  const piece = run.cloneNode() as HTMLElement
  piece.append(range.extractContents())
  return piece
}
