/** The message that tells a mirroring program its picture filter, and the usage report about it. */
import { GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { sendGameTask } from '@/analytics/game-task'
import type { FilterChoice, FilterValue } from '@/data/common/stored-settings'
import type { Filters } from '../devices/device-values'

export type FilterMessage =
  | { type: 'noFilters'; customFilters: ''; commonFilters: '' }
  | { type: 'commonFilters'; customFilters: ''; commonFilters: FilterChoice }
  | { type: 'customFilters'; customFilters: FilterValue[]; commonFilters: '' }

/**
 * The custom filter wins if both switches are on, since it is tested first. The field of a kind
 * that isn't in use goes out as an empty string, so readers must look at `type` before they use
 * either field.
 */
export function filterMessage(filters: Filters): FilterMessage {
  const { commonFilters, customFilters, activeCommonFilter, customFilterList } = filters
  if (customFilters) return { type: 'customFilters', customFilters: customFilterList, commonFilters: '' }
  if (commonFilters) return { type: 'commonFilters', customFilters: '', commonFilters: activeCommonFilter }
  return { type: 'noFilters', customFilters: '', commonFilters: '' }
}

export function filterSetReport(message: FilterMessage) {
  sendGameTask({ eventId: EVENT.FILTER_SET_INFO, params: { setting: reportedSetting(message) } })
}

function reportedSetting({ type, commonFilters, customFilters }: FilterMessage) {
  if (type === 'customFilters') return Object.fromEntries(customFilters.map(({ label, value }) => [label, value]))
  // A common filter's value is moved up by 2, so '0' is reported as '2' and '2' as '4'. That keeps
  // '0' clear of the '1' which stands for no filter.
  return type === 'commonFilters' ? String(Number(commonFilters.value) + 2) : '1'
}
