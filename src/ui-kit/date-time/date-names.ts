/**
 * The words around a calendar in the page's language: weekdays over the day grid, and what screen readers are told.
 * The browser knows them, so the language packs needn't.
 */
import { computed } from 'vue'
import { locale } from '@/base/texts'

export type FieldName = 'year' | 'month' | 'date' | 'hour' | 'minute'

const language = computed(() => locale.value.replaceAll('_', '-'))

/** Seven short names from the week's first day on: 1 is Monday, 7 Sunday. */
export function weekdayNames(firstDayOfWeek: number): string[] {
  // In these languages the short names are as long as the full ones, so the narrow ones are used.
  const weekday = /^(zh|ar|th)/.test(language.value) ? 'narrow' : 'short'
  const { format } = new Intl.DateTimeFormat(language.value, { weekday })
  return Array.from({ length: 7 }, (_, column) => format(new Date(2024, 0, firstDayOfWeek + column)))
}

/** As short as the month list needs it. Chinese writes out the number, also in Taiwan, where the browser doesn't. */
export function monthName(month: number): string {
  const isChinese = language.value.startsWith('zh')
  const { format } = new Intl.DateTimeFormat(isChinese ? 'zh-CN' : language.value, {
    month: isChinese ? 'long' : 'short',
  })
  return format(new Date(2024, month - 1))
}

export const dayDescriber = computed(() => new Intl.DateTimeFormat(language.value, { dateStyle: 'full' }).format)

export function fieldLabel(field: FieldName): string {
  const name = field === 'date' ? 'day' : field
  return new Intl.DisplayNames(language.value, { type: 'dateTimeField' }).of(name) ?? name
}

/** "next month", "10 years ago". */
export function stepLabel(steps: number, unit: 'month' | 'year'): string {
  return new Intl.RelativeTimeFormat(language.value, { numeric: 'auto' }).format(steps, unit)
}
