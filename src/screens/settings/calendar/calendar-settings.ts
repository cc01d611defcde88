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

/** For the container. */
export async function saveCalendarSettings(settings: AppInfo) {
  unsaved.value = settings
  await useCommonStore().changeSettings(settings)
  if (unsaved.value === settings) forgetUnsaved()
}

/** A change that couldn't be saved stays on the controls until this is called. */
export const forgetUnsaved = () => (unsaved.value = undefined)
