/**
 * The kit's gallery: every tag in all its states, for those who look for a component before they write another.
 * `npm run gallery` opens it. A file in `sections/` is a group of it; copy a small one to begin yours.
 */
import { uiKitRegistration } from '../registration'
import { createApp } from 'vue'
import { texts } from '@/base/texts'
import { contextMenus } from '../context-menu/context-menus'

// Comes after the kit, as the program's views do: bundled with it, it would pull in what the kit loads on first use.
const { default: GalleryPage } = await import('./frame/GalleryPage.vue')
const app = createApp(GalleryPage)
uiKitRegistration(app)
app.use(texts).use(contextMenus).mount('#app')
