/** Brings the file of a waiting block into the store. The block ends up whole, or gone with a message. */
import type { Editor } from 'hugerte'
import type { FileManagerMembers } from '@/data/files/file-manager'
import type { RelayRecord } from '@/data/files/relay-upload'
import { cardDescription } from '../qnotedoc/card'
import { measureVideo } from '../qnotevideo/video-size'
import { fire, later, log, showMessage } from '../shared/events'
import { doodleDataFileName, makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { checkFileSize } from '../shared/limits'
import { translate } from '../shared/markup'
import { fileManager } from '../shared/resources'
import {
  changeFileBlock,
  findFileBlock,
  kindOfElement,
  removeFileBlock,
  setResourceData,
  type FileKind,
} from './file-blocks'
import type { FileCommands } from './file-work'

/** A new file is shown, and gets its undo level, this long after it was stored. */
const SHOW_DELAY_MS = 300

type Result = Pick<RelayRecord, 'status' | 'errcode' | 'metaId' | 'domain' | 'fileSize' | 'fileName' | 'file'>
export type Start = (services: FileManagerMembers, onFinish: (result: Result) => void) => unknown

/** A block as it was when its file set out. */
interface Waiting {
  uid: string
  guid: string
  filename: string
  element: string
  kind: FileKind
  /** What its user calls it. */
  name?: string
}

const FAILED: Result = { status: 'fail', metaId: '', domain: '', fileSize: 0, fileName: '', file: null }

/** Whoever waits for the note's files goes on doing so as long as their bytes move. */
const onProgress = () => fileManager()?.onUploadProgress?.()

export class Transfers {
  private readonly running = new Set<Waiting>()

  constructor(private readonly editor: Editor) {}

  async upload({ uid, file, callback, needSuccessNotice }: FileCommands['UploadFile']) {
    const { editor } = this
    const hasRun = await this.run(
      uid,
      uploadOf(file),
      (block, result) => {
        if (result.status !== 'success') {
          log(editor, `[UploadFile no success] ${result.status}`)
          editor.UploadFile = false
          return this.fail(uid, failureText(block.kind.name, result))
        }
        this.markStored(block, result)
        callback?.()
        if (needSuccessNotice) fire(editor, 'InsertSuccessNotice', { filename: block.filename })
        later(editor, SHOW_DELAY_MS, () => {
          this.show(block, result)
          editor.UploadFile = false
          editor.undoManager.add()
        })
      },
      file.name,
    )
    if (!hasRun) editor.UploadFile = false
  }

  async copy({ uid, metaid, nguid, filename, typename }: FileCommands['CopyFile']) {
    const { editor } = this
    // The service passes over a source without an id, and would never answer.
    const start: Start = ({ CopyFile }, onFinish) =>
      metaid
        ? new CopyFile({ metaInfos: [{ metaId: metaid, filename }], onProgress, onFinish }).start()
        : onFinish(FAILED)
    const hasRun = await this.run(uid, start, (block, result) => {
      editor.audioUploading = false
      if (result.status === 'success') return this.accept({ ...block, guid: nguid, filename }, result, typename)
      log(editor, `[CopyFile no success] ${result.status}`)
      this.fail(uid, failureText(typename, result))
    })
    if (!hasRun) editor.audioUploading = false
  }

  async fetch({ uid, src }: FileCommands['DownAndUploadFile']) {
    const start: Start = ({ TransformFile }, onFinish) => {
      const { media } = kindOfElement(findFileBlock(this.editor, uid)!.element)
      return media ? new TransformFile({ srcs: [src], kind: media, onProgress, onFinish }).start() : onFinish(FAILED)
    }
    await this.run(uid, start, (block, result) => {
      const { name, prefix } = block.kind
      if (result.status === 'oversize') return this.fail(uid, `单个${name}限制大小200M`)
      if (result.status !== 'success' || !result.file) return this.fail(uid, failureText(name, result))
      this.describeFetched(block, result.file)
      this.accept({ ...block, filename: makeResourceFileName(prefix, block.guid, result.file.name) }, result, name)
    })
  }

  /** The drawing data of a doodle is stored beside its picture. The picture does without it if that fails. */
  async uploadDoodleData({ uid, file }: FileCommands['UploadTuyaFile']) {
    const block = await this.waitingBlock(uid)
    const result = block && (await resultOf(uploadOf(file)))
    if (!block || result?.status !== 'success' || this.editor.removed) return
    this.register(newResourceGuid(), doodleDataFileName(block.filename), result)
    this.editor.getContent()
  }

  isRunning(uid: string): boolean {
    return [...this.running].some((block) => block.uid === uid)
  }

  /** After an undo, or when the note is left: tells of every file whose block didn't live to see it stored. */
  reportAbandoned({ isClosing = false } = {}) {
    const lost = [...this.running].filter(({ uid }) => isClosing || !findFileBlock(this.editor, uid))
    for (const block of lost) this.running.delete(block)
    if (!lost.length) return
    const names = lost.map(({ kind, name }) => {
      const kindName = translate(kind.name)
      return name ? translate('{0}“{1}”', kindName, name) : kindName
    })
    // In one message, since the next would take its place.
    const list = names.reduce((some, name) => translate('{0}、{1}', some, name))
    showMessage(this.editor, 'warning', translate('{0}添加失败', list))
  }

  /** A builder starts the work, and its caller inserts the block right afterwards. */
  private async waitingBlock(uid: string): Promise<Waiting | undefined> {
    await Promise.resolve()
    const found = fileManager() && findFileBlock(this.editor, uid)
    if (!found) return undefined
    const { guid = '', filename = '' } = found.resource.dataset
    return { uid, guid, filename, element: found.element, kind: kindOfElement(found.element) }
  }

  /** Returns false when there was no block to work for. */
  private async run(uid: string, start: Start, finish: (block: Waiting, result: Result) => void, name?: string) {
    const block = await this.waitingBlock(uid)
    try {
      if (!block) return false
      block.name = name
      this.running.add(block)
      const result = await resultOf(start)
      this.running.delete(block)
      if (!this.editor.removed) finish(block, result)
      return true
    } finally {
      onProgress()
    }
  }

  /** For a copied or fetched file, whose size is only known now. */
  private accept(block: Waiting, result: Result, kindName: string) {
    const { editor } = this
    if (checkFileSize(editor, result.fileSize, kindName)) return removeFileBlock(editor, block.uid)
    const transient = findFileBlock(editor, block.uid)?.block.closest('[data-mce-bogus]')
    transient?.removeAttribute('data-mce-bogus')
    this.markStored(block, result)
    // No undo level has held a transient block so far.
    if (transient) editor.undoManager.add()
    this.show(block, result)
  }

  private describeFetched({ uid, element }: Waiting, file: File) {
    if (element === 'qnote-video') {
      setResourceData(this.editor, uid, { 'data-name': file.name })
      void measureVideo(this.editor, uid, file)
    } else if (element === 'qnote-audio2' || element === 'qnote-doc') {
      setResourceData(this.editor, uid, {
        'data-updatetime': file.lastModified,
        'data-size': file.size,
        'data-duration': 0,
      })
      changeFileBlock(this.editor, uid, ({ block }) =>
        block.querySelector('.desc')?.setAttribute('data-qnote-content', cardDescription(file.lastModified, file.size)),
      )
    }
  }

  private register(guid: string, filename: string, result: Result) {
    Object.assign((this.editor.metaSourceMap ??= {}), { [guid]: Object.assign(result, { guid }), [filename]: guid })
  }

  private markStored({ uid, guid, filename }: Waiting, result: Result) {
    this.register(guid, filename, result)
    setResourceData(this.editor, uid, {
      'data-file-done': '1',
      'data-metaid': result.metaId,
      'data-filename': filename,
    })
    // The host saves what is read.
    this.editor.getContent()
  }

  private show({ uid, guid, filename }: Waiting, { metaId, domain }: Result) {
    fire(this.editor, 'GuidToURL', { uid, guid, filename, id: metaId, domain })
  }

  private fail(uid: string, message: string) {
    showMessage(this.editor, 'error', message)
    removeFileBlock(this.editor, uid)
    this.editor.getContent()
  }
}

export function uploadOf(file: File): Start {
  return ({ FileUpload }, onFinish) => new FileUpload({ files: [file], onProgress, onFinish }).start()
}

/** A service that throws has failed like one that says so. */
export async function resultOf(start: Start): Promise<Result> {
  const { promise, resolve } = Promise.withResolvers<Result>()
  try {
    await start(fileManager()!, resolve)
  } catch (error) {
    console.error(error)
    resolve(FAILED)
  }
  return promise
}

function failureText(kindName: string, { errcode }: Result): string {
  return `${kindName}${errcode === 'EPERM' || errcode === 'EACCES' ? '添加失败,请开启读写权限' : '添加失败'}`
}
