/** On macOS, files that are dragged out of the phone's window arrive as text: one address to a line. */
import type { Editor } from 'hugerte'
import { tag } from '../shared/block-rules'
import { extensionOf } from '../shared/file-names'
import { rejectUnsupportedMediaFile } from '../shared/limits'
import { elementForFile, reportReceived } from './insert-files'

const MEDIA_TYPES = { 'qnote-image': 'image', 'qnote-video': 'video', 'qnote-audio2': 'audio' }

/** Returns false when the text is no such list. */
export function insertPhoneFiles(editor: Editor, text: string): boolean {
  const lines = text.split('\n').map((line) => line.trim())
  const files = lines.filter(Boolean).map((address) => {
    // Without a question mark indexOf gives -1, so the whole line is read as a query. Plain words
    // then have no filename, and the text isn't taken for a list.
    const query = new URLSearchParams(address.slice(address.indexOf('?') + 1))
    return { address, name: query.get('filename') ?? '', size: query.get('size') ?? '' }
  })
  // A single line without a name makes all of it ordinary text. This is settled before anything is
  // reported or inserted.
  if (!files.length || files.some(({ name }) => !name)) return false

  const accepted = files.filter(({ name }) => !rejectUnsupportedMediaFile(editor, name))
  const total = accepted.reduce((sum, { size }) => sum + (parseInt(size) || 0), 0)
  reportReceived(
    editor,
    total,
    accepted.map(({ name }) => extensionOf(name)),
    files.length,
  )

  const elements = accepted.map(({ address, name, size }) => {
    const [element, type] = [elementForFile(name), extensionOf(name)] as const
    // The address already has a query, so the type is appended to it, as in &srctype=image/png.
    const src = `${address}&srctype=${MEDIA_TYPES[element]}/${type}`
    return tag(element, element === 'qnote-audio2' ? { src, name, type, size } : { src })
  })
  if (elements.length) editor.insertContent(elements.join(''))
  // Also true when every file was refused, or the caller would insert the addresses as text.
  return true
}
