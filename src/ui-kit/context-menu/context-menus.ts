/** The context menu's tags and its directive, for every view: a page's entry installs them with `app.use(contextMenus)`. */
import type { App } from 'vue'
import { contextmenu } from './directive'
import VContextmenu from './VContextmenu.vue'
import VContextmenuGroup from './VContextmenuGroup.vue'
import VContextmenuItem from './VContextmenuItem.vue'
import VContextmenuSubmenu from './VContextmenuSubmenu.vue'

/**
 * The keys become the global tag names, so renaming one breaks the templates that use it.
 */
const tags = { VContextmenu, VContextmenuItem, VContextmenuSubmenu, VContextmenuGroup }

export const contextMenus = {
  install(app: App) {
    for (const [name, component] of Object.entries(tags)) app.component(name, component)
    // Registered without the `v-` that templates write in front of it.
    app.directive('contextmenu', contextmenu)
  },
}

/**
 * Only types: this lets templates be checked against the global names. A tag added to `tags` needs
 * its line here too.
 */
declare module 'vue' {
  interface GlobalComponents {
    VContextmenu: typeof VContextmenu
    VContextmenuItem: typeof VContextmenuItem
    VContextmenuSubmenu: typeof VContextmenuSubmenu
    VContextmenuGroup: typeof VContextmenuGroup
  }
  interface GlobalDirectives {
    vContextmenu: typeof contextmenu
  }
}
