/** A copy may begin or end in the middle of a font decoration. */
import { markerFor } from '../../shared/decoration-types'
import { findAll } from '../../shared/dom'

/** Gives each run of bodies the start and end marker that it lacks. */
export function hackFontByNode(root: Element) {
  let run: Element[] = []
  function closeRun() {
    const [first, last] = [run[0], run.at(-1)]
    if (first?.matches('qnote-underline')) first.before(markerFor(first, '0'))
    if (last?.matches('qnote-underline')) last.after(markerFor(last, '1'))
    run = []
  }

  for (const element of findAll(root, 'qnote-underline, qnote-font, span[data-qnote-tag="qnote-font"]')) {
    const position = element.getAttribute('position') ?? element.getAttribute('data-position')
    if (position === '0') closeRun()
    if (element.matches('qnote-underline') || position === '0' || position === '1') run.push(element)
    if (position === '1') closeRun()
  }
  closeRun()
}
