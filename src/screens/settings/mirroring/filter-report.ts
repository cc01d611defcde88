/** The usage report about a device's picture filter. */
import { GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { sendGameTask } from '@/analytics/game-task'
import type { FilterMessage } from '@/mirror/filters'

export function filterSetReport(message: FilterMessage) {
  sendGameTask({ eventId: EVENT.FILTER_SET_INFO, params: { setting: reportedSetting(message) } })
}

function reportedSetting({ type, commonFilters, customFilters }: FilterMessage) {
  // `setting` is an object from label to value here, but a string in the other two cases.
  if (type === 'customFilters') return Object.fromEntries(customFilters.map(({ label, value }) => [label, value]))
  // '1' says that no filter is on; a common filter with value '0' becomes '2'.
  return type === 'commonFilters' ? String(Number(commonFilters.value) + 2) : '1'
}
