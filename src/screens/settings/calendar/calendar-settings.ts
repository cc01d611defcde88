/** The account's settings as the calendar's pages show and change them. */
import { computed, shallowRef } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { AppInfo } from '@/data/common/app-info'
import { useCommonStore } from '@/state/common-store'

const unsaved = shallowRef<AppInfo>()

/** Includes what is still being saved, so that a second change doesn't undo the first. */
export const calendarSettings = computed(() => unsaved.value ?? useCommonStore().appInfo)

/** For the sub-pages: asks the container to save. */
export function changeAppInfo(changes: AppInfo) {
  eventBus.emit(EVENT_BUS_ENUM.UPDATE_CALENDAR_APP_INFO, { ...calendarSettings.value, ...changes })
}

/** For the container. A change that couldn't be saved goes from the controls. */
export async function saveCalendarSettings(settings: AppInfo) {
  unsaved.value = settings
  try {
    await useCommonStore().changeSettings(settings)
  } finally {
    if (unsaved.value === settings) forgetUnsaved()
  }
}

/** What is still being saved may be another account's. */
export const forgetUnsaved = () => (unsaved.value = undefined)
