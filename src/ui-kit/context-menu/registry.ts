/** Every menu of the page by its key, so that one can hide the others. */

export type MenuKey = string | number

export interface RegisteredMenu {
  hide(): void
}

/** The key under which a menu provides itself to its entries. */
export const menuOfEntry = '$$contextmenu'

export const $$VContextmenu = new Map<MenuKey, RegisteredMenu>()

export function hideAllExcept(shown?: RegisteredMenu) {
  for (const menu of $$VContextmenu.values()) if (menu !== shown) menu.hide()
}

/** A menu's key may be taken over by a later menu, which then keeps it. */
export function unregister(key: MenuKey, menu: RegisteredMenu) {
  if ($$VContextmenu.get(key) === menu) $$VContextmenu.delete(key)
}
