/** Undo keys, Tab, deleting into a symbol, and the caret beside decoration markers and chosen formats. */
import hugerte, { type Editor } from 'hugerte'
import { setCaret, setCaretBefore } from '../shared/caret'
import { closest, FILLER, findAll, lastRealChild, MARKER, matches, SYMBOL, textNodesOf, unwrap } from '../shared/dom'
import { isDeleteKey } from '../shared/keys'
import { ignoreDrawingInUndo } from '../shared/undo-holds'

const IS_FIREFOX = hugerte.Env.browser.isFirefox()
const FIXED_BLANK = '\u00A0'
const TAB_TEXT = FIXED_BLANK + FIXED_BLANK

export function guardKeys(editor: Editor) {
  editor.on('keydown', (event) => {
    if (event.key?.toLowerCase() === 'z' && (event.ctrlKey || event.metaKey)) {
      const { undoManager } = editor
      if (!(event.shiftKey ? undoManager.hasRedo() : undoManager.hasUndo())) event.preventDefault()
    } else if (event.key === 'Tab') {
      event.preventDefault()
      indent(editor)
    } else if (isDeleteKey(event) && !event.isDefaultPrevented()) {
      if (deleteRangeInSymbol(editor)) event.preventDefault()
    }
  })
}

function indent(editor: Editor) {
  const range = editor.selection.getRng()
  const paragraph = closest(range.startContainer, 'p:not([data-mce-caret])')
  if (!paragraph?.isContentEditable) return
  // As markup, the engine would turn them into ordinary spaces where it can.
  const spaces = editor.getDoc().createTextNode(TAB_TEXT)
  editor.undoManager.transact(() => {
    if (!range.collapsed) return paragraph.prepend(spaces)
    range.insertNode(spaces)
    setCaret(editor, spaces, spaces.length)
  })
}

/** The browser would leave half a symbol. */
function deleteRangeInSymbol(editor: Editor): boolean {
  const range = editor.selection.getRng().cloneRange()
  const [first, last] = [closest(range.startContainer, SYMBOL), closest(range.endContainer, SYMBOL)]
  const isOneParagraph = closest(range.startContainer, 'p') === closest(range.endContainer, 'p')
  if (range.collapsed || !(first || last) || !isOneParagraph) return false
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  editor.undoManager.transact(() => {
    editor.selection.setRng(range)
    editor.selection.setContent(FILLER)
  })
  return true
}

export function keepCaretOffMarkers(editor: Editor) {
  const setEditable = (from: boolean) => {
    for (const marker of findAll(editor.getBody(), `${MARKER}[contenteditable="${from}"]`))
      marker.contentEditable = `${!from}`
  }
  // Beside a non-editable marker the browser can't put the caret where the click was, or above a click on the paper.
  const onPress = ({ target, detail }: MouseEvent) => {
    // With a double click Firefox would select nothing.
    if (IS_FIREFOX && detail > 1) return
    if (closest(target as Node, `qnote-underline, ${MARKER}`) || matches(target as Node, 'html, body'))
      setEditable(false)
  }
  // Before the engine looks for a place of its own.
  editor.on('mousedown', onPress, true)
  editor.on('mouseup', () => setEditable(true), true)
  ignoreDrawingInUndo(editor, {
    hint: 'plugin-qnotefont',
    selector: MARKER,
    essence: ({ dataset }) => `[font ${dataset.fontType} ${dataset.popoverColor} ${dataset.position}]`,
  })
  editor.on('NodeChange', ({ element }) => {
    const marker = closest(element.parentNode, MARKER)
    if (marker) setCaretBefore(editor, marker)
  })
}

/**
 * A format that is chosen without a selection, or left by a deleted word, waits in an element of the engine's. The engine
 * takes that away on the next click or key elsewhere, and often moves the caret or an end of the selection back there or
 * to the end of the line. One that holds text goes as soon as the caret moves. Later, the selection would be lost with it,
 * and undo would look for the caret's place in it.
 */
export function dropFormatHolders(editor: Editor) {
  const drop = ({ key }: Event & { key?: string }) => {
    const isMove = !key || /^(Arrow|Home|End|Page)/.test(key)
    for (const holder of editor.dom.select('#_mce_caret')) {
      const range = editor.selection.getRng()
      const line = holder.parentElement!
      // Enter leaves the element behind without its filler.
      if (!holder.textContent.replaceAll(FILLER, '')) {
        // With a deletion key the engine would take it away, and the caret out of the field that is empty then.
        const isLastToGo = key && isDeleteKey({ key }) && !lastRealChild(line)
        if (range.collapsed && holder.contains(range.startContainer) && !isLastToGo) continue
        holder.remove()
        line.normalize()
        if (!line.firstChild) line.append(editor.dom.create('br', { 'data-mce-bogus': '1' }))
      } else if (isMove && range.intersectsNode(holder)) {
        const selected = editor.selection.getBookmark()
        const [text] = textNodesOf(holder)
        if (text?.data.startsWith(FILLER)) text.deleteData(0, 1)
        unwrap(holder)
        editor.selection.moveToBookmark(selected)
      }
    }
  }
  // When text changes on `mousedown`, Firefox puts the caret nowhere.
  editor.getDoc().addEventListener('pointerdown', drop, true)
  editor.on('mouseup keydown', drop, true)
  // That it comes or goes is no step of its own, nor that it takes the place of an emptied line's break.
  ignoreDrawingInUndo(editor, {
    hint: 'format-caret',
    selector: 'br:only-child, [data-mce-type="format-caret"]',
    essence: ({ tagName, parentElement, textContent, innerHTML }) =>
      tagName === 'BR' ? parentElement!.textContent && '[br]' : textContent && innerHTML,
  })
}

/**
 * When text is inserted or deleted, Firefox takes a blank before a marker, or beside a format that is typed over, for the
 * unseen end of a line, and drops it. So such blanks are fixed ones meanwhile.
 */
export function keepBlanksOnInput(editor: Editor) {
  if (!IS_FIREFOX) return
  const blanks: [Text, place: number][] = []
  const textsAround = (node: Node) => textNodesOf(closest(node, 'p, li, td, div, body')!)
  // In this order the caret stays where it is.
  const replace = (text: Text, offset: number, blank: string) => {
    text.insertData(offset, blank)
    text.deleteData(offset + 1, 1)
  }
  const fix = () => {
    const { startContainer, startOffset, endContainer, endOffset } = editor.selection.getRng()
    for (const text of textsAround(startContainer)) {
      for (const offset of [0, text === endContainer ? endOffset : 0, text.length - 1]) {
        if (text.data[offset] !== ' ') continue
        replace(text, offset, FIXED_BLANK)
        // Counted from the end, unless the new text comes behind it.
        blanks.push([text, offset - (text === startContainer && offset < startOffset ? 0 : text.length)])
      }
    }
  }
  const restore = ({ isComposing }: { isComposing?: boolean } = {}) => {
    for (const [text, place] of isComposing ? [] : blanks.splice(0)) {
      const offset = place < 0 ? place + text.length : place
      const { [offset - 1]: before, [offset]: blank, [offset + 1]: behind } = text.data
      // Beside another one, or at the start of the line, an ordinary one wouldn't show.
      const isShown = before ? before !== ' ' : text.isConnected && textsAround(text)[0] !== text
      if (blank === FIXED_BLANK && isShown && behind !== ' ') replace(text, offset, ' ')
    }
  }
  editor.on('beforeinput', ({ inputType }) => {
    if (/^(insert(Composition)?Text$|delete)/.test(inputType)) fix()
  })
  // Before an undo level is added.
  editor.on('compositionend input keyup', restore, true)
  const isDeletion = ({ command }: { command: string }) => /^(forward)?delete$/i.test(command)
  editor.on('BeforeExecCommand', (event) => void (isDeletion(event) && fix()))
  editor.on('ExecCommand', (event) => void (isDeletion(event) && restore()), true)
}
