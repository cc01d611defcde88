/** Sends mouse, wheel, keys, text and dragging over the picture to the phone. The order of each object's keys is fixed. */
import type { PhoneKey } from './key-codes'
import { getDragItems, getMousePos } from './pointer'

/** The picture, and how it maps to the phone's pixels. */
export interface Picture {
  video: HTMLVideoElement
  screen_w: number
  screen_h: number
  propertion: number
}

/**
 * The member names are DOM event types, because sendMouseEvent looks the action up by
 * `event.type`. A handler for another type of event would find undefined here, and JSON.stringify
 * would leave `action` out of the message.
 */
enum MouseAction {
  mousedown = 0,
  mouseup = 1,
  mousemove = 2,
}

const RIGHT_BUTTON = 2
const RIGHT_CLICK_COMMAND = 16_263_904
const DRAG_ACTION = 3
/** In phone pixels. A finger that slides into this band is lifted, since no release is heard outside the picture. */
const EDGE_BAND = 30

/**
 * `picture` is a function and is called anew for each event, so a change of size counts from the
 * next event on.
 */
export function phoneInput(picture: () => Picture, controlSend: (text: string) => void) {
  const send = (prefix: string, body: object) => controlSend(`${prefix}:${JSON.stringify(body)}`)
  let lastElement: EventTarget | null = null

  function positionOf(event: MouseEvent) {
    const { video, screen_w, screen_h, propertion } = picture()
    const { x, y } = getMousePos(video, event, propertion)
    return { point_x: x, point_y: y, screen_height: screen_h, screen_width: screen_w }
  }

  function sendMouseEvent(event: MouseEvent) {
    const position = positionOf(event)
    // Only the left and right edges count. With a width of 1080, x = 29 and x = 1051 go out as
    // mouseup, while 30 and 1050 keep their own action.
    const isAtEdge = position.point_x < EDGE_BAND || position.point_x > position.screen_width - EDGE_BAND
    const action = isAtEdge ? MouseAction.mouseup : MouseAction[event.type as keyof typeof MouseAction]
    send('MOUSE_EVENT', { action, buttons: 0, id: 0, position })
  }

  function sendMouseRightEvent(event: MouseEvent) {
    event.preventDefault()
    event.stopPropagation()
    send('COMMAND_EVENT', { action: 0, id: RIGHT_CLICK_COMMAND })
  }

  function getParams(type: string, event: DragEvent) {
    const { point_x: client_x, point_y: client_y, screen_width: screen_w, screen_height: screen_h } = positionOf(event)
    const items = getDragItems(event.dataTransfer?.items)
    return { action: DRAG_ACTION, id: 0, text: { type, client_x, client_y, screen_w, screen_h, items } }
  }

  function offerCopy(type: string, event: DragEvent) {
    // Unless dragenter and dragover are cancelled, the browser takes the element for no drop
    // target and fires no drop event.
    event.preventDefault()
    event.stopPropagation()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy'
    send('COMMAND_MOUSE_DRAG', getParams(type, event))
  }

  return {
    onMouseButtonEvent: (event: MouseEvent) =>
      event.button === RIGHT_BUTTON ? sendMouseRightEvent(event) : sendMouseEvent(event),
    sendScrollEvent: (event: WheelEvent) =>
      send('SCROLL_EVENT', { hscroll: 0, position: positionOf(event), vscroll: event.deltaY < 0 ? 1 : -1 }),
    sendKeyCodeEvent: (key: PhoneKey) => send('KEYCODE_EVENT', key),
    sendTextEvent: (text: string) => send('TEXT_EVENT', { text }),
    onDragEnter(event: DragEvent) {
      lastElement = event.target
      offerCopy('dragEnter', event)
    },
    onDragOver: (event: DragEvent) => offerCopy('dragOver', event),
    onDragLeave(event: DragEvent) {
      // Moving between nested elements fires dragenter on the new one before dragleave on the old
      // one. The target therefore equals `lastElement` only when the drag has entered nothing else
      // since, and other leaves are not reported.
      if (event.target === lastElement) send('COMMAND_MOUSE_DRAG', getParams('dragLeave', event))
    },
  }
}
