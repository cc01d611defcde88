/** Popovers by keyboard: Alt+Enter opens one, Tab goes round its controls, Enter or Space presses, Escape closes. */
import type { Editor, EditorEvent } from 'hugerte'
import { findAll, SYMBOL } from '../shared/dom'

const CONTROLS = ':is([tabindex], input):not([data-hide="true"])'

export function addPopoverKeys(editor: Editor) {
  const take = (event: EditorEvent<KeyboardEvent>) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  editor.on(
    'keydown',
    (event) => {
      if (!['Enter', 'Tab', 'Escape'].includes(event.key) || event.isComposing || editor.isPreviewStatus) return
      if (event.key === 'Enter' && !(event.altKey && clickOpener(editor))) return
      const root = editor.getBody().querySelector<HTMLElement>('.plugin-popover')
      if (!root) return
      take(event)
      if (event.key === 'Escape') editor.execCommand('HidePopover')
      else moveFocus(root, event.shiftKey)
    },
    // Tab and Enter would otherwise edit the text.
    true,
  )
}

/** Returns whether the selection is on something that has a popover. */
function clickOpener(editor: Editor): boolean {
  const node = editor.selection.getNode()
  const opener =
    node.closest(`${SYMBOL}, .plugin-divider`) ?? node.closest('.plugin-layout')?.querySelector('.plugin-layout-edit')
  opener?.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: opener.getBoundingClientRect().left }))
  return Boolean(opener)
}

/** For the keys that are pressed while the focus is in the popover, which the engine doesn't hear. */
export function handleKeysIn(editor: Editor, root: HTMLElement) {
  root.addEventListener('keydown', (event) => {
    const control = event.target as HTMLElement
    if (event.key === 'Tab') moveFocus(root, event.shiftKey)
    else if (event.key === 'Escape') editor.execCommand('HidePopover')
    else if (event.key === 'Enter' || event.key === ' ') control.click()
    else if (control.matches('input')) return
    // Any other key would act on the selection in the note.
    event.preventDefault()
  })
}

function moveFocus(root: HTMLElement, isBackwards: boolean) {
  const controls = findAll(root, CONTROLS)
  if (isBackwards) controls.reverse()
  const current = controls.indexOf(root.ownerDocument.activeElement as HTMLElement)
  controls[(current + 1) % controls.length]?.focus({ preventScroll: true })
}
