/** The stand-alone page without the program around it, for tests. */
import type { Editor } from 'hugerte'
import type { NoteEditorOptions } from '../create-editor'
import { loadNote, readNote } from '../note-document'
import { openEditorPage } from '../page'
import { NOTE_PLUGINS } from '../plugins'
import { CONFIG_BLOCK, FILLER, indexOfNode, POPUP, textNodesOf, TITLE_BLOCK, TRANSIENT } from '../shared/dom'
import { parseInert } from '../shared/markup'
import type { EditorProbe } from './common/probe'
import { holdTimers, passTime } from './held-timers'
import { addPlainPage } from './plain-page'

const {
  options = {},
  morePlugins = [],
  events = [],
  fakeFiles,
} = (globalThis as { testSetup?: TestSetup }).testSetup ?? {}

interface TestSetup {
  options?: NoteEditorOptions
  morePlugins?: string[]
  events?: string[]
  fakeFiles?: boolean
}

if (fakeFiles) await import('./fake-files')
const editor = await openEditorPage({ height: 800, plugins: [...NOTE_PLUGINS, ...morePlugins], ...options })

let heard: { name: string; args: Record<string, unknown> }[] = []
for (const name of ['ShowMessage', 'sendTask', '_log', ...events]) {
  editor.on(name, (event) => {
    const args = Object.entries(event).filter(
      ([key, value]) => !['type', 'target'].includes(key) && typeof value !== 'function',
    )
    heard.push({ name, args: Object.fromEntries(args) })
  })
}

/** Takes the sign out of the text, and answers where it stood. */
function takeSign(editor: Editor, sign: string): [Node, number] | undefined {
  const text = textNodesOf(editor.getBody()).find(({ data }) => data.includes(sign))
  if (!text) return undefined
  const offset = text.data.indexOf(sign)
  text.deleteData(offset, 1)
  const parent = text.parentElement!
  if (text.length || parent.childNodes.length > 1) return [text, offset]
  parent.innerHTML = parent.matches('h1') ? '' : '<br data-mce-bogus="1">'
  return [parent, 0]
}

const withoutBlanks = (text: string) => text.replace(/[\s\u200B]/g, '')
/** Not content, or stored as an attribute. */
const NO_CONTENT = `${TITLE_BLOCK}, ${CONFIG_BLOCK}, ${POPUP}, .mce-offscreen-selection, .plugin-audio`

function unsavedText(): string {
  const shown = textNodesOf(editor.getBody())
    .filter((text) => text.parentElement!.isContentEditable && !text.parentElement!.closest(NO_CONTENT))
    .map((text) => text.data)
  // Only counted: a layout stores its texts in another order.
  const saved = Map.groupBy(withoutBlanks(parseInert(editor.getContent()).textContent), (character) => character)
  return [...withoutBlanks(shown.join(''))].filter((character) => !saved.get(character)?.pop()).join('')
}

function textWithCaret(): string {
  const { startContainer, startOffset, collapsed } = editor.selection.getRng()
  const copy = editor.getBody().cloneNode(true) as HTMLElement
  const caret = document.createRange()
  caret.setStart(sameNodeIn(copy, startContainer), startOffset)
  if (collapsed) caret.insertNode(new Text('|'))
  for (const transient of copy.querySelectorAll(`${TRANSIENT}:not([data-mce-caret])`)) transient.remove()
  for (const line of copy.querySelectorAll('p, li, [contenteditable="true"]')) line.prepend('\n')
  return copy.textContent.replaceAll(FILLER, '').replaceAll('\u00A0', ' ')
}

const sameNodeIn = (copy: Node, node: Node): Node =>
  node === editor.getBody() ? copy : sameNodeIn(copy, node.parentNode!).childNodes[indexOfNode(node)]!

const probe: EditorProbe = {
  load(xml) {
    heard = []
    loadNote(editor, xml)
    const start = takeSign(editor, '^') ?? takeSign(editor, '[')
    const end = takeSign(editor, ']') ?? start
    if (!start || !end) return
    editor.focus()
    ;(start[0].parentElement!.closest<HTMLElement>('[contenteditable="true"]') ?? editor.getBody()).focus()
    const range = editor.dom.createRng()
    range.setStart(...start)
    range.setEnd(...end)
    editor.selection.setRng(range)
    editor.getContent()
    editor.undoManager.reset()
    editor.nodeChanged()
  },
  holdTimers,
  passTime,
  open: (xml) => loadNote(editor, xml),
  read: () => readNote(editor),
  textWithCaret,
  unsavedText,
  addPlainPage: () => void (probe.plainPage = addPlainPage(editor)),
  heard: (name) => heard.filter((event) => event.name === name).map(({ args }) => args),
}
Object.assign(globalThis, { probe })
