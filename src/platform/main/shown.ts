/**
 * What the program shows outside its windows, kept so that it can be read and clicked where the system can't show it:
 * tray icon, menus, notifications, dialogs, drags, opened addresses and folders.
 */

export interface MenuItem {
  label?: string
  type?: 'separator'
  shortcut?: string
  /** A standard action of the system, such as "copy". */
  role?: string
  submenu?: MenuItem[]
  click?(): void
}

export interface Tray {
  icon: string
  tooltip: string
  menu: MenuItem[]
  click(): void
}

export interface Notification {
  title: string
  body: string
  icon?: string
  click(): void
  close(): void
}

/** A question that waits for its answer: the index of a button, or the chosen paths. */
export interface Dialog {
  kind: 'message' | 'open' | 'save'
  title?: string
  message?: string
  buttons?: string[]
  defaultName?: string
  answer(value: number | string[] | undefined): void
}

export const shown = {
  tray: undefined as Tray | undefined,
  menu: [] as MenuItem[],
  notifications: [] as Notification[],
  dialogs: [] as Dialog[],
  drags: [] as { files: string[]; icon: string }[],
  /** Addresses and folders that were handed to the system to open. */
  opened: [] as string[],
  beeps: 0,
}

/** The user has pressed the keys of one of the menu's items. */
export function pressShortcut(keys: string) {
  const items = shown.menu.flatMap((item) => [item, ...(item.submenu ?? [])])
  items.find(({ shortcut }) => shortcut === keys)?.click?.()
}
