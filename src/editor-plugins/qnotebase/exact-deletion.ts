/**
 * After a double click the browser's delete command takes a blank beside the word along, unlike its Delete key, and the
 * word typed next would run into its neighbour. A selection that was made by code is deleted as it stands.
 */
import type { Editor } from 'hugerte'
import { isDeleteKey } from '../shared/keys'

export function deleteOnlyWhatIsSelected(editor: Editor) {
  editor.on('BeforeExecCommand', ({ command }) => void (/^delete$/i.test(command) && selectByCode(editor)))
  // The engine runs the browser's command for some of these keys.
  editor.on('keydown', (event) => void (isDeleteKey(event) && selectByCode(editor)), true)
}

function selectByCode(editor: Editor) {
  const selection = editor.selection.getSel()
  if (!selection || selection.isCollapsed) return
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
}
