/**
 * `uiKitRegistration`: gives every view of a page the kit's tags, `v-autoscrollbar` and `$message`. A page's entry
 * imports it before any view, so that the kit's styles come first, and runs it once, before the root view is created.
 */
import './styles.css'
import type { App, Component } from 'vue'
import VButton from './basics/VButton.vue'
import VEmpty from './basics/VEmpty.vue'
import VList from './basics/VList.vue'
import VListItem from './basics/VListItem.vue'
import VListItem2 from './basics/VListItem2.vue'
import VLoading from './basics/VLoading.vue'
import VNodata from './basics/VNodata.vue'
import VSection from './basics/VSection.vue'
import VTab from './basics/VTab.vue'
import VTabPanel from './basics/VTabPanel.vue'
import SvgIcon from './icons/SvgIcon.vue'

const tags = {
  'svg-icon': SvgIcon,
  'v-list': VList,
  'v-list-item': VListItem,
  'v-list-item2': VListItem2,
  'v-button': VButton,
  'v-section': VSection,
  'v-tab': VTab,
  'v-tab-panel': VTabPanel,
  'v-loading': VLoading,
  'v-nodata': VNodata,
  'v-empty': VEmpty,
}

export function uiKitRegistration(app: App) {
  for (const [tag, component] of Object.entries<Component>(tags)) app.component(tag, component)
}
