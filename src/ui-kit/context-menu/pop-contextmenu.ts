/** `v-pop-contextmenu`: a `v-contextmenu` for use in dialogs: it is `onTop` without being told. */
import type { Component } from 'vue'
import VContextmenu from './VContextmenu.vue'

export const VPopContextmenu: Component = {
  ...VContextmenu,
  props: { ...VContextmenu.props, onTop: { type: Boolean, default: true } },
}
