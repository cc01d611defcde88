/** Keeps files from being dropped on an element, one of its drag events at a time. */
function block(event: DragEvent) {
  event.preventDefault()
  if (event.dataTransfer) {
    event.dataTransfer.effectAllowed = 'none'
    event.dataTransfer.dropEffect = 'none'
  }
}

type DragEventName = 'dragenter' | 'dragover' | 'drop'

export function disableAddEvent(id: string, event: DragEventName) {
  document.getElementById(id)?.addEventListener(event, block)
}

export function disableRemoveEvent(id: string, event: DragEventName) {
  document.getElementById(id)?.removeEventListener(event, block)
}
