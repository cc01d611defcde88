/** Saves the open note as a Word or a PDF file. The editor prepares the document, the main process makes the file. */
import type { Editor } from 'hugerte'
import { hybridBridgeAsync } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import { chooseSavePath, write } from '@/platform/files'
import { noteTitle } from '../note-document'
import { CONFIG_BLOCK, findAll, TRANSIENT } from '../shared/dom'
import { errorText, showMessage } from '../shared/events'

const EXTENSIONS = { word: 'docx', pdf: 'pdf' }
type ExportType = keyof typeof EXTENSIONS

const NOT_IN_FILE_NAMES = /[\\/:*?"<>|]/g

export async function exportNote(editor: Editor, type: ExportType) {
  try {
    const name = noteTitle(editor).replace(NOT_IN_FILE_NAMES, ' ').trim() || '笔记'
    const contentStr = await preparedHtml(editor, type)
    const path = await chooseSavePath(`${name}.${EXTENSIONS[type]}`)
    if (!path) return
    showMessage(editor, 'info', '正在导出…')
    const { data, msg } = await hybridBridgeAsync('common/triggerExportFile', { contentStr, type })
    if (!data) throw new Error(msg)
    await write(path, data)
    showMessage(editor, 'success', '导出成功')
  } catch (error) {
    commonLog(`The note could not be exported: ${errorText(error)}`, 'error')
    showMessage(editor, 'error', '导出失败')
  }
}

function preparedHtml(editor: Editor, type: ExportType): Promise<string> {
  return new Promise((resolve, reject) => {
    window.ExportTransformDomCallback = (result, error) => {
      if (error || !result) reject(error)
      else resolve(`<!doctype html>${('documentElement' in result ? result.documentElement : result).outerHTML}`)
    }
    const source = type === 'word' ? { dom: editor.getBody() } : { doc: printCopy(editor) }
    editor.execCommand('ExportTransformDom', false, { editor, type, ...source })
  })
}

/** The editing document with its styles, without what only editing needs. */
function printCopy(editor: Editor): Document {
  const copy = editor.getDoc().cloneNode(true) as Document
  for (const unwanted of findAll(copy.body, `${TRANSIENT}, ${CONFIG_BLOCK}`)) unwanted.remove()
  for (const selected of findAll(copy.body, '[data-mce-selected]')) selected.removeAttribute('data-mce-selected')
  copy.documentElement.setAttribute('style', 'print-color-adjust: exact')
  copy.body.classList.remove('toggle-word-count')
  return copy
}
