/** The markup of the title block, and of the note that is left when all was deleted. */
import { escapeHtml, translate } from '../shared/markup'

const BLOCK =
  'class="plugin-title" data-qnote-tag="qnote-title" data-qnote-preventdelete="true" contenteditable="false"'

const heading = () =>
  `data-qnote-wordlimit="64" data-qnote-key="title" data-qnote-placeholder="${escapeHtml(translate('标题'))}"`
const counter = () =>
  `<div class="word-count" id="word_count" data-char-count="${escapeHtml(translate('字数 :'))}" data-count="0"></div>`

export function titleBlockHtml(guid: string, isEditable: boolean): string {
  return (
    `<div ${BLOCK} data-guid="${escapeHtml(guid)}" data-forbidden-tool="FnType">` +
    `<h1 ${heading()} contenteditable="${isEditable}"></h1>${counter()}<span style="display: none;">&#xFEFF;</span></div>`
  )
}

export function skeletonHtml(title: string): string {
  return (
    `<div ${BLOCK}><h1 ${heading()} data-forbidden-tool="NoteType" contenteditable="true">${escapeHtml(title)}</h1>${counter()}</div>` +
    '<div class="plugin-qnoteconfig" style="display: none;" data-qnote-preventdelete="true" contenteditable="false" ' +
    'data-qnote-tag="qnote-config" data-divider-info="" data-symbol-info="">&nbsp;</div><p><br></p>'
  )
}
