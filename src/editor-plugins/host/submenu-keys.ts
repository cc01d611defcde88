/** In right-to-left menus a submenu lies to the left, but the engine opens it with the right arrow in every language. */
const TURNED: Partial<Record<string, { key: string; keyCode: number }>> = {
  ArrowLeft: { key: 'ArrowRight', keyCode: 39 },
  ArrowRight: { key: 'ArrowLeft', keyCode: 37 },
}

/** For the engine's key codes, before it reads them. */
export function turnSubmenuKeys(event: KeyboardEvent) {
  const turned = TURNED[event.key]
  const item = event.isTrusted && (event.target as Element).closest('[dir="rtl"] .tox-menu [role="menuitem"]')
  if (!turned || !item) return
  event.preventDefault()
  event.stopImmediatePropagation()
  item.dispatchEvent(new KeyboardEvent('keydown', { ...turned, bubbles: true, cancelable: true }))
}
