/** The image filters of the mirrored picture, labelled in the current language. Each call returns new objects. */
import { t } from '@/base/texts'
import type { FilterChoice, FilterValue } from '@/data/common/stored-settings'

/** The presets. The first one is the default. */
export const commonFilterList = (): FilterChoice[] => [
  defaultCommonFilter(),
  { label: t('config.filter-old-movie'), value: '0', name: 'old-movie' },
  { label: t('config.filter-highlight'), value: '1', name: 'lightness' },
  { label: t('config.filter-soft'), value: '2', name: 'soft' },
  { label: t('config.filter-bright'), value: '3', name: 'bright' },
]

export const defaultCommonFilter = (): FilterChoice => ({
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
