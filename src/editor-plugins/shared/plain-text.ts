/**
 * Plain text that is pasted into a note, and a note as text for programs that take no HTML. HTML shows several blanks as
 * one. So a note holds fixed ones in their place, and a copy turns them back.
 */
import { findAll } from './dom'
import { escapeHtml } from './markup'

const FIXED_BLANK = '\u00A0'
/** As wide as most editors show it. HTML has no tabs. */
const TAB = '    '

/** A blank at either end stays as it is: the engine settles it with the text beside it. */
export const keepBlanks = (text: string) =>
  text.replaceAll('\t', TAB).replace(/ (?=[ \r\n])|(?<=[\r\n]) /g, FIXED_BLANK)
export const restoreBlanks = (text: string) => text.replaceAll(FIXED_BLANK, ' ')

export const textToHtml = (text: string) => escapeHtml(keepBlanks(text))

/** As paragraphs. The first line joins the one at the caret. */
export function linesToHtml(text: string): string {
  const [first, ...others] = textToHtml(text).split(/\r\n|[\r\n]/)
  return first + others.map((line) => `<p>${line.replace(/ $/, FIXED_BLANK)}</p>`).join('')
}

/** 1 is "a", 26 is "z", 27 is "aa". */
export function numberToLetters(number: number): string {
  return number < 1
    ? ''
    : numberToLetters(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26))
}

function itemPrefix(list: HTMLElement, item: Element, number: number): string {
  if (list.hasAttribute('data-qnote-copytarget')) return item.className === 'done' ? '[x] ' : '[ ] '
  if (list.matches('ul')) return '* '
  return `${list.style.listStyleType === 'lower-alpha' ? numberToLetters(number) : number}. `
}

/** Takes what `NoteHtmlExporter` has made, and rewrites it on the way. */
export function getInnerText(root: HTMLElement): string {
  for (const layout of findAll(root, '.plugin-layout')) {
    const lines = findAll(layout, '[data-qnote-key]').map(({ textContent }) =>
      Object.assign(root.ownerDocument.createElement('p'), { textContent }),
    )
    layout.replaceWith(...lines)
  }
  for (const row of findAll(root, 'tr')) {
    const cells = findAll(row, 'td')
    for (const cell of cells) cell.textContent = `${cell.textContent} `
    cells.at(-1)?.append('\n')
  }
  for (const paragraph of findAll(root, 'p')) paragraph.append('\n')
  for (const list of findAll(root, 'ul, ol')) {
    findAll(list, ':scope > li').forEach((item, index) => {
      // The items of a nested list have lines of their own. An item may hold nothing but such a list.
      const nested = findAll(item, ':scope > :is(ul, ol)')
      item.after(...nested)
      if (nested.length && !item.textContent.trim()) return
      item.append('\n')
      item.prepend(itemPrefix(list, item, index + 1))
    })
  }
  for (const video of findAll(root, 'video')) video.remove()
  return restoreBlanks(root.textContent.replaceAll('\uFEFF', ''))
}
