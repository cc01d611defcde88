/**
 * The control kit pauses a dialog's hold on the keyboard while another dialog lies above it. When the lower one closes
 * first, the pause would outlast it: opened again, it would ignore Escape and let the focus out.
 */
import { focusableStack } from 'element-plus/es/components/focus-trap/src/utils.mjs'

const { push } = focusableStack
focusableStack.push = (layer) => {
  layer.resume()
  push(layer)
}
