/** For the builders of blocks: starts the upload, copy, download or look-up that will finish a waiting block. */
import type { Editor } from 'hugerte'
import type { NoteFile } from '@/data/files'
import { isWebAddress } from '@/data/files/web-address'
import { fire } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { checkFileSize } from '../shared/limits'
import type { FileKind } from './file-blocks'
import { guidOfFile, storedFileOf } from './stored-files'

export interface FileCommands {
  UploadFile: { uid: string; file: NoteFile; callback?: () => void; needSuccessNotice?: boolean }
  CopyFile: { uid: string; metaid?: string; nguid: string; filename: string; typename: string }
  DownAndUploadFile: { uid: string; src: string }
  UploadTuyaFile: { uid: string; file: NoteFile }
  DownloadFile: { metaId?: string; filename?: string }
}

/** A plain command would take the focus and add an undo level, and these also run while a note is being parsed. */
export function runFileCommand<K extends keyof FileCommands>(editor: Editor, name: K, value: FileCommands[K]) {
  editor.undoManager.ignore(() => editor.execCommand(name, false, value, { skip_focus: true }))
}

/** Where a block's file comes from. The first of these that is given counts. */
export interface FileOrigin {
  /** With `metaid` and `filename`: the block was pasted, and needs a stored file of its own. */
  copy?: boolean
  src?: string
  file?: NoteFile
  /** Alone: the file is among the note's resources. */
  filename?: string
  metaid?: string
  guid?: string
  nocount?: boolean
  needSuccessNotice?: boolean
}

/** What the attributes of a stored element say of its file. */
export function originOf(editor: Editor, stored: Partial<Record<string, string>>): FileOrigin {
  const { copy, src, filename, metaid, nocount } = stored
  const storedId = metaid || storedFileOf(editor, guidOfFile(editor, filename))?.metaId
  // A pasted block's file is fetched again when it lies on the web, and otherwise copied in the store.
  const source = copy && src && !isWebAddress(src) ? undefined : src
  return { copy: Boolean(copy), src: source, filename, metaid: storedId, nocount: nocount === '1' }
}

/** Returns the block's id and the attributes of its resource element; undefined when the file is refused. */
export function startFileWork(editor: Editor, kind: FileKind, origin: FileOrigin) {
  const { copy, src, file, metaid, needSuccessNotice } = origin
  const uid = editor.dom.uniqueId('qnote-')
  let guid = newResourceGuid()
  let { filename } = origin
  let isStored = false

  if (src) runFileCommand(editor, 'DownAndUploadFile', { uid, src })
  else if (copy) {
    filename = makeResourceFileName(kind.prefix, guid, filename)
    runFileCommand(editor, 'CopyFile', { uid, metaid, nguid: guid, filename, typename: kind.name })
  } else if (file) {
    if (checkFileSize(editor, file.size, kind.name)) return void (editor.UploadFile = false)
    guid = origin.guid ?? guid
    filename ||= makeResourceFileName(kind.prefix, guid, file.name)
    runFileCommand(editor, 'UploadFile', { uid, file, needSuccessNotice })
  } else {
    isStored = true
    guid = guidOfFile(editor, filename) ?? (origin.guid || guid)
    if (filename) fire(editor, 'GuidToURL', { uid, guid, filename })
  }

  const attributes = {
    'data-file-uid': uid,
    'data-file-done': isStored ? '1' : '0',
    'data-filename': filename ?? '',
    'data-guid': guid,
    'data-metaid': metaid ?? '',
  }
  // With no file to wait for, a block would be loading for ever.
  return { uid, attributes, hasNoFile: isStored && !filename }
}
