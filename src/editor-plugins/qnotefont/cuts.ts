/** Cutting decorations at the two ends of a range, so that what lies between belongs to none that goes on outside. */
import type { Editor } from 'hugerte'
import { END_MARKER, START_MARKER } from '../shared/decoration-types'
import {
  adjacentBlockElement,
  closest,
  findAll,
  findInNote,
  isText,
  LIST,
  MARKER,
  matches,
  SYMBOL,
} from '../shared/dom'
import { after, endOf, rangeBetween } from '../shared/points'
import { BODY, createEmptyBody, createMarker, decorationOf, isEmptyDecoration } from './bodies'

/** What holds a line of inline content. */
export const LINE = 'p, li, ul, ol, dl, td, div, h1, body'

/** Two empty elements that keep the ends of a range while the document changes. */
export interface Pins {
  start: HTMLElement
  end: HTMLElement
}

export function pinSelection(editor: Editor): Pins {
  const range = editor.selection.getRng().cloneRange()
  const unitAt = (node: Node) => closest(node, `${MARKER}, ${SYMBOL}`)
  const [first, last] = [unitAt(range.startContainer), unitAt(range.endContainer)]
  if (last) range.setEndAfter(last)
  if (first) range.setStartBefore(first)
  const [start, end] = [editor.dom.create('span'), editor.dom.create('span')]
  const tail = range.cloneRange()
  tail.collapse(false)
  tail.insertNode(end)
  range.collapse(true)
  range.insertNode(start)
  return { start, end }
}

/** Splits the inline elements around the pin, and drops the halves that hold nothing. */
function liftToLine(pin: HTMLElement) {
  for (let parent = pin.parentElement!; !parent.matches(LINE); parent = pin.parentElement!) {
    const rest = parent.cloneNode(false) as HTMLElement
    rest.removeAttribute('id')
    while (pin.nextSibling) rest.append(pin.nextSibling)
    parent.after(pin, rest)
    for (const half of [parent, rest]) {
      const isUsed = !isEmptyDecoration(half) || half.querySelector('[data-qnote-tag], img')
      // The other pin and a selection handle hold no text, and must stay.
      if (!isUsed) half.replaceWith(...findAll(half, '[data-mce-type], [data-pin]'))
    }
  }
  for (const side of [pin.previousSibling, pin.nextSibling]) if (isText(side) && !side.length) side.remove()
}

/** The parts of a decoration before and behind a place inside it. */
interface Cut {
  previous: HTMLElement
  next: HTMLElement
}

function cutAt(parts: HTMLElement[], pin: HTMLElement): Cut | undefined {
  const index = parts.findIndex((part) => pin.compareDocumentPosition(part) & Node.DOCUMENT_POSITION_FOLLOWING)
  const [previous, next] = [parts[index - 1], parts[index]]
  const isInside = matches(previous, `${BODY}, ${START_MARKER}`) && matches(next, `${BODY}, ${END_MARKER}`)
  return isInside ? { previous: previous!, next: next! } : undefined
}

/**
 * A decoration that the start pin stands in ends before it, and one that the end pin stands in begins again behind it.
 * A paragraph that has to be made for a marker gets `newLineClass`.
 */
export function cutDecorations(editor: Editor, { start, end }: Pins, newLineClass = '') {
  for (const pin of [start, end]) pin.dataset.pin = ''
  liftToLine(start)
  liftToLine(end)
  const parts = findInNote(editor, `${BODY}, ${MARKER}`)
  const [first, last] = [cutAt(parts, start), cutAt(parts, end)]
  const newLine = (...nodes: (Node | undefined)[]) => {
    const paragraph = editor.dom.create('p', newLineClass ? { class: newLineClass } : {})
    paragraph.append(...nodes.filter((node) => node !== undefined))
    return paragraph
  }

  if (first?.previous.matches(START_MARKER)) first.previous.remove()
  else if (first) {
    const decoration = decorationOf(first.previous)
    const marker = createMarker(editor, decoration, '1')
    const block = blockBetween(start, false)
    if (first.previous.parentNode === start.parentNode) start.before(marker)
    else if (block) block.after(newLine(createEmptyBody(editor, decoration), marker))
    else first.previous.after(marker)
  }

  if (last?.next.matches(END_MARKER)) last.next.remove()
  else if (last) {
    const decoration = decorationOf(last.next)
    const marker = createMarker(editor, decoration, '0')
    const block = blockBetween(end, true)
    if (last.next.parentNode === end.parentNode) end.after(marker)
    else if (block) block.before(newLine(marker, createEmptyBody(editor, decoration)))
    else last.next.before(marker)
  }
}

/** The picture or other block that stands right beside the pin's line. */
function blockBetween(pin: HTMLElement, forward: boolean): HTMLElement | undefined {
  const block = adjacentBlockElement(pin, forward)
  return block && !block.matches(`p, li, ${LIST}`) ? block : undefined
}

/** For each line from pin to pin, its inline nodes between them. Lines inside blocks don't count. */
export function linesBetween(editor: Editor, { start, end }: Pins): { line: HTMLElement; nodes: ChildNode[] }[] {
  const range = rangeBetween(after(start), after(end))
  const isBetween = (node: ChildNode) =>
    node !== end && range.isPointInRange(node, 0) && range.isPointInRange(node, endOf(node).offset)
  return findInNote(editor, 'p, li')
    .filter((line) => range.intersectsNode(line) && !line.closest('[contenteditable="false"]'))
    .map((line) => ({ line, nodes: [...line.childNodes].filter((node) => !matches(node, LINE) && isBetween(node)) }))
    .filter(({ line, nodes }) => nodes.length || !line.querySelector(LINE))
}
