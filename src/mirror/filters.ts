/**
 * The image filters of the mirrored picture: which there are, which one a device has, and the message that tells its
 * mirroring program. Labels are in the current language, and each call returns new objects.
 */
import { Storage } from '@/base/common/storage'
import { t } from '@/base/texts'
import { getDeviceSetting } from '@/connection/device/device-settings'
import type { FilterChoice, FilterValue } from '@/data/common/stored-settings'

/** The presets. The first one is the default. */
export const commonFilterList = (): FilterChoice[] => [
  defaultCommonFilter(),
  { label: t('config.filter-old-movie'), value: '0', name: 'old-movie' },
  { label: t('config.filter-highlight'), value: '1', name: 'lightness' },
  { label: t('config.filter-soft'), value: '2', name: 'soft' },
  { label: t('config.filter-bright'), value: '3', name: 'bright' },
]

const defaultCommonFilter = (): FilterChoice => ({
  label: t('config.filter-classics-movie'),
  value: '4',
  name: 'classics-movie',
})

/** The custom filter's four values as they are before the user has moved one. */
export const defaultCustomFilterList = (): FilterValue[] =>
  (['hue', 'saturation', 'contrast', 'brightness'] as const).map((title) => ({
    label: t(`config.filter-${title}`),
    value: 0,
    title,
  }))

export interface Filters {
  commonFilters: boolean
  customFilters: boolean
  activeCommonFilter: FilterChoice
  customFilterList: FilterValue[]
}

/** A stored value of another type counts as absent. */
export function storedFilters(deviceId: string | undefined): Filters {
  const choices = [getDeviceSetting(deviceId, 'activeCommonFilterStorage'), Storage.getItem('activeCommonFilter')]
  const lists = [getDeviceSetting(deviceId, 'customFilterListStorage'), Storage.getItem('customFilterList')]
  return {
    commonFilters: getDeviceSetting(deviceId, 'commonFiltersStorage') !== false,
    customFilters: getDeviceSetting(deviceId, 'customFiltersStorage') === true,
    activeCommonFilter: choices.find(isFilterChoice) ?? defaultCommonFilter(),
    customFilterList: lists.find(isFilterList) ?? defaultCustomFilterList(),
  }
}

export function isFilterChoice(value: unknown): value is FilterChoice {
  return typeof (value as Partial<FilterChoice> | undefined)?.value === 'string'
}

function isFilterList(list: unknown): list is FilterValue[] {
  return Array.isArray(list) && list.length === 4 && list.every((item) => typeof item?.value === 'number')
}

export type FilterMessage =
  | { type: 'noFilters'; customFilters: ''; commonFilters: '' }
  | { type: 'commonFilters'; customFilters: ''; commonFilters: FilterChoice }
  | { type: 'customFilters'; customFilters: FilterValue[]; commonFilters: '' }

export function filterMessage(filters: Filters): FilterMessage {
  const { commonFilters, customFilters, activeCommonFilter, customFilterList } = filters
  if (customFilters) return { type: 'customFilters', customFilters: customFilterList, commonFilters: '' }
  if (commonFilters) return { type: 'commonFilters', customFilters: '', commonFilters: activeCommonFilter }
  return { type: 'noFilters', customFilters: '', commonFilters: '' }
}
