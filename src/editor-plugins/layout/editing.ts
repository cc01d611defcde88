/** Keeps the layouts of a note alive: their drawings follow size and text, and the one with the caret is marked. */
import type { Editor } from 'hugerte'
import { findAll, findInNote, POPUP } from '../shared/dom'
import { delegateEvent, later } from '../shared/events'
import { oncePerFrame, throttle } from '../shared/throttle'
import { ignoreDrawingInUndo } from '../shared/undo-holds'
import { drawBorderFrame, flowWaterfall } from './drawing'
import { addEditPopover } from './edit-popover'
import { LAYOUT } from './markup'
import { PictureSlots } from './picture-slots'
import { markTexts } from './text-marks'

const SELECTED = 'data-mce-selected'
const REVEAL_MS = 30
const ENTRY_MS = 400
const MARK_TEXTS_MS = 30
const MEASURED = '.plugin-layout-border-title, .plugin-layout-waterfall-con, .plugin-layout-waterfall-item'
const BLOCK_COMMAND = /^Insert(\w+List|QnoteTable|Layout|Divider)$/i

export function layoutEditing(editor: Editor) {
  const slots = new PictureSlots(editor)
  const draw = () => {
    findInNote(editor, '.plugin-layout-border').forEach(drawBorderFrame)
    findInNote(editor, '.plugin-layout-waterfall-con').forEach(flowWaterfall)
  }
  // A frame later: drawing changes the very sizes that are observed.
  const sizes = new ResizeObserver(oncePerFrame(editor, draw))
  editor.on('remove', () => sizes.disconnect())

  function refresh() {
    sizes.disconnect()
    for (const element of findInNote(editor, MEASURED)) sizes.observe(element)
    markTexts(editor)
    draw()
    slots.refreshLayoutCroppers()
  }

  editor.on('init SetContent', () => {
    refresh()
    if (editor.getBody().querySelector(`${LAYOUT}:is(.prehidden, .scale)`)) reveal(editor)
  })
  const markSoon = throttle(editor, MARK_TEXTS_MS, () => markTexts(editor))
  const markIfInLayout = () => void (editor.selection.getNode().closest(LAYOUT) && markSoon())
  editor.on('input change compositionend', markIfInLayout)
  // The engine hears this event after us, and puts a line break into an empty part.
  editor.on('keyup', () => later(editor, 0, markIfInLayout))
  editor.on('PreInit', () => editor.serializer.addTempAttr('data-label-show'))
  editor.on('NodeChange', ({ element }) => markSelected(editor, element))
  // A date is one paragraph. A block in it would be lost when the note is saved or opened.
  editor.on('BeforeExecCommand', (event) => {
    if (BLOCK_COMMAND.test(event.command) && editor.selection.getNode().closest('[data-qnote-key="date"]')) {
      event.preventDefault()
    }
  })
  delegateEvent(editor, LAYOUT, 'click', (_block, event) => event.stopPropagation())
  addEditPopover(editor, slots, refresh)
  ignoreDrawingInUndo(editor, { hint: 'plugin-layout', selector: LAYOUT, essence: storedValuesOf })
}

function storedValuesOf(block: HTMLElement): string {
  const values = findAll(block, '[contenteditable="true"], .image-editor-image, [data-origin]').map(
    ({ innerHTML, dataset }) => [innerHTML, dataset.guid, dataset.cropper, dataset.origin],
  )
  return JSON.stringify([block.dataset.layoutType, block.dataset.popoverColor, values])
}

/** A new layout grows into its place, a loaded one fades in. */
function reveal(editor: Editor) {
  const blocks = () => findAll(editor.getBody(), LAYOUT)
  later(editor, REVEAL_MS, () => {
    for (const { classList } of blocks()) {
      if (editor.layoutInsertFlag && classList.contains('prehidden')) classList.add('scale')
      classList.remove('prehidden')
    }
  })
  later(editor, ENTRY_MS, () => blocks().forEach(({ classList }) => classList.remove('scale')))
}

function markSelected(editor: Editor, element: Element) {
  if (element.closest(POPUP)) return
  const current = element.closest(LAYOUT)
  for (const block of findAll(editor.getBody(), `${LAYOUT}[${SELECTED}]`))
    if (block !== current) block.removeAttribute(SELECTED)
  if (current && !current.hasAttribute(SELECTED)) current.setAttribute(SELECTED, '1')
}
