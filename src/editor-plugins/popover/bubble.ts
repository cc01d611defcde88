/** The tip at the caret while the phone takes a photo or the like, with the button that cancels it. */
import type { Editor } from 'hugerte'
import { setCaretAfter, setCaretAtEnd } from '../shared/caret'
import { closest, lastRealChild, matches, TITLE_BLOCK, titleBlock } from '../shared/dom'
import { fire, later, listen } from '../shared/events'
import { cssLength, zoomOf } from '../shared/page-zoom'
import { throttle } from '../shared/throttle'
import { bubbleHtml, createPanel } from './markup'

export interface BubbleRequest {
  info?: string
  /** Comes back with the cancellation. */
  param?: unknown
}

export interface CaretPlace {
  left: number
  /** In the document. */
  top: number
  height: number
  /**
   * Its meaning depends on the way: the fakePosition event brings the caret's lower edge in the
   * document, while posToElem expects the free height below it.
   */
  bottom: number
}

const GAP = 8
/** The bubble's height with its gap. */
const ROOM = 233
const LEFT_OF_CARET = 18
const RIGHT_ROOM = 282
const HALF_ANGLE = 6
const SCROLL_MARGIN = 40
const FOLLOW_MS = 30
const FIRST_SCROLL_MS = 300

/**
 * One element is kept for the editor's whole life and put into the body when needed. Each way of
 * learning the caret's position ends in posToElem, which places the bubble and remembers the
 * place; scrolling then only chooses the side anew.
 */
export class Bubble {
  private readonly bubbleElm: HTMLElement
  private readonly button: HTMLElement
  private isShown = false
  private place?: CaretPlace
  private firstNeedScrollFlag = false

  constructor(private readonly editor: Editor) {
    this.bubbleElm = createPanel(editor, 'plugin-bubble')
    this.bubbleElm.innerHTML = bubbleHtml()
    this.button = this.bubbleElm.querySelector('.plugin-bubble__btn')!
    this.button.addEventListener('click', () => fire(editor, 'CancelDeviceAction', { param: this.param() }))

    // The test sits inside the throttled function, so a call that is carried out after hide does
    // nothing.
    const whileShown = <Args extends unknown[]>(action: (...args: Args) => void) =>
      throttle(editor, FOLLOW_MS, (...args: Args) => void (this.isShown && action(...args)))
    const follow = whileShown(() => this.calcuSelection())
    editor.on('SelectionChange GetContent FakeCaretReposition ResizeWindow', follow)
    listen(
      editor,
      'fakePosition',
      whileShown((place: CaretPlace) => this.fakePostion(place)),
    )
    editor.getDoc().addEventListener(
      'scroll',
      whileShown(() => this.scrollFn()),
    )
  }

  show({ info, param = {} }: BubbleRequest = {}) {
    const { editor } = this
    const node = editor.selection.getNode()
    // The bubble isn't shown in the title, so the caret moves to the end of the note: into a last
    // paragraph, or behind another kind of block. In an empty body it stays.
    if (node === editor.getBody() || node.closest(TITLE_BLOCK)) {
      const last = lastRealChild(editor.getBody())
      if (matches(last, 'p')) setCaretAtEnd(editor, last!)
      else if (last) setCaretAfter(editor, last)
    }
    if (info) this.bubbleElm.querySelector('.plugin-bubble__title')!.textContent = info
    // Read again only at the click, so the latest request counts. What JSON can't express is lost.
    this.button.dataset.param = JSON.stringify(param)
    // Both flags must be set before calcuSelection, since posToElem uses up the one for the first
    // scroll.
    this.isShown = this.firstNeedScrollFlag = true
    this.calcuSelection()
    fire(editor, 'FakeCaretReposition')
  }

  hide() {
    this.isShown = false
    this.bubbleElm.remove()
  }

  scrollIntoView() {
    if (!this.isShown) return
    // The distance is relative to the window: a bubble at 500 scrolls by 460 and ends 40 below the
    // upper edge.
    const top = this.bubbleElm.getBoundingClientRect().top - SCROLL_MARGIN
    this.editor.getWin().scrollBy({ top, behavior: 'smooth' })
  }

  private param(): unknown {
    try {
      return JSON.parse(this.button.dataset.param!)
    } catch {
      return {}
    }
  }

  private calcuSelection() {
    const { editor, bubbleElm } = this
    // Undo replaces all that is in the body, and the phone is still at work.
    if (!bubbleElm.isConnected) editor.getBody().append(bubbleElm)
    const node = editor.selection.getNode()
    // A selection inside the bubble itself says nothing about the caret, so the last place is
    // kept.
    if (bubbleElm.contains(node)) return
    bubbleElm.hidden =
      !editor.selection.isCollapsed() || Boolean(node.closest(`.plugin-layout, .plugin-table, ${TITLE_BLOCK}`))
    if (bubbleElm.hidden) return
    const line = closest(node, 'p:not([data-mce-bogus]), li')
    // A collapsed caret, as in an empty line, may have no rectangles. The engine's own measure
    // then steps in, but only within a paragraph or list item; if that gives nothing, the bubble
    // stays where it was.
    const caret = editor.selection.getRng().getClientRects()[0] ?? (line && editor.selection.getBoundingClientRect())
    if (!caret) return
    const { scrollY, innerHeight } = editor.getWin()
    this.posToElem({
      left: caret.left,
      height: caret.height,
      top: caret.top + scrollY,
      bottom: innerHeight - caret.bottom,
    })
  }

  private fakePostion({ left, top, height, bottom }: CaretPlace) {
    const { scrollY, innerHeight } = this.editor.getWin()
    // Turns the document position into free height: scrolled by 1000 in a window 800 high, a lower
    // edge at 1700 leaves 100.
    this.posToElem({ left, top, height, bottom: scrollY + innerHeight - bottom })
  }

  /** Here `bottom` is the free height below the caret. */
  private posToElem(place: CaretPlace) {
    const { editor, bubbleElm } = this
    const zoom = zoomOf(editor)
    const columnLeft = titleBlock(editor)?.getBoundingClientRect().left ?? 0
    // Keeps room for the bubble on the right. At zoom 1, with a body 800 wide and the column at
    // 40, the limit is 478. A caret at 600 would want 582, so the bubble goes to 478, and the
    // angle to 116 to point at the caret still.
    const farthest = editor.getBody().getBoundingClientRect().width - RIGHT_ROOM * zoom - columnLeft
    const left = Math.min(place.left - LEFT_OF_CARET * zoom, farthest)
    bubbleElm.style.left = cssLength(editor, left)
    bubbleElm.style.setProperty('--angle', cssLength(editor, place.left - left - HALF_ANGLE * zoom))
    this.place = place
    // Goes above only if there is too little room below and enough above; when both are short it
    // stays below.
    this.setSide(place.bottom < ROOM * zoom && place.top > ROOM * zoom)
    // Scrolls once for each show, not at every move of the caret. Whether the bubble is still
    // shown is tested when the timer fires.
    if (this.firstNeedScrollFlag) later(editor, FIRST_SCROLL_MS, () => this.scrollIntoView())
    this.firstNeedScrollFlag = false
  }

  private setSide(isAbove: boolean) {
    const { top, height } = this.place!
    const zoom = zoomOf(this.editor)
    this.bubbleElm.classList.toggle('in-top', isAbove)
    // With zoom 1 and a caret 20 high at 1000, the bubble starts at 767 when above and at 1028
    // when below.
    this.bubbleElm.style.top = cssLength(this.editor, isAbove ? top - ROOM * zoom : top + height + GAP * zoom)
  }

  private scrollFn() {
    if (!this.place) return
    const room = ROOM * zoomOf(this.editor)
    const below = this.editor.getWin().innerHeight - this.bubbleElm.getBoundingClientRect().bottom
    // The two sides have different conditions. From below it changes once its lower edge has left
    // the window; from above it returns only when the space under it, less the caret's height,
    // exceeds the full room. So it doesn't flicker between both.
    if (!this.bubbleElm.classList.contains('in-top')) this.setSide(below < 0 && this.place.top > room)
    else if (below - this.place.height > room) this.setSide(false)
  }
}
