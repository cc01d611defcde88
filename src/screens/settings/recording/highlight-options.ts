/** The two things that can be chosen about highlights: how long one is, and how many can be marked. */
import { Storage } from '@/base/common/storage'
import { t } from '@/base/texts'

const TimeMap = { 1: 5, 2: 10, 3: 15, 4: 20 }
const LimitMap = { 1: 2, 2: 3, 3: 4, 4: 5 }

export const HIGHLIGHT_CHOICES = {
  time: {
    key: 'highLightPlaybackTime',
    title: 'config.high-light-time-title',
    label: 'config.count-miao',
    numbers: TimeMap,
    whenAbsent: '3',
  },
  limit: {
    key: 'highLightPlaybackLimit',
    title: 'config.high-light-limit-title',
    label: 'config.count-ge',
    numbers: LimitMap,
    whenAbsent: '4',
  },
} as const

export type HighlightChoice = (typeof HIGHLIGHT_CHOICES)[keyof typeof HIGHLIGHT_CHOICES]

/** Labelled in the current language. */
export function optionsOf({ label, numbers }: HighlightChoice) {
  return Object.entries(numbers).map(([value, number]) => ({ label: t(label, number), value }))
}

/** Only the stored value counts here: the stored label is in the language of the day of the choice. */
export function chosenOption(choice: HighlightChoice) {
  const optionFor = (wanted: unknown) => optionsOf(choice).find(({ value }) => value === wanted)
  return optionFor(Storage.getItem(choice.key)?.value) ?? optionFor(choice.whenAbsent)!
}
