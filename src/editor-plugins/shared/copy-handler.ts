/** Decides what a copy puts on the clipboard: HTML with readable text beside it, or a picture. */
import { errorText } from '@/base/common/error-text'
import { writeClipboard } from '@/base/clipboard'
import type { Editor } from 'hugerte'
import { closest, FILLER, getAttr, isElement, TITLE_BLOCK } from './dom'
import { log, showMessage } from './events'
import { escapeHtml, parseInert } from './markup'
import { NoteHtmlExporter } from './note-html-exporter'
import { loadXHR } from './pictures'
import { getInnerText, restoreBlanks } from './plain-text'
import { endOf, rangeBetween } from './points'

const COPIED_TEXT = '复制成功'
/** Nothing on the screen shows that one of these was copied. */
const ANNOUNCED_BLOCKS = ['qnote-audio2', 'qnote-doc', 'qnote-video', 'qnote-audio']

export class clipboardCopyHandler {
  constructor(private readonly editor: Editor) {}

  /** The caller has prevented the event's default. Only the title is written through the event itself. */
  handle(event: ClipboardEvent) {
    const node = this.editor.selection.getNode()
    const tag = getAttr(node, 'data-qnote-tag')
    const selected = this.getSelectionDom()
    if (node.closest(TITLE_BLOCK)) {
      // Empty text would take the place of what the clipboard holds.
      if (!selected.textContent) return
      event.clipboardData?.setData('text/html', escapeHtml(selected.textContent))
      event.clipboardData?.setData('text/plain', restoreBlanks(selected.textContent))
    } else if (tag === 'qnote-image') void this.convertImageTobase64(node)
    else if (selected.firstChild) void this.copyContent(selected, tag)
  }

  /**
   * A copy of what is selected, inside copies of the inline elements around it: half a bold word stays bold. A list
   * item comes along only when it is selected whole.
   */
  getSelectionDom(): HTMLElement {
    const wrapper = parseInert('')
    wrapper.dataset.copyFrom = 'qnote'
    const selection = this.editor.getWin().getSelection()!
    if (selection.isCollapsed) return wrapper
    const range = selection.getRangeAt(0)
    let content: Node = wrapper.ownerDocument.adoptNode(range.cloneContents())
    let parent: HTMLElement | null = closest(range.commonAncestorContainer, '*')
    for (; isElement(parent) && !parent.matches('p, div, body'); parent = parent.parentElement) {
      if (parent.matches('li') && parent.textContent.trim() !== range.toString().trim()) break
      const shell = wrapper.ownerDocument.importNode(parent)
      shell.append(content)
      content = shell
    }
    wrapper.append(content)
    markBrokenLines(wrapper, range)
    return wrapper
  }

  async convertImageTobase64(block: HTMLElement) {
    try {
      // Safari lets a page write only in the course of the user's act, so the picture follows.
      const picture = loadXHR(getAttr(block.querySelector('img'), 'src')).then(asPng)
      await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
      this.announce()
    } catch (error) {
      log(this.editor, `[copy failed] ${errorText(error)}`)
      showMessage(this.editor, 'warning', '复制失败')
    }
  }

  private async copyContent(selected: HTMLElement, tag: string) {
    try {
      const portable = await new NoteHtmlExporter(this.editor).parse(selected)
      const html = portable.outerHTML
      await writeClipboard({ 'text/plain': getInnerText(portable), 'text/html': html })
      if (ANNOUNCED_BLOCKS.includes(tag)) this.announce()
    } catch (error) {
      log(this.editor, `[copy failed] ${errorText(error)}`)
      showMessage(this.editor, 'warning', '复制失败，请重试')
    }
  }

  private announce() {
    showMessage(this.editor, 'success', this.editor.copySuccessText || COPIED_TEXT)
    this.editor.copySuccessText = COPIED_TEXT
  }
}

/**
 * Where a copy of several lines begins or ends within one, a paste joins that end to the line at the caret. The mark holds
 * the blank at that end, which a line loses on its way.
 */
function markBrokenLines({ dataset }: HTMLElement, range: Range) {
  const [first, last] = [range.startContainer, range.endContainer].map((node) => closest(node, 'p, li'))
  if (first === last) return
  const start = { node: range.startContainer, offset: range.startOffset }
  const end = { node: range.endContainer, offset: range.endOffset }
  const text = textOf(range)
  if (first && textOf(rangeBetween({ node: first, offset: 0 }, start)))
    dataset.brokenStart = text.startsWith(' ') ? ' ' : ''
  if (last && textOf(rangeBetween(end, endOf(last)))) dataset.brokenEnd = text.endsWith(' ') ? ' ' : ''
}

const textOf = (range: Range) => range.toString().replaceAll(FILLER, '')

/** The clipboard takes a picture only as PNG, and refuses other bytes under that label. */
async function asPng(picture: Blob): Promise<Blob> {
  if (picture.type === 'image/png') return picture
  const bitmap = await createImageBitmap(picture)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  bitmap.close()
  return canvas.convertToBlob()
}
