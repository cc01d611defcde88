/** The one way by which files become blocks, whether they were dropped, pasted or picked. */
import type { Editor } from 'hugerte'
import type { NoteFile } from '@/data/files'
import { kindNameOfFile, PICTURE } from '../filemanager/file-blocks'
import { buildDocBlock } from '../qnotedoc/doc-block'
import { buildImageBlock } from '../qnoteimage/image-block'
import { buildVideoBlock } from '../qnotevideo/video-block'
import { checkBlockCount, roomAtSelection, warnOfOverdrawn } from '../shared/block-counts'
import { insertBlockHtml } from '../shared/decoration-caret'
import { log, sendTask } from '../shared/events'
import { extensionOf, isImageFile, isVideoFile, shortenFileName } from '../shared/file-names'
import { checkFileSize, rejectUnsupportedMediaFile } from '../shared/limits'
import { fileManager } from '../shared/resources'

/**
 * The values are sent as they are in the CONTENT_FROM message, so changing one changes what the
 * receiver gets.
 */
export enum FilesFrom {
  Paste = '1',
  Drop = '2',
  Doodle = '3',
}

export interface FileBatch {
  files: Iterable<NoteFile>
  /** Absent for a picker. */
  from?: FilesFrom
  /**
   * This flag and the next one reach picture blocks only; buildBlock doesn't hand them to videos
   * or audio.
   */
  needSuccessNotice?: boolean
  istuya?: boolean
}

export interface Doodle {
  file: NoteFile
  /** Its drawing data. */
  tuyafile?: NoteFile
  needSuccessNotice?: boolean
}

const STORED_NAME_WIDTH = 100
/**
 * The order is also that of the four numbers after lastCount in the log.
 */
const BUDGETS = ['qnote-image', 'qnote-video', 'qnote-doc', 'qnote-audio2'] as const
const OPERATION_CODES = { 'qnote-image': '1', 'qnote-video': '2', 'qnote-audio2': '3' }
const DOODLE_CONTENT = 6

/** For a name that has passed the support check. */
export function elementForFile(name: string) {
  if (isImageFile(name)) return 'qnote-image'
  // Whatever is neither picture nor video counts as audio, which is why unsupported names must
  // have been sorted out before.
  return isVideoFile(name) ? 'qnote-video' : 'qnote-audio2'
}

export function insertFiles(editor: Editor, batch: FileBatch) {
  // The files are walked more than once, and an iterable may be good for a single pass.
  const given = [...batch.files]
  log(editor, `[InsertQnoteDocFiles log] length: ${given.length}`)
  const accepted = acceptFiles(editor, given)
  // Undefined ends everything here, without a block or a report. An empty list goes on: nothing is
  // inserted, but the reports are still sent.
  if (!accepted) return

  const room = roomAtSelection(editor)
  // Each file takes one from the room of its kind, even when none is left. With room for one
  // picture, three pictures leave 0, -1 and -2: the first is kept, and the negative rest is there
  // for the warning below.
  const fitting = accepted.filter(({ name }) => --room[elementForFile(name)] >= 0)
  const html = fitting.map((file) => buildBlock(editor, file, batch)).join('')
  warnOfOverdrawn(editor, room, [...BUDGETS])

  // From here on the figures cover all accepted files, also those that found no room.
  const extensions = accepted.map(({ name }) => extensionOf(name))
  const size = accepted.reduce((sum, file) => sum + file.size, 0)
  const left = BUDGETS.map((name) => room[name]).join(' ')
  log(editor, `[InsertQnoteDocFiles log] type: ${JSON.stringify(extensions)} size: ${size} lastCount: ${left}`)
  insertWaitingBlocks(editor, html)

  const elements = accepted.map(({ name }) => elementForFile(name))
  // Pictures count 1 and audio 2, so both together give 3. A batch of videos alone gives 0 and
  // sends no message, nor does one from a picker.
  const type = (elements.includes('qnote-image') ? 1 : 0) + (elements.includes('qnote-audio2') ? 2 : 0)
  if (batch.from && type) sendTask(editor, 'CONTENT_FROM', { from: batch.from, type }, true)
  if (!fileManager()?.IS_WEB) reportReceived(editor, size, extensions, given.length)
  if (batch.from === FilesFrom.Drop) {
    // One code for each file, in their order: a picture and an audio file give 1&3.
    const codes = elements.map((element) => OPERATION_CODES[element])
    sendTask(editor, 'DROPFILE_SUCCESS', { oper_type: codes.join('&'), size, suffix: extensions.join('#') })
  }
}

export function insertDoodle(editor: Editor, { file, tuyafile, needSuccessNotice }: Doodle) {
  log(editor, `[InsertQnoteTuyaFiles log] file: ${file.name} tuyafile: ${tuyafile?.name}`)
  if (checkFileSize(editor, file.size, PICTURE.name)) return
  // A refusal by the count leaves out only the block; the message after it is sent all the same. A
  // refusal by size has already ended the call.
  if (!checkBlockCount(editor, 'qnote-image')) {
    const doodle = { nocount: true, file, tyfile: tuyafile, type: 'tuya', istuya: true, needSuccessNotice }
    insertWaitingBlocks(editor, buildImageBlock(editor, doodle))
  }
  sendTask(editor, 'CONTENT_FROM', { from: FilesFrom.Doodle, type: DOODLE_CONTENT }, true)
}

/**
 * The count is that of the files that arrived, while size and extensions cover the accepted ones.
 * Three files of which one is unsupported give a file_ct of 3 and two extensions.
 */
export function reportReceived(editor: Editor, size: number, extensions: string[], count: number) {
  const params = { to: '4', file_size: size, file_type: extensions.join('#'), file_ct: count, is_succed: '1' }
  sendTask(editor, 'RECEIVEFILE_EXPOSUR', params, true)
}

/** Leaves out files of other kinds. One file of a wrong size ends the whole batch: the answer is undefined. */
function acceptFiles(editor: Editor, files: NoteFile[]): NoteFile[] | undefined {
  const accepted: NoteFile[] = []
  for (const file of files) {
    if (checkFileSize(editor, file.size, kindNameOfFile(file.name))) {
      return void log(editor, `[InsertQnoteDocFiles log] oversize:${file.name} ${file.size}`)
    }
    // The shortened name is added to the given file object itself, not to a copy.
    if (rejectUnsupportedMediaFile(editor, file.name)) log(editor, `[InsertQnoteDocFiles log] unsupport:${file.name}`)
    else accepted.push(Object.assign(file, { extName: shortenFileName(file.name, STORED_NAME_WIDTH) }))
  }
  return accepted
}

function buildBlock(editor: Editor, file: NoteFile, { istuya, needSuccessNotice }: FileBatch): string {
  const { name, size, lastModified } = file
  const common = { nocount: true, file, type: extensionOf(name) }
  // The tests run in the same order as in elementForFile, so that a file becomes the kind of block
  // whose room it has used up.
  if (isImageFile(name))
    return buildImageBlock(editor, { ...common, type: istuya ? 'tuya' : '', istuya, needSuccessNotice })
  if (isVideoFile(name)) return buildVideoBlock(editor, common)
  return buildDocBlock(editor, { ...common, name, size, updatetime: lastModified, isAudio: true })
}

/** They get their undo level when the first of them is stored. */
function insertWaitingBlocks(editor: Editor, html: string) {
  // When no file was left to insert, the UploadFile flag must stay as it was.
  if (!html) return
  editor.undoManager.ignore(() => {
    editor.UploadFile = true
    insertBlockHtml(editor, html)
  })
}
