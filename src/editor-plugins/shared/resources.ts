/** The files of the open note: finding one by name, and fetching those again that failed to load. */
import type { Editor } from 'hugerte'
import type { FileManagerMembers } from '@/data/files/file-manager'
import { findInNote, getAttr } from './dom'
import { fire, showMessage } from './events'

/** The page's file services. A page that only repairs notes has none. */
export const fileManager = (): FileManagerMembers | undefined => globalThis.FileManager

export function audioGuidByName(name: string): string {
  const guids = (name && fileManager()?.getResourceFileNameToGuidMap()) || {}
  return guids[`${name}.wav`] || guids[`${name}.mp3`] || guids[`${name}.m4a`] || ''
}

export function markLoading(block: Element | null) {
  block?.classList.remove('load-error', 'canrecover')
  block?.classList.add('prehide')
}

export function markLoadFailed(block: Element | null) {
  block?.classList.remove('prehide')
  block?.classList.add('load-error', 'canrecover')
}

/** Where each kind of block keeps guid and address of its file, and how the browser is made to load that file. */
const RECOVERABLE = [
  { block: '.plugin-image, .plugin-shorthand-image', source: '.plugin-mode_main', probe: 'img', loaded: 'load' },
  { block: '.plugin-audio', source: '#data-hidden-div', probe: 'audio', loaded: 'canplaythrough' },
  { block: '.plugin-video', source: '.plugin-mode_main', probe: 'video', loaded: 'loadeddata' },
  { block: '.plugin-doc' },
] as const

/** `kindText` names the kind of file in the host's messages. */
export function recoverFailedResources(editor: Editor, kindText: string) {
  const failed = findInNote(editor, '.canrecover').flatMap((block) => {
    const kind = RECOVERABLE.find((each) => block.matches(each.block))
    return kind ? [{ block, kind, source: 'source' in kind ? block.querySelector(kind.source) : block }] : []
  })
  const services = fileManager()
  if (!failed.length || !services) return
  if (!services.IS_WEB)
    return services.recoverFile(
      failed.map(({ source }) => getAttr(source, 'data-guid')),
      kindText,
    )

  for (const { block, kind, source } of failed) {
    if (!('probe' in kind)) continue
    markLoading(block)
    const probe = document.createElement(kind.probe)
    const guids = [getAttr(source, 'data-guid')]
    probe.addEventListener(kind.loaded, () => fire(editor, 'QnoteRecoverSuccess', { guids }), { once: true })
    probe.addEventListener('error', () => {
      markLoadFailed(block)
      showMessage(editor, 'warning', '恢复失败，请稍后再试')
    })
    probe.src = getAttr(source, 'data-src')
  }
}
