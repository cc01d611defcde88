/** Joins the note editor to the main window: one screen that shows one note. */
import type { Feature } from '@/base/feature'

export default {
  routes: [{ path: '/note/editor', name: 'noteEditor', component: () => import('./host/NoteEditorPage.vue') }],
} satisfies Feature
