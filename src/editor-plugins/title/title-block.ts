/** The markup of the title block, and of the note that is left when all was deleted. */
import type { Editor } from 'hugerte'
import { escapeHtml } from '../shared/markup'

const BLOCK =
  'class="plugin-title" data-qnote-tag="qnote-title" data-qnote-preventdelete="true" contenteditable="false"'

/** Attributes that a style sheet shows are in the user's language. No note is saved with them. */
const shown = (editor: Editor, text: string) => escapeHtml(editor.translate(text))
const heading = (editor: Editor) =>
  `data-qnote-wordlimit="64" data-qnote-key="title" data-qnote-placeholder="${shown(editor, '标题')}"`
const counter = (editor: Editor) =>
  `<div class="word-count" id="word_count" data-char-count="${shown(editor, '字数 :')}" data-count="0"></div>`

export function titleBlockHtml(editor: Editor, guid: string, isEditable: boolean): string {
  return (
    `<div ${BLOCK} data-guid="${escapeHtml(guid)}" data-forbidden-tool="FnType">` +
    `<h1 ${heading(editor)} contenteditable="${isEditable}"></h1>${counter(editor)}<span style="display: none;">&#xFEFF;</span></div>`
  )
}

export function skeletonHtml(editor: Editor, title: string): string {
  return (
    `<div ${BLOCK}><h1 ${heading(editor)} data-forbidden-tool="NoteType" contenteditable="true">${escapeHtml(title)}</h1>${counter(editor)}</div>` +
    '<div class="plugin-qnoteconfig" style="display: none;" data-qnote-preventdelete="true" contenteditable="false" ' +
    'data-qnote-tag="qnote-config" data-divider-info="" data-symbol-info="">&nbsp;</div><p><br></p>'
  )
}
