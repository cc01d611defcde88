/** The canvas behind the text on which highlights and the selection are drawn. It covers the window, not the note. */
import type { Editor } from 'hugerte'
import { colourMapVariables } from '../shared/colours'
import { findAll, TRANSIENT } from '../shared/dom'
import { isDeleteKey } from '../shared/keys'
import { selectionHighlightRects } from '../shared/selection-rects'
import { oncePerFrame } from '../shared/throttle'
import { isEmptyDecoration } from './bodies'

const SELECTION_COLOUR = 'rgba(229, 193, 46, 0.4)'
/** A highlight leans to the right by some pixels for each this many of its height. */
const LEAN_HEIGHT = 26

interface Shape {
  colour: string
  corners: [number, number][]
}

export function addOverlay(editor: Editor) {
  const [root, win] = [editor.getDoc().documentElement, editor.getWin()]
  const canvas = root.appendChild(editor.dom.create('canvas', { id: 'markcanvas' }))
  const markColours = colourMapVariables(editor, 'font')
  root.classList.add('drawn-selection')
  let drawn = ''

  function drawMarkOverlay() {
    const shapes = [...markShapes(editor, markColours), ...selectionShapes(editor)]
    if (!shapes.length && !canvas.width) return
    const { width, height } = canvas.getBoundingClientRect()
    // Most keys move no highlight, and painting costs far more than measuring.
    const wanted = JSON.stringify([width, height, shapes])
    if (wanted !== drawn || !canvas.width) paint(canvas, shapes, width, height)
    drawn = wanted
  }

  const redraw = oncePerFrame(editor, drawMarkOverlay)
  editor.on('qnoteDrawMak qnoteDrawSelection SetContent input change FormatApply FormatRemove', redraw)
  editor.on('keyup', (event) => void (isDeleteKey(event) && redraw()))
  win.addEventListener('scroll', redraw)
  win.addEventListener('resize', redraw)
  // Pictures that load and tips that open push the text down without any event of the editor.
  const growth = new ResizeObserver(redraw)
  growth.observe(editor.getBody())
  editor.on('remove', () => growth.disconnect())
}

/** A long note has hundreds of highlights, and this runs for every key. */
function blocksInView(editor: Editor): Element[] {
  if (!editor.getBody().querySelector('qnote-mark')) return []
  const blocks = [...editor.getBody().children].filter((block) => !block.matches(TRANSIENT))
  const firstWhere = (isReached: (box: DOMRect) => boolean) => {
    let [low, high] = [0, blocks.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (isReached(blocks[middle]!.getBoundingClientRect())) high = middle
      else low = middle + 1
    }
    return low
  }
  const { innerHeight } = editor.getWin()
  return blocks.slice(
    firstWhere(({ bottom }) => bottom > 0),
    firstWhere(({ top }) => top >= innerHeight),
  )
}

function markShapes(editor: Editor, colours: Record<string, string>): Shape[] {
  return blocksInView(editor)
    .flatMap((block) => findAll(block, 'qnote-mark:not([type="1"])'))
    .filter((mark) => !isEmptyDecoration(mark))
    .flatMap((mark) => {
      const colour = colours[`--font-mark-${mark.getAttribute('vcolor')}`] ?? colours['--font-mark-yellow']!
      return [...mark.getClientRects()]
        .filter(({ width }) => width)
        .map(({ left, right, top, bottom, height }): Shape => {
          const lean = height / LEAN_HEIGHT
          const [above, below] = [top - 1, bottom + 1]
          return {
            colour,
            corners: [
              [left + lean, above],
              [right + 4 * lean, above],
              [right, below],
              [left - 3 * lean, below],
            ],
          }
        })
    })
}

function selectionShapes(editor: Editor): Shape[] {
  if (editor.getBody().classList.contains('dragging')) return []
  return selectionHighlightRects(editor).map(({ left, top, bottom, width }) => {
    const right = left + (width || 1)
    return {
      colour: SELECTION_COLOUR,
      corners: [
        [left, top],
        [right, top],
        [right, bottom],
        [left, bottom],
      ],
    }
  })
}

function paint(canvas: HTMLCanvasElement, shapes: Shape[], width: number, height: number) {
  // Setting the size also clears it. Without shapes it needs no pixels.
  const scale = shapes.length ? devicePixelRatio : 0
  canvas.width = width * scale
  canvas.height = height * scale
  const context = canvas.getContext('2d')!
  context.scale(scale, scale)
  for (const { colour, corners } of shapes) {
    context.beginPath()
    for (const corner of corners) context.lineTo(...corner)
    context.fillStyle = colour
    context.fill()
  }
}
