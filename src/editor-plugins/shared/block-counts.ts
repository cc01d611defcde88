/** Limits on the number of blocks of each kind, and their warnings. */
import type { Editor } from 'hugerte'
import { isLoadingNote } from './blocks'
import { findAll, findInNote } from './dom'
import { showMessage } from './events'
import { parseInert, translate } from './markup'
import { option } from './options'

const COUNTED = {
  'qnote-image': { block: '.plugin-image_source', limit: 'qnote_image_limit_count', name: '图片', unit: '张' },
  'qnote-video': { block: '.plugin-video_source', limit: 'qnote_video_limit_count', name: '视频', unit: '个' },
  'qnote-doc': { block: '.plugin-attach', limit: 'qnote_doc_limit_count', name: '文档', unit: '个' },
  'qnote-audio2': { block: '.plugin-audio2', limit: 'qnote_audio_limit_count', name: '音频', unit: '个' },
  'qnote-table': { block: '.plugin-table', limit: 'qnote_table_limit_count', name: '插入表格', unit: '个' },
} as const

export type CountedElement = keyof typeof COUNTED
export type Room = Record<CountedElement, number>
export const isCounted = (name: string): name is CountedElement => name in COUNTED

const NAMES = Object.keys(COUNTED) as CountedElement[]

/** Below zero in a note that came with more than the limit. */
export function roomFor(editor: Editor, name: CountedElement): number {
  return option(editor, COUNTED[name].limit) - findInNote(editor, COUNTED[name].block).length
}

/** The elements in the selection, in their stored form. An insertion replaces them. */
export function selectedElements(editor: Editor): string[] {
  return findAll(parseInert(editor.selection.getContent()), '*').map(({ localName }) => localName)
}

/** An insertion replaces the selection, and so frees the blocks in it. */
export function roomAtSelection(editor: Editor): Room {
  const selected = selectedElements(editor)
  const freed = (name: string) => selected.filter((each) => each === name).length
  return Object.fromEntries(NAMES.map((name) => [name, roomFor(editor, name) + freed(name)])) as Room
}

export function limitText(editor: Editor, element: CountedElement): string {
  const { limit, name, unit } = COUNTED[element]
  return translate('{0}数量不可超过{1}{2}', translate(name), option(editor, limit), unit)
}

/** One warning for each of these kinds whose room was overdrawn. */
export function warnOfOverdrawn(editor: Editor, room: Room, names: CountedElement[]) {
  for (const name of names) if (room[name] < 0) showMessage(editor, 'warning', limitText(editor, name))
}

/** Returns true when it refuses one more. What a note already has is never refused. */
export function checkBlockCount(editor: Editor, name: CountedElement): boolean {
  if (isLoadingNote(editor) || roomFor(editor, name) > 0) return false
  showMessage(editor, 'warning', limitText(editor, name))
  return true
}
