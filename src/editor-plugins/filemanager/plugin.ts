/** The one place where the blocks of a note reach the page's file services. */
import type { Editor } from 'hugerte'
import { later, listen, showMessage } from '../shared/events'
import { checkFileSize } from '../shared/limits'
import { fileManager } from '../shared/resources'
import { kindNameOfFile } from './file-blocks'
import type { FileCommands } from './file-work'
import { cancelPendingTimers, resolveFile } from './guid-to-url'
import { loadLiveMedia } from './live-media'
import { restoreFileBlocks } from './restore-blocks'
import { Transfers } from './transfers'

/** How long a block whose file has no address goes on waiting. */
const NO_RESOURCE_MS = 15_000

export default function filemanager(editor: Editor) {
  editor.metaSourceMap ??= {}
  editor.uploadSuccessStore = {}
  editor.resourceDataStore = {}
  editor.noResourceLoadPending = new Set()
  editor.noResourceLoadPendingTime = NO_RESOURCE_MS

  const transfers = new Transfers(editor)
  function addCommand<K extends keyof FileCommands>(name: K, run: (value: FileCommands[K]) => Promise<void>) {
    editor.addCommand(name, (_ui, value: FileCommands[K]) => void run(value))
  }
  addCommand('UploadFile', (value) => transfers.upload(value))
  addCommand('CopyFile', (value) => transfers.copy(value))
  addCommand('DownAndUploadFile', (value) => transfers.fetch(value))
  addCommand('UploadTuyaFile', (value) => transfers.uploadDoodleData(value))
  addCommand('DownloadFile', async ({ metaId, filename }) => {
    const services = fileManager()
    if (!services || !metaId) return
    const onFinish = ({ status }: { status: string }) => {
      if (status !== 'success') showMessage(editor, 'error', status === 'filenotfind' ? '文件不存在' : '保存失败')
    }
    await new services.DownloadFile({ metaInfos: [{ metaId, filename }], onFinish }).start()
  })

  loadLiveMedia(editor)
  listen(editor, 'GuidToURL', (request) => resolveFile(editor, request))
  listen(editor, 'QnoteFileInsertBefore', (event) => {
    event.isLimit = checkFileSize(editor, event.fileSize, kindNameOfFile(event.fileName))
  })
  listen(editor, 'QnoteChange', () => {
    cancelPendingTimers(editor)
    editor.UploadFile = editor.audioUploading = editor.audiosaving = false
    transfers.reportAbandoned()
  })
  // The engine saves once more before it removes an editor, which then can't tell anybody anything.
  editor.on('SaveContent', (event) => {
    if ('is_removing' in event) transfers.reportAbandoned({ isClosing: true })
  })

  editor.on('BeforeAddUndo', (event) => {
    if (editor.UploadFile || editor.audioUploading || editor.audiosaving) event.preventDefault()
  })
  // Otherwise the undo would take the edit before the insertion too, and what was typed since couldn't be redone.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (command.toLowerCase() !== 'undo' || !editor.UploadFile) return
    editor.UploadFile = false
    editor.undoManager.add()
  })
  editor.on('Undo Redo', () => {
    later(editor, 0, () => {
      restoreFileBlocks(editor, (uid) => transfers.isRunning(uid))
      transfers.reportAbandoned()
    })
  })
}
