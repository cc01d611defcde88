/** Putting a whole note into the editor, and taking it out again with its title and configuration. */
import type { Editor } from 'hugerte'
import { LOADING_CLASS } from './shared/blocks'
import { configBlock, FILLER, titleBlock, titleHeading } from './shared/dom'
import { fire, later } from './shared/events'
import { createNode, serializeNode } from './shared/markup'

/** Nothing of the note before stays: no setting on the body, no undo level. */
export function loadNote(editor: Editor, xml: string) {
  putNote(editor, xml)
  editor.undoManager.reset()
  editor.setDirty(false)
}

/** For another version of the note that shows: the undo levels stay as they are. */
export function putNote(editor: Editor, xml: string) {
  const body = editor.getBody()
  body.removeAttribute('data-qnotetype')
  body.removeAttribute('data-qnotehdw-orientation')
  body.setAttribute('data-image-mode', '0')
  titleHeading(editor)?.replaceChildren()
  body.classList.add(LOADING_CLASS)
  try {
    editor.setContent(xml)
    fire(editor, 'updateQnoteCount')
  } finally {
    body.classList.remove(LOADING_CLASS)
  }
  fire(editor, 'QnoteChange')
}

const noteTitle = (editor: Editor) => titleHeading(editor)?.textContent.replaceAll(FILLER, '') ?? ''

/** The note as it is stored. The editor's content has neither title nor configuration: they are written here. */
export function readNote(editor: Editor, content = editor.getContent()): string {
  const body = editor.getBody()
  const heading = titleHeading(editor)
  const title = createNode(
    'qnote-title',
    {
      guid: titleBlock(editor)?.dataset.guid || editor.qnoteGuid,
      qnotetype: body.getAttribute('data-qnotetype'),
      orientation: body.getAttribute('data-qnotehdw-orientation'),
    },
    heading && noteTitle(editor) ? editor.serializer.serialize(heading, { getInner: true, selection: true }) : '',
  )
  const settings = configBlock(editor)?.dataset
  const conflict = configBlock(editor)?.querySelector<HTMLElement>('.plugin-qnoteconfig-conflict:not(.hide)')
  const config = createNode('qnote-config', {
    'data-image-mode': body.getAttribute('data-image-mode') ?? '0',
    'data-divider-info': settings?.dividerInfo || null,
    'data-symbol-info': settings?.symbolInfo || null,
    'data-font-info': settings?.fontInfo || null,
    'data-qnote-conflict': conflict?.dataset.conflict || null,
  })
  return serializeNode(title) + serializeNode(config) + content
}

/** Reading a long note takes longer than the time between two keys, so it waits for a pause. */
const READ_PAUSE_MS = 150

/** Reading the content has effects that edits must be followed by: strays are marked, the counter is refreshed. */
export function readAfterEdits(editor: Editor) {
  let timer: number | undefined
  editor.on('change input keyup undo redo', () => {
    clearTimeout(timer)
    timer = later(editor, READ_PAUSE_MS, () => editor.getContent())
  })
}
