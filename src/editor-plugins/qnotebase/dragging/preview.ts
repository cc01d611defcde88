/** Shows what a dragged decoration or text style would do, on the line under the pointer, and takes it back. */
import type { Editor } from 'hugerte'
import { rangeOverContents } from '../../shared/caret'
import { closest, findAll, findInNote, paragraphHasContent } from '../../shared/dom'
import { fire } from '../../shared/events'
import { clearTemporaryMarks, STYLE_TOOLS } from '../../shared/style-tools'
import { elementUnder } from './drop-line'

const MADE_LINE = 'hack2font'
const FADE_MS = 300

interface Line {
  html: string
  /** A list item that is formatted as a whole has the format itself, too, for the sake of its bullet. */
  style: string
}

export class ToolPreview {
  private target: HTMLElement | null = null
  /** Each line before the preview: a decoration that is cut changes its other lines too. */
  private snapshot = new Map<HTMLElement, Line>()

  constructor(
    private readonly editor: Editor,
    private readonly cmd: string,
    private readonly type: string,
  ) {}

  follow(event: MouseEvent) {
    const line = this.lineUnder(event)
    if (line === this.target || line?.classList.contains(MADE_LINE)) return
    this.takeBack()
    // Restoring an item makes the items nested in it anew.
    this.target = this.lineUnder(event)
    if (this.target) this.show(this.target)
  }

  /** Leaves what is shown as it is, and returns the line that shows it. */
  keep(): HTMLElement | null {
    this.editor.dom.removeClass(findAll(this.editor.getBody(), `.${MADE_LINE}`), MADE_LINE)
    return this.target
  }

  private lineUnder(event: MouseEvent): HTMLElement | null {
    const line = closest(elementUnder(this.editor, event), 'li, p:not([data-mce-bogus])')
    if (!line || line.closest('[contenteditable="false"]')) return null
    const hasNoText = !line.textContent.trim()
    return hasNoText && (STYLE_TOOLS[this.cmd] || line.querySelector('qnote-underline')) && line !== this.target
      ? null
      : line
  }

  private show(line: HTMLElement) {
    const { editor, cmd, type } = this
    clearTemporaryMarks(editor)
    const lines = findInNote(editor, 'p, li').filter((each) => !each.closest('[contenteditable="false"]'))
    this.snapshot = new Map(
      lines.map((each) => [each, { html: each.innerHTML, style: editor.dom.getAttrib(each, 'style') }]),
    )
    const needSelection = paragraphHasContent(line)
    const range = rangeOverContents(editor, line)
    if (!needSelection) range.collapse(true)
    editor.selection.setRng(range)
    const style = STYLE_TOOLS[cmd]
    if (style) editor.execCommand(style.apply, false, type)
    else editor.execCommand('InsertQnoteFontCollection', false, { value: type, needSelection })
  }

  takeBack() {
    const { editor, target } = this
    if (!target) return
    editor.execCommand('ResetBookmarkSelection')
    for (const made of findAll(editor.getBody(), `.${MADE_LINE}`)) made.remove()
    for (const [line, { html, style }] of this.snapshot) {
      if (line.innerHTML !== html) line.innerHTML = html
      if (editor.dom.getAttrib(line, 'style') !== style) editor.dom.setAttrib(line, 'style', style)
    }
    // A class would be an undo step of its own.
    target.animate({ opacity: [0.3, 1] }, FADE_MS)
    fire(editor, 'qnoteDrawMak')
  }
}
