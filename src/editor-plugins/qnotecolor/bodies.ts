/** Wraps text in the bodies of a font decoration, one for each run of text in a paragraph or list item. */
import type { Editor } from 'hugerte'
import { findAll, isElement, LIST, matches, moveChildren } from '../shared/dom'

export interface BodyRequest {
  /** The decoration's colour. */
  key: string
  vcolor: string
  height: string
  outer: string
}

const TEXT_HOLDER = `p, li, div:not([data-qnote-tag]), h1, h2, h3, h4, h5, h6, ${LIST}`
/** Symbols, markers and blocks stand between bodies. */
const BETWEEN_RUNS = '[data-qnote-tag]:not(qnote-inline-unknown), qnote-symbol, br, table, img'

/** Puts a new wrapper around each run of inline content below the element. It needn't be in the document. */
export function wrapTextRuns(element: Element, createWrapper: () => HTMLElement): HTMLElement[] {
  const wrappers: HTMLElement[] = []
  let current: HTMLElement | undefined
  for (const child of [...element.childNodes]) {
    if (matches(child, BETWEEN_RUNS) && !matches(child, LIST)) current = undefined
    else if (isElement(child) && (child.matches(TEXT_HOLDER) || child.querySelector(BETWEEN_RUNS))) {
      current = undefined
      wrappers.push(...wrapTextRuns(child, createWrapper))
    } else if (current) current.append(child)
    else if (isElement(child) || !element.matches(LIST)) {
      current = createWrapper()
      child.replaceWith(current)
      current.append(child)
      wrappers.push(current)
    }
  }
  return wrappers
}

/** A body reads strong, for two types em, then span. */
function completeBody(editor: Editor, body: Element) {
  const isSlanted = ['slash', 'angle'].includes(body.getAttribute('outer') ?? '')
  let parent = body
  for (const name of ['strong', ...(isSlanted ? ['em'] : []), 'span']) {
    const whole = findAll(body, `${name}:not([data-mce-type])`).find((each) => each.textContent === body.textContent)
    const level = editor.dom.create(name)
    if (whole && name === 'span') return
    if (whole) editor.dom.remove(whole, true)
    moveChildren(parent, level)
    parent = parent.appendChild(level)
  }
}

export function wrapInBodies(editor: Editor, element: Element, { key, vcolor, outer, height }: BodyRequest) {
  const bodies = wrapTextRuns(element, () =>
    editor.dom.create('qnote-underline', { scolor: key, vcolor, outer, height }),
  )
  for (const body of bodies) completeBody(editor, body)
}

/** Over the selection. */
export function applyBodies(editor: Editor, { key, vcolor, outer, height }: BodyRequest) {
  const before = new Set(findAll(editor.getBody(), 'qnote-underline'))
  editor.formatter.apply('qnoteunderline', { key, vcolor, outer, height })
  const bookmark = editor.selection.getBookmark()
  for (const body of findAll(editor.getBody(), 'qnote-underline')) if (!before.has(body)) completeBody(editor, body)
  editor.selection.moveToBookmark(bookmark)
}
