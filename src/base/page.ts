/** Questions about the page itself: which window it is, which module it shows, whether a dialog is open. */
import { isWeb } from './common/build'

const MENU_TYPES: [route: RegExp, type: string][] = [
  [/^#\/connection/, 'connection'],
  [/^#\/note/, 'note'],
  [/^#\/calendar/, 'calendar'],
  [/^#\/info/, 'info'],
  [/^#\/(album|all)/, 'album'],
]

export function getUrlMenuType(): string {
  return MENU_TYPES.find(([route]) => route.test(location.hash))?.[1] ?? 'connection'
}

export function getISMainWindow(): boolean {
  return isWeb ? sessionStorage.getItem('isMainWindow') !== 'n' : Boolean(globalThis.__metaData?.isMainWindow)
}

/** Web build: a page that another one opened says so in its address. It is remembered while the page changes its route. */
export function setISMainWindowStatus() {
  if (!isWeb) return
  const query = new URLSearchParams(location.hash.split('?')[1])
  sessionStorage.setItem('isMainWindow', query.get('is_main_window') ?? '')
}

function openDialogs(): HTMLElement[] {
  const dialogs = document.querySelectorAll<HTMLElement>('.ui-dialog__wrapper')
  return [...dialogs].filter((dialog) => dialog.style.display === '')
}

export const checkDialogExist = () => openDialogs().length > 0

export const topDialog = () =>
  openDialogs().toSorted((one, other) => Number(other.style.zIndex) - Number(one.style.zIndex))[0]

/** Whether no other dialog covers the one that holds the element. */
export const isInTopDialog = (element: Element | null) => Boolean(topDialog()?.contains(element))

/** Web build: the page has menus of its own in place of the browser's. */
export function disableContextMenu() {
  document.addEventListener('contextmenu', (event) => event.preventDefault())
}

/** Plus, minus and equals, on the main keyboard and the keypad, in the codes of all browsers. */
const ZOOM_KEYS = [61, 107, 109, 173, 187, 189]

/** Web build: keeps the browser from zooming the page. */
export function disableZoom() {
  document.onkeydown = (event) => {
    if ((event.ctrlKey || event.metaKey) && ZOOM_KEYS.includes(event.keyCode)) event.preventDefault()
  }
  document.addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false })
}
