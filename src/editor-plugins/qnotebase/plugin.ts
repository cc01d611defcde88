/** The first plug-in: what concerns the note as a whole and belongs to no single block. */
import type { Editor } from 'hugerte'
import { colourToKey } from '../shared/colours'
import { dragBlocks } from './dragging/block-drag'
import { dragTools } from './dragging/tool-drag'
import { deleteExactly } from './exact-deletion'
import { addExport } from './export'
import { rememberFormats } from './format-memory'
import { answerHost } from './host-requests'
import { convertForeignHtml } from './html-to-note'
import { dropFormatHolders, guardKeys, keepBlanksOnInput, keepCaretOffMarkers } from './keys-and-caret'
import { openLinksThroughHost } from './links'
import { showRecoveryStates } from './recovery-states'
import { addSearchMarks } from './search-marks'

export default function qnotebase(editor: Editor) {
  convertForeignHtml(editor)
  addSearchMarks(editor)
  showRecoveryStates(editor)
  answerHost(editor)
  addExport(editor)
  deleteExactly(editor)
  editor.on('PreInit', () => writeFontsAsSpans(editor))
  editor.on('init', () => {
    markPlatform(editor.getBody())
    openLinksThroughHost(editor)
    guardKeys(editor)
    keepCaretOffMarkers(editor)
    dropFormatHolders(editor)
    keepBlanksOnInput(editor)
    rememberFormats(editor)
    dragBlocks(editor)
    dragTools(editor)
  })
}

function writeFontsAsSpans(editor: Editor) {
  editor.serializer.addNodeFilter('font', (nodes) => {
    for (const node of nodes) {
      node.name = 'span'
      node.attr({ vcolor: colourToKey(editor, node.attr('color')), color: null, face: null, size: null })
    }
  })
}

function markPlatform(body: HTMLElement) {
  const { userAgent } = navigator
  const isApple = userAgent.includes('Mac OS') || (userAgent.includes('Safari') && !userAgent.includes('Chrome'))
  body.classList.toggle('win', !isApple)
  body.setAttribute('v-autoscrollbar', '1')
}
