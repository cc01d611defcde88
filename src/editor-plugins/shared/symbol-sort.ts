/** Writes the running letters and numbers of the list symbols. Each type is one sequence through the whole note. */
import type { Editor } from 'hugerte'
import { findInNote } from './dom'

const LABEL_KINDS: Partial<Record<string, 'letter' | 'number'>> = {
  angle: 'letter',
  slash: 'letter',
  frame: 'number',
  period: 'number',
}

/** After "z" comes "a" again, after "99" comes "01". `position` counts from 1. */
export function symbolSortLabel(type: string, position: number): string {
  if (LABEL_KINDS[type] === 'letter') return String.fromCharCode('a'.charCodeAt(0) + ((position - 1) % 26))
  return LABEL_KINDS[type] ? String(((position - 1) % 99) + 1).padStart(2, '0') : ''
}

/** Each type in characters, with "#" for its letter or number. */
const CHARACTERS: Partial<Record<string, string>> = {
  ...{ angle: '<#>', slash: '/#/', period: '#.', frame: '#' },
  ...{ comma: ',', dot: '•', arrow: '→' },
}

/** For programs that can't draw a symbol. */
export function symbolCharacters(symbol: HTMLElement): string {
  const label = symbol.querySelector('.symbol-content')?.getAttribute('data-dom-sort-content')
  return (CHARACTERS[symbol.dataset.symbolType ?? ''] ?? '#').replace('#', label || '#')
}

/** @public */
export function sortSymbolType(editor: Editor, type: string) {
  const kind = LABEL_KINDS[type]
  if (!kind) return
  findInNote(editor, `:is(p, li) .icon-symbol-${kind}.${type} .symbol-content`).forEach((label, index) => {
    label.setAttribute('data-dom-sort-content', symbolSortLabel(type, index + 1))
    label.classList.remove('init')
  })
}

export function sortAllSymbols(editor: Editor) {
  for (const type of Object.keys(LABEL_KINDS)) sortSymbolType(editor, type)
}

export function sortSymbolsAtSelection(editor: Editor) {
  const type = editor.selection.getNode().querySelector<HTMLElement>('[data-need-sort="true"]')?.dataset.sortType
  if (type) sortSymbolType(editor, type)
  else sortAllSymbols(editor)
}
