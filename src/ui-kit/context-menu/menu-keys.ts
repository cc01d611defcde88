/**
 * Lets the keyboard work in an open menu without taking the focus from where the user was. It plays the mouse: moving
 * to an entry enters it, Enter clicks it.
 */

const LIST = '.v-contextmenu'
const HOVERED = '.v-contextmenu-item--hover'
const ENTRY = '.v-contextmenu-item:not(.v-contextmenu-item--disabled)'
const SUBMENU = '.v-contextmenu-submenu'

/** Handles the menu's keys until the returned function is called. */
export function followKeys(menu: HTMLElement, hide: () => void): () => void {
  function press(event: KeyboardEvent) {
    if (!act(event.key)) return
    event.preventDefault()
    event.stopPropagation()
  }

  /** Returns whether the menu has handled the key. */
  function act(key: string): boolean {
    const active = [...menu.querySelectorAll<HTMLElement>(HOVERED)].at(-1)
    const [ahead, back] =
      getComputedStyle(menu).direction === 'rtl' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft']
    if (key === 'Escape' || key === 'Tab') hide()
    else if (key === 'ArrowDown') step(active, 1)
    else if (key === 'ArrowUp') step(active, -1)
    else if (key === back) leaveSubmenu(active)
    else if (key === ahead) enterSubmenu(active)
    else if (key !== 'Enter' && key !== ' ') return false
    else if (active?.matches(SUBMENU)) enterSubmenu(active)
    else active?.click()
    return true
  }

  function step(active: HTMLElement | undefined, direction: -1 | 1) {
    const entries = entriesOf(active?.closest<HTMLElement>(LIST) ?? menu)
    const first = direction > 0 ? 0 : entries.length - 1
    const next = active ? (entries.indexOf(active) + direction + entries.length) % entries.length : first
    tell('mouseleave', active)
    tell('mouseenter', entries[next])
  }

  function enterSubmenu(active: HTMLElement | undefined) {
    const list = active?.matches(SUBMENU) && active.querySelector<HTMLElement>(LIST)
    if (list) tell('mouseenter', entriesOf(list)[0])
  }

  function leaveSubmenu(active: HTMLElement | undefined) {
    if (active?.closest(LIST) !== menu) tell('mouseleave', active)
  }

  document.addEventListener('keydown', press, { capture: true })
  return () => document.removeEventListener('keydown', press, { capture: true })
}

function entriesOf(list: HTMLElement): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>(ENTRY)].filter((entry) => entry.closest(LIST) === list)
}

function tell(event: 'mouseenter' | 'mouseleave', entry: HTMLElement | undefined) {
  entry?.dispatchEvent(new MouseEvent(event))
}
