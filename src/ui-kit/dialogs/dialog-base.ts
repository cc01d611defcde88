/** The base of a dialog that is opened by a call, such as the settings: its visibility, `open` and `close`. */
import { ref } from 'vue'

export interface DialogCallbacks {
  onOk?: () => void
  onCancel?: () => void
}

export function useDialogBase({ onOk, onCancel }: DialogCallbacks = {}) {
  const visible = ref(false)

  async function open() {
    onOk?.()
    visible.value = true
  }

  async function close() {
    onCancel?.()
    visible.value = false
  }

  return { visible, open, close }
}
