/** One type of popover: showing it beside the clicked element, keeping it there, and hiding it. */
import type { Editor } from 'hugerte'
import { mayHaveClipboardItems } from '../shared/clipboard-actions'
import { closest } from '../shared/dom'
import { fire, later, sendTask } from '../shared/events'
import { cssLength } from '../shared/page-zoom'
import { PopoverType, type PopoverRequest } from '../shared/popovers'
import { closeUndoStep } from '../shared/undo-holds'
import { addControls, showCount } from './controls'
import { handleKeysIn } from './keys'
import { createPanel, layoutPopoverHtml, stylePopoverHtml } from './markup'

/**
 * Kept on the editor and not in the popover, because the clipboard menu in the controls restores
 * it too. All popovers of an editor share this one range.
 */
declare module 'hugerte' {
  interface Editor {
    /** The selection when the popover opened. */
    QnoteEditingRng?: Range
  }
}

/** The click that opens a popover may still move the selection for this long. */
const SETTLE_MS = 300
const POINTER_OFFSET = 15
/**
 * Distances to the page's edges (left, right) and to the target (below, above).
 */
const MARGIN = { left: 40, right: 25, below: 10, above: 30 }

export class Popover {
  /**
   * Created at the first showing and reused; hiding only takes it out of the document. Whether it
   * is open is told by showStatus, not by this field or the request, which both outlast hiding.
   */
  private popoverElm?: HTMLElement
  private request?: PopoverRequest
  private showStatus = false
  /**
   * True from the opening until the first node change or the end of the settling time: a selection
   * change in between is adopted instead of closing the popover.
   */
  private popoverSwitch = false
  private watching?: AbortController

  constructor(
    private readonly editor: Editor,
    readonly type: PopoverType,
  ) {
    editor.on('NodeChange', () => this.onNodeChange())
    editor.on('mousedown', ({ target }) => {
      // The opener handles a second click on itself.
      if (target !== this.request?.event.target) this.hide()
    })
    // The resize listener is on the window, which can outlive the editor.
    editor.on('remove', () => this.watching?.abort())
  }

  holdsSelection(): boolean {
    return this.showStatus && this.popoverElm!.contains(this.editor.selection.getNode())
  }

  /**
   * The request has to be stored before the content is filled in, since owner() reads it. The root
   * must be filled and in the document before it is placed, because placing measures it.
   */
  show(request: PopoverRequest) {
    const { editor } = this
    const root = (this.popoverElm ??= this.createRoot())
    closeUndoStep(editor)
    this.request = request
    this.showStatus = this.popoverSwitch = true
    editor.QnoteEditingRng = editor.selection.getRng().cloneRange()
    Object.assign(root.dataset, { from: request.from, taskid: request.params.taskId })
    this.fill(root, request)
    editor.getBody().append(root)
    this.handWidthScroll()
    later(editor, SETTLE_MS, () => (this.popoverSwitch = false))

    // Showing again without hiding first would otherwise leave the earlier scroll and resize
    // listeners running beside the new ones.
    this.watching?.abort()
    const { signal } = (this.watching = new AbortController())
    editor.getDoc().addEventListener('scroll', () => this.handWidthScroll(), { signal })
    window.addEventListener('resize', () => this.handWidthScroll(), { signal })
    fire(editor, 'popoverChange', { status: true, popovertype: this.type })
    sendTask(editor, 'POPOVER_EXPOSUR', { type: request.params.taskId })
  }

  hide() {
    if (!this.showStatus) return
    // Cleared first, so that a node change or a further call during the rest finds the popover
    // closed already. The focus is looked up before the removal, which would take it out of the
    // panel.
    this.showStatus = false
    this.watching?.abort()
    if (this.hasFocus()) this.returnFocus()
    this.popoverElm!.remove()
    fire(this.editor, 'popoverChange', { status: false, popovertype: this.type })
    // The bubble finds its place again on this.
    this.editor.getContent()
  }

  private hasFocus(): boolean {
    return this.popoverElm!.contains(this.editor.getDoc().activeElement)
  }

  private returnFocus() {
    const range = this.editor.QnoteEditingRng!
    // Each editable field inside a non-editable block takes the focus itself, so the nearest one
    // around the saved range is focused. The range is set afterwards because focusing can move the
    // selection.
    const field = closest(range.startContainer, '[contenteditable="true"]') ?? this.editor.getBody()
    field.focus({ preventScroll: true })
    this.editor.selection.setRng(range)
  }

  private createRoot(): HTMLElement {
    const isLayout = this.type === PopoverType.Layout
    const root = createPanel(this.editor, isLayout ? 'plugin-popover plugin-popover-type3' : 'plugin-popover')
    // The owner is passed as a function because the controls are wired once, while each showing
    // brings another request.
    addControls(this.editor, root, {
      owner: () => this.owner(),
      // A new size moves the element that it points at.
      afterChoice: () => this.type === PopoverType.Style && later(this.editor, 0, () => this.handWidthScroll()),
    })
    handleKeysIn(this.editor, root)
    return root
  }

  private owner(): HTMLElement | null {
    const selector = this.type === PopoverType.Layout ? '.plugin-layout' : '[data-qnote-tag]'
    return closest(this.request!.event.target as Node, selector)
  }

  /**
   * Replacing the content also resets the controls to the state in the request and the owner. The
   * answer about the clipboard may come late; it then changes only the item it was asked for, even
   * if that has been replaced by now.
   */
  private fill(root: HTMLElement, { params }: PopoverRequest) {
    root.innerHTML =
      this.type === PopoverType.Layout
        ? layoutPopoverHtml(this.editor, this.owner(), params)
        : stylePopoverHtml(this.editor, this.owner(), params, this.type === PopoverType.Font)
    if (params.count) showCount(root, params.num ?? 0)
    const paste = root.querySelector<HTMLElement>('[data-qnote-paste]')
    if (paste) void mayHaveClipboardItems().then((hasItems) => (paste.dataset.hide = String(!hasItems)))
  }

  /**
   * The vertical place follows the target as it scrolls, the horizontal one the stored position of
   * the click. On a page from 0 to 800 with a panel 200 wide, a click at 30 gives max(40, 15) =
   * 40, and one at 780 gives min(575, 765) = 575. The right edge is applied last, so it wins on a
   * narrow page.
   */
  private handWidthScroll() {
    const { editor, popoverElm: root, request } = this
    if (!this.showStatus || !root || !request) return
    const target = (request.event.target as Element).getBoundingClientRect()
    const page = editor.getDoc().documentElement.getBoundingClientRect()
    const { width, height } = root.getBoundingClientRect()
    const wanted = Math.max(page.left + MARGIN.left, request.event.clientX - POINTER_OFFSET)
    // With a panel 100 high, a target at 120 has room above (110 >= 100), and the top is max(0,
    // -10) = 0. A target at 100 doesn't, and the panel goes 10 below it.
    const isAbove = target.top - MARGIN.below >= height
    root.classList.toggle('in-top', isAbove)
    root.style.left = cssLength(editor, Math.min(page.right - width - MARGIN.right, wanted))
    root.style.top = cssLength(
      editor,
      isAbove ? Math.max(0, target.top - height - MARGIN.above) : target.bottom + MARGIN.below,
    )
  }

  /** The engine also reports a node change for each undo level, and so for each choice: only a move closes it. */
  private onNodeChange() {
    // While a control has the focus, the selection says nothing about a move in the text.
    if (!this.showStatus || this.hasFocus()) return
    const { editor } = this
    const range = editor.selection.getRng()
    if (this.popoverSwitch) {
      this.popoverSwitch = false
      editor.QnoteEditingRng = range.cloneRange()
    } else if (!this.holdsSelection() && !isSameRange(range, editor.QnoteEditingRng!)) this.hide()
  }
}

/**
 * Compares containers by identity, so the same visible place counts as a move when it is expressed
 * through another node, such as a paragraph instead of its text.
 */
function isSameRange(one: Range, other: Range): boolean {
  return (['startContainer', 'startOffset', 'endContainer', 'endOffset'] as const).every(
    (end) => one[end] === other[end],
  )
}
