/** Zooms the whole editing page in steps: by keys, by the wheel with Ctrl or Cmd, and by a gesture on the touchpad. */
import type { Editor } from 'hugerte'
import { throttleFun } from '@/base/rate-limits'
import { fire, onEachNote, sendTask } from '../shared/events'
import { zoomOf } from '../shared/page-zoom'
import { fileManager } from '../shared/resources'
import { createInertiaDetector, WheelGestureDetector, type WheelDeltas } from './wheel'

declare module '../shared/events' {
  interface NoteEvents {
    PageZoomChange: { zoom: number }
  }
}

/**
 * Quarters are exact in binary, so repeated steps from 1 to 2.5 land on the limits without drift.
 */
const STEP = 0.25
const LOWEST = 1
const HIGHEST = 2.5
const WHEEL_PAUSE_MS = 30
const DIRECTIONS: Partial<Record<string, number>> = { '=': 1, '+': 1, '-': -1 }

export default function pagezoom(editor: Editor) {
  const setZoom = (zoom: number) => (editor.getDoc().documentElement.style.zoom = String(zoom))

  function step(direction: number) {
    const zoom = zoomOf(editor) + direction * STEP
    // A step past a limit is refused, not clamped: 2.5 would become 2.75, so nothing changes and
    // no event is fired.
    if (editor.isPreviewStatus || zoom < LOWEST || zoom > HIGHEST) return
    setZoom(zoom)
    fire(editor, 'PageZoomChange', { zoom })
    fire(editor, 'qnoteDrawMak')
    fire(editor, 'resizeDivider')
  }

  onEachNote(editor, () => setZoom(LOWEST))
  editor.on('keydown', (event) => {
    const direction = DIRECTIONS[event.key]
    if (!direction || !(event.ctrlKey || event.metaKey)) return
    // Happens even if the step is then refused, so the browser's own zoom stays off at the limits
    // too.
    sendTask(editor, 'SHORTCUT_FINISH', { type: '14' })
    event.preventDefault()
    step(direction)
  })
  // Waits for init because the listener needs the window of the editing frame.
  editor.on('init', () => followWheel(editor, step))
}

function followWheel(editor: Editor, step: (direction: number) => void) {
  const isInertia = createInertiaDetector()
  // The detector reports from a timer, which may fire after the editor was removed, or without
  // having recognised a gesture.
  const gestures = new WheelGestureDetector(
    (gesture) => gesture && !editor.removed && step(gesture === 'zoom' ? 1 : -1),
  )
  const turn = throttleFun(
    (event: WheelEvent & WheelDeltas) => {
      // The inertia test stands first because it remembers each event it is given; behind the key
      // test it would lose those without Ctrl or Cmd.
      if (isInertia(event) || !(event.ctrlKey || event.metaKey)) return
      // A wheelDelta of 120 gives 1 and zooms in. Without that value, detail decides, where
      // positive means out.
      step(event.wheelDelta ? Math.sign(event.wheelDelta) : event.detail > 0 ? -1 : 1)
    },
    { wait: WHEEL_PAUSE_MS },
  )

  function onWheel(event: WheelEvent) {
    // The page's guard doesn't reach into the frame, and the browser would zoom the whole window as well.
    if (event.ctrlKey) event.preventDefault()
    turn(event)
    if (fileManager()?.IS_PC) gestures.record(event)
  }
  // Without passive set to false, the browser may ignore preventDefault in onWheel.
  editor.getWin().addEventListener('wheel', onWheel, { passive: false })
}
