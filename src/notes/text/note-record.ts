/** Converts between a note's record and the editor's document. The record has columns for title and picture mode, too. */
import type { Note } from '../common/records'
import { parseNoteXml, writeNoteXml } from './parse-xml'

const DIGEST_LENGTH = 60
const DIGEST_LINES = ':is(p, li, todo-item, table-tr, qnote-layout):not(li *, qnote-layout *, qnote-unknown *)'

/** The XML for the editor. Notes from other devices may lack title and configuration, or have them out of date. */
export function documentOf(note: Note): string {
  const root = parseNoteXml(note.hdwContent ?? note.content ?? '')
  const [title, config] = ['qnote-title', 'qnote-config'].map((name) => {
    const element = root.querySelector(`:scope > ${name}`) ?? root.ownerDocument.createElement(name)
    element.remove()
    return element
  }) as [Element, Element]
  title.setAttribute('guid', note.guid)
  if (note.title && note.title !== title.textContent) title.textContent = note.title
  if (note.pictureMode != null) config.setAttribute('data-image-mode', String(Number(note.pictureMode)))
  return title.outerHTML + config.outerHTML + (writeNoteXml(root).trim() || '<p><br></p>')
}

/** The columns that follow from the editor's XML. An empty note has no content, by which the notes know it. */
export function columnsOf(xml: string): Partial<Note> {
  const root = parseNoteXml(xml)
  const title = root.querySelector('qnote-title')!.textContent
  const lines = [...root.querySelectorAll(DIGEST_LINES)].map((line) => line.textContent.trim())
  const isEmpty = !root.textContent.trim() && !root.querySelector(':not(qnote-title, qnote-config, p, br)')
  return {
    title,
    content: isEmpty ? '' : xml,
    contentDigest: [...lines.filter(Boolean).join('\n')].slice(0, DIGEST_LENGTH).join(''),
    pictureMode: Number(root.querySelector('qnote-config')!.getAttribute('data-image-mode')),
  }
}
