/** Reads the settings that each device has for itself, with their defaults. A value of another type counts as absent. */
import { Storage } from '@/base/common/storage'
import { getDeviceSetting } from '@/connection/device/device-settings'
import type { FilterChoice, FilterValue } from '@/data/common/stored-settings'
import { defaultCommonFilter, defaultCustomFilterList } from '@/mirror/filters'
import { oneOf } from '../stored'

/** Where the mirrored sound plays. */
export enum AudioOutput {
  COMPUTER = '0',
  PHONE = '1',
  BOTH = '2',
}

export interface Filters {
  commonFilters: boolean
  customFilters: boolean
  activeCommonFilter: FilterChoice
  customFilterList: FilterValue[]
}

export function storedAudio(deviceId: string | undefined) {
  const output = getDeviceSetting(deviceId, 'no_audioStorage')
  // The last character alone decides: '1' and 'no_audio:1' both give PHONE. An empty string has no
  // last character and ends, like a missing value, at COMPUTER.
  const digit = typeof output === 'string' ? output.at(-1) : undefined
  return {
    no_audio: oneOf(Object.values(AudioOutput), digit) ?? AudioOutput.COMPUTER,
    audioSplitter: getDeviceSetting(deviceId, 'audioSplitterStorage') === true,
  }
}

/**
 * Both lists are in order of preference: the device's own value, then the one in `Storage`, then
 * the default. The first that passes its check wins, so a malformed value of the device falls
 * through to the next. The two switches have no such second source: the common filters are on
 * unless `false` is stored, the custom ones off unless `true` is.
 */
export function storedFilters(deviceId: string | undefined, read: typeof getDeviceSetting = getDeviceSetting): Filters {
  const choices = [read(deviceId, 'activeCommonFilterStorage'), Storage.getItem('activeCommonFilter')]
  const lists = [read(deviceId, 'customFilterListStorage'), Storage.getItem('customFilterList')]
  return {
    commonFilters: read(deviceId, 'commonFiltersStorage') !== false,
    customFilters: read(deviceId, 'customFiltersStorage') === true,
    activeCommonFilter: choices.find(isFilterChoice) ?? defaultCommonFilter(),
    customFilterList: lists.find(isFilterList) ?? defaultCustomFilterList(),
  }
}

/**
 * Only `value` is checked, so other fields may still be absent. Null and undefined give false
 * instead of throwing.
 */
export function isFilterChoice(value: unknown): value is FilterChoice {
  return typeof (value as Partial<FilterChoice> | undefined)?.value === 'string'
}

/**
 * One bad item rejects the whole list, and so does any length but four.
 */
function isFilterList(list: unknown): list is FilterValue[] {
  return Array.isArray(list) && list.length === 4 && list.every((item) => typeof item?.value === 'number')
}
