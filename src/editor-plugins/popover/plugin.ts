/** The floating panels in the editing document: the popovers of styled elements, and the bubble of a phone action. */
import type { Editor } from 'hugerte'
import { setCaretAfter } from '../shared/caret'
import { closest } from '../shared/dom'
import { later, listen, type NoArguments } from '../shared/events'
import { PopoverType, type PopoverRequest } from '../shared/popovers'
import { Bubble, type BubbleRequest, type CaretPlace } from './bubble'
import { addPopoverKeys } from './keys'
import { Popover } from './popover'

declare module '../shared/events' {
  interface NoteEvents {
    ShowBubble: { params?: BubbleRequest }
    HideBubble: NoArguments
    ScrollToBubble: NoArguments
    CancelDeviceAction: { param: unknown }
    /** Something has moved the content, and with it the caret. */
    FakeCaretReposition: NoArguments
    fakePosition: CaretPlace
    RepositionCarteAfterInsert: NoArguments
  }
}

/** The host puts an element with this attribute behind what it inserts. */
const INSERTION_MARKER = '[data-mce-insert-caret]'
const REPOSITION_DELAY_MS = 30

export default function popover(editor: Editor) {
  addPopovers(editor)
  addPopoverKeys(editor)

  let bubble: Bubble | undefined
  listen(editor, 'ShowBubble', ({ params }) => (bubble ??= new Bubble(editor)).show(params))
  listen(editor, 'HideBubble', () => bubble?.hide())
  listen(editor, 'ScrollToBubble', () => bubble?.scrollIntoView())

  listen(editor, 'BeforeInsertChangeRange', () => {
    const block = closest(editor.selection.getNode(), '[data-qnote-tag]')
    if (!editor.selection.isCollapsed()) editor.selection.collapse(false)
    else if (block) setCaretAfter(editor, block)
  })
  listen(editor, 'RepositionCarteAfterInsert', () => later(editor, REPOSITION_DELAY_MS, () => moveToMarker(editor)))
}

function addPopovers(editor: Editor) {
  const popovers = [PopoverType.Style, PopoverType.Font, PopoverType.Layout].map((type) => new Popover(editor, type))
  const hideAll = () => popovers.forEach((each) => each.hide())

  editor.addCommand('ShowPopover', (_ui, request: PopoverRequest) => {
    // Menus of the host close on it.
    editor.getBody().click()
    popovers.find(({ type }) => type === (request.type ?? PopoverType.Style))?.show(request)
  })
  editor.addCommand('HidePopover', hideAll)
  // The last three replace the content that a popover belongs to.
  editor.on('ToolPopoverShow QnoteChange Undo Redo', hideAll)
  editor.on('BeforeGetContent', (event) => {
    if (popovers.some((each) => each.holdsSelection())) event.no_events = true
  })
}

function moveToMarker(editor: Editor) {
  const marker = editor.getBody().querySelector(INSERTION_MARKER)
  if (!marker) return
  const { parentNode, previousSibling } = marker
  marker.remove()
  // Beside a non-editable block the engine shows its own caret for this.
  if (previousSibling) setCaretAfter(editor, previousSibling)
  else editor.selection.setCursorLocation(parentNode!, 0)
}
