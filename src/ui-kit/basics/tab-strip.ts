/** How the panels of a tab strip (`v-tab-panel`) tell their strip (`v-tab`) about themselves. */
import type { InjectionKey } from 'vue'

export interface TabPanel {
  label: string
  /** Without one (or with 0, false or an empty text) the panel's position is its name. */
  name: unknown
  element: HTMLElement
}

export interface TabStrip {
  /** The panel belongs to the strip until the returned function is called. */
  add(panel: TabPanel): () => void
  isCurrent(panel: TabPanel): boolean
}

export const tabStripKey: InjectionKey<TabStrip> = Symbol('tab strip')
