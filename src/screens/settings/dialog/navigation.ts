/** Which page the settings dialog shows, and the way to it. */
import { computed, ref, shallowRef } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM, type SettingsPageLink } from '@/base/event-bus'
import type { SettingsRoute } from '../settings-tables'
import { useBusEvent } from '@/base/listeners'
import { findCurrentRouter, findCurrentRouterByName, getRouterFullPath } from '../routes'

/** For the first page, and for whoever asks for a page without naming it. */
const OWN_NAMES: Record<string, string | undefined> = {
  audioSetting: 'config.audio-settings',
  pcScreen: 'config.cast-settings',
  feedback: 'config.feedback-settings',
  note: '笔记',
  sync: '同步设置',
  common: 'config.common-settings',
  account: '账号与同步',
  renew: 'config.reversion-info',
}

export const ownEntry = (key: string): SettingsPageLink => ({ name: OWN_NAMES[key] ?? '', key })

export function useNavigation() {
  const currentKey = ref('')
  const currentRoute = shallowRef<SettingsRoute[]>([])
  const currentFullPath = computed(() => getRouterFullPath(currentRoute.value))

  function openPage(entry: SettingsPageLink, isForced = false) {
    const route = findCurrentRouter(entry)
    currentKey.value = (route.length > 2 && route[1]!.key) || entry.key
    showRoute(entry.name ? entry : ownEntry(entry.key))
    if (isForced || entry.active) eventBus.emit(EVENT_BUS_ENUM.SET_MENU_CHANGE, { ...entry, active: false })
  }

  /** The page stays: it learns of the route by its prop. */
  function showRoute(entry: Partial<SettingsPageLink>) {
    currentRoute.value = findCurrentRouter(entry)
    if (!isWeb && entry.pcNumber) void reportPage(entry.pcNumber)
  }

  function leavePassingPage() {
    const shown = currentRoute.value.at(-1)
    if (shown && findCurrentRouterByName(shown.key).isLeftOnClose) showRoute(currentRoute.value[0]!)
  }

  useBusEvent(EVENT_BUS_ENUM.SWITCH_PAGE, showRoute)
  useBusEvent(EVENT_BUS_ENUM.SWITCH_MENU_PAGE, (entry) => openPage(entry))
  useBusEvent(EVENT_BUS_ENUM.CLOSE_SETUP_DIALOG, leavePassingPage)
  openPage(ownEntry(isWeb ? 'account' : 'common'))

  return { currentKey, currentRoute, currentFullPath, openPage, showRoute }
}

/** The catalogue of events is no part of the first screen. */
async function reportPage(pages: number) {
  const { COMMON_DATA_ANALYTICS_SINGLE_EVENT } = await import('@/analytics/events/common')
  sendTask({ eventId: COMMON_DATA_ANALYTICS_SINGLE_EVENT.PC_SETUP_PAGE_NAME, params: { pages } })
}
