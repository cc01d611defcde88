/** `v-contextmenu:menu` opens the menu that the view references as `menu` for its element. */
import type { Directive } from 'vue'
import type { Menu, Reference } from './menu'

const bound = new WeakMap<HTMLElement, { menu: Menu; reference: Reference }>()

export const contextmenu: Directive<HTMLElement, string | undefined, string> = {
  mounted(element, { instance, arg, value }, vnode) {
    const found = instance?.$refs[arg ?? value ?? ''] as Menu | Menu[] | undefined
    const menu = Array.isArray(found) ? found[0] : found
    if (!menu) return
    const reference: Reference = { el: element, vnode }
    menu.addRef(reference)
    // The menu takes its id from the elements bound to it. The last one wins.
    if (element.id) menu.$contextmenuId = element.id
    bound.set(element, { menu, reference })
  },

  updated(element, _, vnode) {
    const binding = bound.get(element)
    if (binding) binding.reference.vnode = vnode
  },

  beforeUnmount(element) {
    const binding = bound.get(element)
    binding?.menu.removeRef(binding.reference)
  },
}
