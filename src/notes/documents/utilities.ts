/** Small tools of the documents feature and its screen: messages, records, the file picker, scrolling. */
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { DOC_DICT } from '@/data/files/common/file-types'
import { exists } from '@/platform/files'
import { $message, type ToastType } from '@/ui-kit/feedback/message'
import { onceUploadDocFileNum } from './constants'
import { event } from './events'

const PICKER_ID = 'doc-visiablity-input-file'
/** The room above a row that was scrolled to, in pixels. */
const ANCHOR_MARGIN = 10

export function tooltip(message = '', type: ToastType = 'success', closesOthers = true) {
  if (closesOthers) $message.closeAll()
  $message({ message, type })
}

export const prompt = (key: 'no_office') => eventBus.emit(event.prompt, key)

/** Copies of the records, each with the fields of the change that has its key. */
export function mergeModifiy<T extends object>(list: T[], changes: Partial<T> | Partial<T>[], key = 'id' as keyof T) {
  const changed = new Map((Array.isArray(changes) ? changes : [changes]).map((change) => [change[key], change]))
  return list.map((record): T => ({ ...record, ...changed.get(record[key]) }))
}

export const objectSplit = <T extends object, K extends keyof T>(record: T, fields: readonly K[]) =>
  Object.fromEntries(fields.map((field) => [field, record[field]])) as Pick<T, K>

/** Names are stored as they are. */
export function encodeName() {}
export function decodeName() {}

/** Resolves with no files when the user closes the picker. */
export function createFileInput(): Promise<File[]> {
  document.getElementById(PICKER_ID)?.remove()
  const accept = DOC_DICT.map((extension) => `.${extension}`).join()
  const input = document.createElement('input')
  document.body.append(Object.assign(input, { id: PICKER_ID, type: 'file', accept, multiple: true, hidden: true }))
  return new Promise((resolve) => {
    function finish() {
      const files = [...(input.files ?? [])]
      const areTooMany = isWeb && files.length > onceUploadDocFileNum
      if (areTooMany) tooltip(`一次最多只可同时上传${onceUploadDocFileNum}个文件进入！`, 'warning')
      input.remove()
      resolve(areTooMany ? [] : files)
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    input.click()
  })
}

/** The path when a file lies there, else false. The web build has no files, and gives undefined. */
export async function fileIsExit(path?: string | null): Promise<string | false | undefined> {
  if (isWeb) return undefined
  return path && (await exists(path)) ? path : false
}

/** Scrolls the list to an offset, or to the row of a document's id. */
export function goAnchor(target: number | string, isInstant = false) {
  const row = document.getElementById(`jump_${target}`)
  const rowTop = row ? row.offsetTop - ANCHOR_MARGIN : 0
  const top = typeof target === 'number' ? target : rowTop
  document.querySelector('.drop-container')?.scrollTo({ top, behavior: isInstant ? 'instant' : 'smooth' })
}
