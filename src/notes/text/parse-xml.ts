/** Parses note XML, for the editor and for whoever works on a note's text without it. */

import { sealUnknown, unsealUnknown } from './unknown-content'

/** HTML knows no empty-element tags: `<qnote-config/>` would swallow the rest of the note. */
const EMPTY_ELEMENT_TAG = /<([a-z]\w*-[\w-]+)((?:\s(?:"[^"]*"|'[^']*'|[^"'<>])*?)?)\/>/gi

/** Parses in a document of its own, where no script runs and nothing loads. */
export function parseInert(html: string): HTMLElement {
  const holder = document.implementation.createHTMLDocument('').createElement('div')
  holder.innerHTML = html
  return holder
}

export const parseNoteXml = (xml: string) => parseInert(sealUnknown(xml).replace(EMPTY_ELEMENT_TAG, '<$1$2></$1>'))

/** The content of what `parseNoteXml` has parsed. */
export const writeNoteXml = (root: Element) => unsealUnknown(root.innerHTML)
