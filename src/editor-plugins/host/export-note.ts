/** Saves the open note as a Word or a PDF file. The editor prepares the document, the main process makes the file. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { hybridBridgeAsync } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import { t } from '@/base/texts'
import { computeTilteForExport } from '@/notes/services/note-titles'
import type { Note } from '@/notes/common/records'
import { chooseSavePath, write } from '@/platform/files'
import { colourMapVariables } from '../shared/colours'
import { CONFIG_BLOCK, findAll, TRANSIENT } from '../shared/dom'
import { showMessage } from '../shared/events'
import { openNote } from './note-settings'

const EXTENSIONS = { word: 'docx', pdf: 'pdf' }
type ExportType = keyof typeof EXTENSIONS

/** The picture of a layout is drawn by its cropper, over the hidden original. */
const EDITING_ONLY = `${TRANSIENT}:not(.cropper-container), ${CONFIG_BLOCK}, .qnote-image-selection, .image-editor-image`
const DIVIDER_DRAWING = 'body > .plugin-divider > svg'

export async function exportNote(editor: Editor, type: ExportType) {
  try {
    const name = await computeTilteForExport(openNote() as Note)
    const contentStr = await preparedHtml(editor, type, name)
    const path = await chooseSavePath(`${name}.${EXTENSIONS[type]}`)
    if (!path) return
    showMessage(editor, 'info', t('home.note-exporting'))
    const { data, msg } = await hybridBridgeAsync('common/triggerExportFile', { contentStr, type })
    if (!data) throw new Error(msg)
    await write(path, data)
    showMessage(editor, 'success', t('home.note-exported'))
  } catch (error) {
    commonLog(`The note could not be exported: ${errorText(error)}`, 'error')
    showMessage(editor, 'error', t('home.note-export-failed'))
  }
}

function preparedHtml(editor: Editor, type: ExportType, fileName: string): Promise<string> {
  return new Promise((resolve, reject) => {
    window.ExportTransformDomCallback = (result, error) => {
      if (error || !result) reject(error)
      else resolve(`<!doctype html>${('documentElement' in result ? result.documentElement : result).outerHTML}`)
    }
    const source = type === 'word' ? { dom: editor.getBody() } : { doc: printCopy(editor, fileName) }
    editor.execCommand('ExportTransformDom', false, { editor, type, ...source })
  })
}

/** The editing document with its styles, without what only editing needs. */
function printCopy(editor: Editor, fileName: string): Document {
  const copy = editor.getDoc().cloneNode(true) as Document
  copy.title = openNote().title || fileName
  for (const unwanted of findAll(copy.body, EDITING_ONLY)) unwanted.remove()
  for (const slot of findAll(copy.body, '.image-editor-container.active')) slot.classList.replace('active', 'overflow')
  for (const empty of findAll(copy.body, '[data-qnote-placeholder]')) empty.removeAttribute('data-qnote-placeholder')
  for (const block of findAll(copy.body, 'body > div[data-qnote-tag]')) block.style.breakInside = 'avoid'
  // Dividers are drawn for the window's width, and have to shrink to the paper's.
  const drawings = findAll(editor.getBody(), DIVIDER_DRAWING)
  for (const [at, drawing] of findAll(copy.body, DIVIDER_DRAWING).entries()) {
    drawing.setAttribute('viewBox', `0 0 ${drawings[at]!.clientWidth} ${drawings[at]!.clientHeight}`)
  }
  for (const selected of findAll(copy.body, '[data-mce-selected]')) selected.removeAttribute('data-mce-selected')
  // On the screen these are drawn on a canvas, which covers only the window and is copied empty.
  const markColours = colourMapVariables(editor, 'font')
  for (const mark of findAll(copy.body, 'qnote-mark:not([type="1"])')) {
    mark.style.background =
      markColours[`--font-mark-${mark.getAttribute('vcolor')}`] ?? markColours['--font-mark-yellow']!
  }
  copy.documentElement.setAttribute('style', 'print-color-adjust: exact')
  copy.body.classList.remove('toggle-word-count')
  return copy
}
