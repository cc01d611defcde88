/** Shows on the media blocks how the fetching of their missing files goes. */
import type { Editor } from 'hugerte'
import { findInNote, getAttr, parentsOrSelf } from '../shared/dom'
import { listen } from '../shared/events'
import { markLoadFailed, markLoading } from '../shared/resources'

const PICTURES = ['qnote-image', 'qnote-shorthand']
/** The element that shows the state, by the block's tag. A card has none while its file is fetched. */
const FRAMES: Partial<Record<string, string>> = {
  'qnote-image': '.plugin-mode',
  'qnote-shorthand': '.plugin-mode',
  'qnote-audio': '.plugin-audio',
  'qnote-video': '.plugin-video',
}

export function showRecoveryStates(editor: Editor) {
  const resourcesOf = (guids: string[]) =>
    findInNote(editor, '[data-guid]')
      .filter((element) => guids.includes(element.dataset.guid!))
      .map((element) => {
        const tag = getAttr(element.closest('[data-qnote-tag]'), 'data-qnote-tag')
        return { element, tag, frames: FRAMES[tag] ? parentsOrSelf(editor, element, FRAMES[tag]) : [] }
      })

  listen(editor, 'QnoteRecoverStart', ({ guids }) =>
    resourcesOf(guids).forEach(({ frames }) => frames.forEach(markLoading)),
  )
  listen(editor, 'QnoteRecoverFailed', ({ guids }) =>
    resourcesOf(guids).forEach(({ frames }) => frames.forEach(markLoadFailed)),
  )
  listen(editor, 'QnoteRecoverSuccess', ({ guids }) => {
    for (const { element, tag, frames } of resourcesOf(guids)) {
      for (const frame of frames) frame.classList.remove('prehide')
      const address = getAttr(element, 'data-src')
      if (PICTURES.includes(tag) || (tag === 'qnote-video' && getAttr(element, 'src') !== address)) {
        element.setAttribute('src', address)
      }
      if (tag === 'qnote-audio') (editor.dom.get(getAttr(element, 'data-file-uid')) as HTMLMediaElement | null)?.load()
      if (tag === 'qnote-doc' || tag === 'qnote-audio2') element.classList.remove('load-error', 'canrecover')
    }
  })
}
