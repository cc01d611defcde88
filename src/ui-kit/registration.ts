/**
 * `uiKitRegistration`: gives every view of a page the kit's tags, `v-autoscrollbar`, the toasts and `$confirm`. A
 * page's entry imports it before any view, so that the kit's styles come first, and runs it once, before the root view
 * is created.
 */
import './styles.css'
import { defineAsyncComponent, type App, type Component } from 'vue'
import VButton from './basics/VButton.vue'
import VEmpty from './basics/VEmpty.vue'
import VLink from './basics/VLink.vue'
import VList from './basics/VList.vue'
import VListItem from './basics/VListItem.vue'
import VListItem2 from './basics/VListItem2.vue'
import VLoading from './basics/VLoading.vue'
import VNodata from './basics/VNodata.vue'
import VSection from './basics/VSection.vue'
import VTab from './basics/VTab.vue'
import VTabPanel from './basics/VTabPanel.vue'
import VBreadcrumb from './choice/VBreadcrumb.vue'
import VCheckbox from './choice/VCheckbox.vue'
import VCheckbox2 from './choice/VCheckbox2.vue'
import VCheckboxGroup from './choice/VCheckboxGroup.vue'
import VRadio from './choice/VRadio.vue'
import VRadioGroup from './choice/VRadioGroup.vue'
import { VPopContextmenu } from './context-menu/pop-contextmenu'
import './controls/controls.css'
import { $confirm } from './dialogs/confirm'
import { $message, showToast } from './feedback/message'
import { autoscrollbar } from './helpers/autoscrollbar'
import './helpers/input-method-keys'
import SvgIcon from './icons/SvgIcon.vue'
import type { KitTags } from './tags'

type Load = () => Promise<Component | { default: Component }>

/** No first screen needs these: they are loaded when their tag first appears. */
const later = (load: Load) => defineAsyncComponent(load as () => Promise<Component>)

/** Not needed by the first screen but by most others: preloaded once it shows, so that later screens don't jump. */
const soonNeeded: Load[] = []
function soon(load: Load) {
  soonNeeded.push(load)
  return later(load)
}

const tags: Record<keyof KitTags, Component> = {
  'svg-icon': SvgIcon,
  'v-dialog': soon(() => import('./dialogs/VDialog.vue')),
  'v-popover': soon(() => import('./controls/VPopover.vue')),
  'v-slider': later(() => import('./controls/VSlider.vue')),
  'v-scrollbar': soon(async () => (await import('element-plus/es/components/scrollbar/index.mjs')).ElScrollbar),
  'v-switch': soon(() => import('./controls/VSwitch.vue')),
  'v-date-time-picker': later(() => import('./date-time/VDateTimePicker.vue')),
  'v-remind-time-picker': later(() => import('./date-time/VRemindTimePicker.vue')),
  'v-list': VList,
  'v-list-item': VListItem,
  'v-list-item2': VListItem2,
  'v-button': VButton,
  'v-section': VSection,
  'v-checkbox': VCheckbox,
  'v-checkbox2': VCheckbox2,
  'v-checkbox-group': VCheckboxGroup,
  'v-link': VLink,
  'v-select': soon(() => import('./choice/VSelect.vue')),
  'v-breadcrumb': VBreadcrumb,
  'v-tab': VTab,
  'v-tab-panel': VTabPanel,
  'v-Calendar': later(() => import('./controls/VCalendar.vue')),
  'v-drop-container': later(() => import('./files/VDropContainer.vue')),
  'v-draggable-item': later(() => import('./files/VDraggableItem.vue')),
  'v-radio': VRadio,
  'v-radio-group': VRadioGroup,
  'v-loading': VLoading,
  'v-nodata': VNodata,
  'v-message-box': soon(() => import('./dialogs/VMessageBox.vue')),
  'v-empty': VEmpty,
  'v-tooltip': soon(() => import('./controls/VTooltip.vue')),
  // The directive binds an element to its menu at once, so the menu has to be there.
  'v-pop-contextmenu': VPopContextmenu,
  'popup-wrapper': soon(() => import('./context-menu/PopupWrapper.vue')),
}

export function uiKitRegistration(app: App) {
  for (const [tag, component] of Object.entries(tags)) app.component(tag, component)
  app.directive('autoscrollbar', autoscrollbar)
  Object.assign(app.config.globalProperties, { $message, $soleMessage: showToast, $confirm })
  requestIdleCallback(() => soonNeeded.forEach((load) => void load()))
}
