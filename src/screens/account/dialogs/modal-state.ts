/** What the account dialogs show: at most one box, and above it the wait overlay, which has a life of its own. */
import { ref } from 'vue'
import type { DialogName } from '../vocabulary'
import { useWaitOverlay } from './wait-overlay'

const WAIT_MS = 601_000

export type ModalState = ReturnType<typeof useModalState>

export function useModalState() {
  const overlay = useWaitOverlay(WAIT_MS)
  const dialogName = ref<DialogName>('')

  function initModal() {
    dialogName.value = ''
    overlay.hideLoading()
  }

  function showOnly(name: DialogName) {
    initModal()
    dialogName.value = name
  }

  return { ...overlay, dialogName, initModal, showOnly }
}
