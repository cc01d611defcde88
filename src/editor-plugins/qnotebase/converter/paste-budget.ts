/** How much one paste may still add to the note. Every refusal is told to the user. */
import type { Editor } from 'hugerte'
import { findInNote } from '../../shared/dom'
import { showMessage } from '../../shared/events'
import { countBlockWeight, countNoteWords, WEIGHT_LIMIT_TEXT, WORD_LIMIT_TEXT } from '../../shared/limits'
import { parseInert } from '../../shared/markup'
import { option } from '../../shared/options'

const COUNTED = {
  'qnote-image': {
    block: '.plugin-image_source',
    limit: 'qnote_image_limit_count',
    text: '图片数量不可超过',
    unit: '张',
  },
  'qnote-video': {
    block: '.plugin-video_source',
    limit: 'qnote_video_limit_count',
    text: '视频数量不可超过',
    unit: '个',
  },
  'qnote-doc': { block: '.plugin-attach', limit: 'qnote_doc_limit_count', text: '文档数量不可超过', unit: '个' },
  'qnote-audio2': { block: '.plugin-audio2', limit: 'qnote_audio_limit_count', text: '音频数量不可超过', unit: '个' },
  'qnote-table': { block: '.plugin-table', limit: 'qnote_table_limit_count', text: '插入表格数量不可超过', unit: '个' },
} as const

export type CountedElement = keyof typeof COUNTED
export const isCounted = (name: string): name is CountedElement => name in COUNTED

export class PasteBudget {
  /** False once the word limit is hit: nothing after that point is taken. */
  canParseContinue = true
  private currentNum: number
  /** Every element is tested against the weight that the note had before the paste. */
  private readonly currentCharLen: number
  private readonly counts = new Map<string, number>()

  constructor(private readonly editor: Editor) {
    this.currentNum = countNoteWords(editor)
    this.currentCharLen = countBlockWeight(editor)
    // The paste replaces the selection, and so frees the media in it.
    const selected = parseInert(editor.selection.getContent())
    for (const [name, { block }] of Object.entries(COUNTED)) {
      const freed = name === 'qnote-table' ? 0 : selected.querySelectorAll(name).length
      this.counts.set(name, findInNote(editor, block).length - freed)
    }
  }

  canAppendToRes(node: Node): boolean {
    const words = node.textContent!.replace(/\s/g, '').replace(/[\uD800-\uDBFF][\uDC00-\uDFFF]/g, '_').length
    if (this.currentNum + words > option(this.editor, 'qnote_word_limit_count')) {
      this.canParseContinue = false
      return this.refuse(WORD_LIMIT_TEXT)
    }
    this.currentNum += words
    return true
  }

  canAppendPluginToRes(name: string): boolean {
    const weight = option(this.editor, 'qnote_plugin_charlen_map')[name] ?? 0
    return (
      this.currentCharLen + weight <= option(this.editor, 'qnote_char_limit_count') || this.refuse(WEIGHT_LIMIT_TEXT)
    )
  }

  takeOne(name: CountedElement): boolean {
    const { limit, text, unit } = COUNTED[name]
    const most = option(this.editor, limit)
    const count = this.counts.get(name)!
    if (count >= most) return this.refuse(`${text}${most}${unit}`)
    this.counts.set(name, count + 1)
    return true
  }

  private refuse(message: string) {
    showMessage(this.editor, 'warning', message)
    return false
  }
}
