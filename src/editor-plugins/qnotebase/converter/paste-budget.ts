/** How much one paste may still add to the note. Every refusal is told to the user. */
import type { Editor } from 'hugerte'
import { limitText, roomAtSelection, selectedElements, type CountedElement } from '../../shared/block-counts'
import { showMessage } from '../../shared/events'
import { countBlockWeight, WEIGHT_LIMIT_TEXT, WORD_LIMIT_TEXT, wordsLeft } from '../../shared/limits'
import { option } from '../../shared/options'

export class PasteBudget {
  /** False once the word limit is hit: nothing after that point is taken. */
  canParseContinue = true
  private wordsLeft: number
  /** Every element is tested against the weight that the note has without the selection, which the paste replaces. */
  private readonly currentCharLen: number
  private readonly room: Record<CountedElement, number>

  constructor(private readonly editor: Editor) {
    this.wordsLeft = wordsLeft(editor)
    const weights = option(editor, 'qnote_plugin_charlen_map')
    this.currentCharLen = selectedElements(editor).reduce(
      (weight, name) => weight - (weights[name] ?? 0),
      countBlockWeight(editor),
    )
    this.room = roomAtSelection(editor)
  }

  canAppendToRes(node: Node): boolean {
    const words = node.textContent!.replace(/\s/g, '').replace(/[\uD800-\uDBFF][\uDC00-\uDFFF]/g, '_').length
    if (words > this.wordsLeft) {
      this.canParseContinue = false
      return this.refuse(WORD_LIMIT_TEXT)
    }
    this.wordsLeft -= words
    return true
  }

  canAppendPluginToRes(name: string): boolean {
    const weight = option(this.editor, 'qnote_plugin_charlen_map')[name] ?? 0
    return (
      this.currentCharLen + weight <= option(this.editor, 'qnote_char_limit_count') || this.refuse(WEIGHT_LIMIT_TEXT)
    )
  }

  takeOne(name: CountedElement): boolean {
    return --this.room[name] >= 0 || this.refuse(limitText(this.editor, name))
  }

  private refuse(message: string) {
    showMessage(this.editor, 'warning', message)
    return false
  }
}
