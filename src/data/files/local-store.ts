/** The folder in which the desktop build keeps the attachments and documents of notes. The web build has none. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { fixPCFilePath, programFacts, safeFileName } from '@/base/program'
import * as files from '@/platform/files'
import { generateFileName, getSuffix, kindPrefix } from './common/file-names'
import { FILE_MISSING, renameStoredFile } from './common/rename-file'
import { fileSettings } from './file-settings'
import { transferEvent, type OnTransfer } from './progress'
import type { NoteFile } from './upload-task'

const READ_INCOMPLETE = '文件读取不完整'
const READ_FAILED = '文件读取失败'

/**
 * Stores a copy and resolves with its path, or with an empty string when the file can't be read. A failed write rejects
 * with the system's error code, as a string.
 */
export async function saveFile(source: string | undefined, file: NoteFile, progress?: OnTransfer): Promise<string> {
  if (isWeb) return ''
  const path = pathInStore(source || 'Resource', file)
  try {
    await files.write(path, file, { onProgress: (state) => progress?.(transferEvent(state)) })
    return path
  } catch (error) {
    commonLog(`saveFile fs.writeFile error: ${errorText(error)}`, 'error')
    const { code } = error as { code?: unknown }
    if (typeof code === 'string' && (await isReadable(file))) throw code
    return ''
  }
}

function pathInStore(source: string, file: NoteFile): string {
  const root = fileSettings().storageDir() || programFacts().userData
  const owner = { Document: file.docGuid, Resource: file.noteGuid }[source]
  const given = file.extName || file.name
  const name = source === 'Document' ? given : generateFileName(kindPrefix(getSuffix(file)), given)
  // Ids and names may come from other devices: none of them may lead out of its folder.
  const parts = ['Note', source, ...(owner ? [owner] : []), name].map(safeFileName)
  return [fixPCFilePath(root).replace(/\/+$/, ''), ...parts].join('/')
}

const isReadable = (file: Blob) =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(Boolean, () => false)

/** @public */
export async function renameFile(path?: string, name?: string) {
  return !isWeb && renameStoredFile({ ...files, safeFileName, fixPCFilePath }, path, name)
}

/** The whole file as a blob without a type. Rejects with a string that says what went wrong. */
export async function readFile(path?: string, progress?: OnTransfer): Promise<Blob | undefined> {
  if (isWeb) return undefined
  if (!path) throw FILE_MISSING
  const total = (await files.stat(path).catch(() => undefined))?.size
  if (total === undefined) {
    commonLog(`readFile  fs.stat error: ${path} is missing`, 'error')
    throw FILE_MISSING
  }
  const chunks: BlobPart[] = []
  let loaded = 0
  try {
    for await (const chunk of (await files.open(path)).stream()) {
      chunks.push(chunk)
      loaded += chunk.length
      progress?.(transferEvent({ loaded, total }))
    }
  } catch (error) {
    // The browser breaks off at a file that changes under it; that is told as an incomplete read below.
    if (((await files.stat(path).catch(() => undefined))?.size ?? total) === total) {
      commonLog(`readFile readerStream.once error: ${errorText(error)}`, 'error')
      throw READ_FAILED
    }
  }
  if (loaded === total) return new Blob(chunks)
  const details = `_filepath:${path}, totalSize:${total}, loadedSzie:${loaded}`
  commonLog(`readFile readerStream.end error: ${READ_INCOMPLETE}, ${details}`, 'error')
  throw READ_INCOMPLETE
}
