/** Finding and changing the block that a file belongs to. Files answer late, so the block is looked up every time. */
import type { Editor } from 'hugerte'
import type { MediaKind } from '@/data/files/media-format'
import { findAll, getAttr } from '../shared/dom'
import { isAudioFile, isDocumentFile, isImageFile, isVideoFile, type ResourceType } from '../shared/file-names'
import { changeQuietly } from '../shared/quiet-change'

export interface FileBlock {
  /** Carries `data-plugin-id` and the state classes. */
  block: HTMLElement
  /** Carries `data-file-uid` and the file's data. */
  resource: HTMLElement
  /** The note element that the block stands for. */
  element: string
}

export interface FileKind {
  /** In messages. */
  name: string
  prefix: ResourceType
  /** What a file that is fetched for the block must be. Documents are never fetched. */
  media?: MediaKind
}

export const PICTURE: FileKind = { name: '图片', prefix: 'IMG', media: 'image' }
export const VIDEO: FileKind = { name: '视频', prefix: 'VIDEO', media: 'video' }
export const AUDIO: FileKind = { name: '音频', prefix: 'AUDIO', media: 'audio' }
export const DOCUMENT: FileKind = { name: '文档', prefix: 'DOC' }

const KINDS: Partial<Record<string, FileKind>> = { 'qnote-video': VIDEO, 'qnote-audio2': AUDIO, 'qnote-doc': DOCUMENT }
export const kindOfElement = (element: string) => KINDS[element] ?? PICTURE

export function kindNameOfFile(name: string): string {
  if (isImageFile(name)) return PICTURE.name
  if (isAudioFile(name)) return AUDIO.name
  if (isVideoFile(name)) return VIDEO.name
  return isDocumentFile(name) ? DOCUMENT.name : ''
}

/** The engine keeps a twin of the selected block in here, and a copy is taken from that twin. */
export const TWIN_HOLDER = '.mce-offscreen-selection'

/** The block first, then its twin while it is selected. */
function findWithTwin(editor: Editor, uid: string | undefined): FileBlock[] {
  if (!uid || editor.removed) return []
  return findAll(editor.getBody(), `[data-file-uid="${CSS.escape(uid)}"]`).flatMap((resource) => {
    const block = resource.closest<HTMLElement>('[data-plugin-id]')
    return block ? [{ block, resource, element: getAttr(block.closest('[data-qnote-tag]'), 'data-qnote-tag') }] : []
  })
}

export function findFileBlock(editor: Editor, uid: string | undefined): FileBlock | undefined {
  return findWithTwin(editor, uid).find(({ block }) => !block.closest(TWIN_HOLDER))
}

/** Makes no undo level, and does nothing when the block is gone. */
export function changeFileBlock(editor: Editor, uid: string | undefined, change: (found: FileBlock) => void) {
  const found = findWithTwin(editor, uid)
  if (found.length) changeQuietly(editor, () => found.forEach(change))
}

/** A shorthand card goes with its picture. */
export function removeFileBlock(editor: Editor, uid: string) {
  changeFileBlock(editor, uid, ({ block }) => block.closest('[data-qnote-tag]')?.remove())
}

export function setResourceData(editor: Editor, uid: string, attributes: Record<string, string | number>) {
  const all = Object.assign((editor.resourceDataStore[uid] ??= {}), attributes)
  changeFileBlock(editor, uid, ({ resource }) => {
    for (const [name, value] of Object.entries(all)) resource.setAttribute(name, String(value))
  })
}

/** The engine would go on saving the address that the element was inserted with. */
export function setSource(element: Element, address: string) {
  element.removeAttribute('data-mce-src')
  element.setAttribute('src', address)
}
