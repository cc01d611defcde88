/** Keeps the keyboard in the dialog on top, in the two cases in which the control kit loses hold of it. */
import { focusableStack } from 'element-plus/es/components/focus-trap/src/utils.mjs'
import { topDialog } from '@/base/page'

// The kit pauses its hold while another dialog lies above. When the lower one closes first, the pause would outlast it:
// opened again, it would ignore Escape and let the focus out.
const { push } = focusableStack
focusableStack.push = (layer) => {
  layer.resume()
  push(layer)
}

// A button that is disabled or removed once it was pressed loses the focus, and Tab would go on in the page below.
document.addEventListener('keydown', (event) => {
  if (event.key !== 'Tab' || document.activeElement !== document.body) return
  const dialog = topDialog()?.querySelector<HTMLElement>('.el-dialog')
  if (!dialog) return
  event.preventDefault()
  dialog.focus()
})
