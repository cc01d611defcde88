/** The limits of a note. Each check tells the user itself, and returns true when it refuses. */
import type { Editor } from 'hugerte'
import { closest, CONFIG_BLOCK, findAll, findInNote, TITLE_BLOCK, TRANSIENT } from './dom'
import { showMessage } from './events'
import { isAudioFile, isImageFile, isVideoFile } from './file-names'
import { option } from './options'
import { countWords, truncateWords } from './words'

export const WORD_LIMIT_TEXT = '字数超过上限'
export const WEIGHT_LIMIT_TEXT = '已达输入上限'

const UNCOUNTED = `${TITLE_BLOCK}, ${CONFIG_BLOCK}, .plugin-audio, .plugin-doc, [data-no-wordcount="true"], ${TRANSIENT}`

/**
 * Takes the uncounted elements' words from the whole. Only the outermost ones are subtracted, or
 * nested words would go twice: of 10 words, a title of 4 with a pop-up of 1 inside leaves 6, not
 * 5.
 */
function countWordsIn(root: HTMLElement | DocumentFragment): number {
  return findAll(root, UNCOUNTED)
    .filter((element) => !element.parentElement?.closest(UNCOUNTED))
    .reduce((count, element) => count - countWords(element.textContent), countWords(root.textContent))
}

export const countNoteWords = (editor: Editor) => countWordsIn(editor.getBody())

/** An insertion replaces the selection, and so makes room. */
export function wordsLeft(editor: Editor): number {
  const range = editor.selection.getRng()
  // The cloned contents lack the elements around the selection, so a selection inside an uncounted
  // block has to be recognized by its ancestor. Its words were never counted and make no room.
  const replaced = closest(range.commonAncestorContainer, UNCOUNTED) ? 0 : countWordsIn(range.cloneContents())
  // With a limit of 100, 95 words in the note and 10 of them selected, 15 are left. Below zero
  // when the note is over its limit.
  return option(editor, 'qnote_word_limit_count') - countNoteWords(editor) + replaced
}

export function countBlockWeight(editor: Editor): number {
  const weights = option(editor, 'qnote_plugin_charlen_map')
  return findInNote(editor, '[data-qnote-tag]').reduce((sum, block) => sum + (weights[block.dataset.qnoteTag!] ?? 0), 0)
}

/**
 * The constant true lets a check join its condition and the message with &&.
 */
function refuse(editor: Editor, message: string) {
  showMessage(editor, 'warning', message)
  return true
}

/** `name` is the note element that is about to be added. */
export function checkBlockWeightLimit(editor: Editor, { name = '' }: { name?: string } = {}): boolean {
  // A name without a weight adds 0, so a call without one tests the note as it stands.
  const weight = countBlockWeight(editor) + (option(editor, 'qnote_plugin_charlen_map')[name] ?? 0)
  // Exactly reaching the limit is allowed. The flag is written on every check, so a passed one
  // clears an earlier refusal.
  editor.CharOverLimit = weight > option(editor, 'qnote_char_limit_count')
  return editor.CharOverLimit && refuse(editor, WEIGHT_LIMIT_TEXT)
}

export function checkFileSize(editor: Editor, size: number, kind = '文件'): boolean {
  if (size > option(editor, 'qnote_single_file_limit')) {
    return refuse(editor, kind === '图片' ? '单张图片限制大小200M' : `单个${kind}限制大小200M`)
  }
  return size === 0 && refuse(editor, `${kind}为空，请检查${kind}信息`)
}

export function rejectUnsupportedMediaFile(editor: Editor, name: string): boolean {
  return !(isImageFile(name) || isAudioFile(name) || isVideoFile(name)) && refuse(editor, '不支持此文件类型')
}

/** As much of the text as the note still has room for. */
export function limitPastedText(editor: Editor, text: string): string {
  // Measured before the insertion, while the selection to be replaced still stands.
  const room = wordsLeft(editor)
  if (countWords(text) <= room) return text
  refuse(editor, WORD_LIMIT_TEXT)
  return truncateWords(text, room)
}
