/** What the kit gives to every template, for the type checker: a template that misuses it doesn't compile. */
import type { ElScrollbar } from 'element-plus/es/components/scrollbar/index.mjs'

/**
 * The keys are also the contract for `registration.ts`, whose table is a `Record` over them: a tag
 * that is added or removed here has to change there too, or the program doesn't compile. The
 * component behind a tag isn't compared, since the table accepts any `Component`; the two have to
 * be kept in step by hand. Each `typeof import(...)` is a type only and vanishes from the built
 * code, so naming a component here doesn't load it early.
 */
export interface KitTags {
  'svg-icon': typeof import('./icons/SvgIcon.vue').default
  'v-dialog': typeof import('./dialogs/VDialog.vue').default
  'v-popover': typeof import('./controls/VPopover.vue').default
  'v-slider': typeof import('./controls/VSlider.vue').default
  'v-scrollbar': typeof ElScrollbar
  'v-switch': typeof import('./controls/VSwitch.vue').default
  'v-date-time-picker': typeof import('./date-time/VDateTimePicker.vue').default
  'v-remind-time-picker': typeof import('./date-time/VRemindTimePicker.vue').default
  'v-list': typeof import('./basics/VList.vue').default
  'v-list-item': typeof import('./basics/VListItem.vue').default
  'v-list-item2': typeof import('./basics/VListItem2.vue').default
  'v-button': typeof import('./basics/VButton.vue').default
  'v-section': typeof import('./basics/VSection.vue').default
  'v-checkbox': typeof import('./choice/VCheckbox.vue').default
  'v-checkbox2': typeof import('./choice/VCheckbox2.vue').default
  'v-checkbox-group': typeof import('./choice/VCheckboxGroup.vue').default
  'v-link': typeof import('./basics/VLink.vue').default
  'v-select': typeof import('./choice/VSelect.vue').default
  'v-breadcrumb': typeof import('./choice/VBreadcrumb.vue').default
  'v-tab': typeof import('./basics/VTab.vue').default
  'v-tab-panel': typeof import('./basics/VTabPanel.vue').default
  'v-Calendar': typeof import('./controls/VCalendar.vue').default
  'v-drop-container': typeof import('./files/VDropContainer.vue').default
  'v-draggable-item': typeof import('./files/VDraggableItem.vue').default
  'v-radio': typeof import('./choice/VRadio.vue').default
  'v-radio-group': typeof import('./choice/VRadioGroup.vue').default
  'v-loading': typeof import('./basics/VLoading.vue').default
  'v-nodata': typeof import('./basics/VNodata.vue').default
  'v-message-box': typeof import('./dialogs/VMessageBox.vue').default
  'v-empty': typeof import('./basics/VEmpty.vue').default
  'v-tooltip': typeof import('./controls/VTooltip.vue').default
  'v-pop-contextmenu': typeof import('./context-menu/VContextmenu.vue').default
  'popup-wrapper': typeof import('./context-menu/PopupWrapper.vue').default
}

/**
 * Adds to Vue's own types instead of replacing them, which works because the import above makes
 * this file a module.
 */
declare module 'vue' {
  // Empty on purpose: an interface merges into Vue's, and `extends` brings in the tags.
  interface GlobalComponents extends KitTags {}
  // What `uiKitRegistration` assigns to `globalProperties`. A name that is missing there would
  // still compile here and be undefined in the template.
  interface ComponentCustomProperties {
    $message: typeof import('./feedback/message').$message
    /**
     * The template's name differs from the function's: `$soleMessage` is `showToast`.
     */
    $soleMessage: typeof import('./feedback/message').showToast
    $confirm: typeof import('./dialogs/confirm').$confirm
  }
  interface GlobalDirectives {
    /**
     * Template checking looks a directive up with a leading v in camel case; it is registered as
     * plain "autoscrollbar".
     */
    vAutoscrollbar: typeof import('./helpers/autoscrollbar').autoscrollbar
  }
}
