/** What the pages for schedule types share: the palette, and the way from a form back to the list. */
import { useTimeoutFn } from '@vueuse/core'
import { Account } from '@/calendar/common/built-in-calendars'
import { PALETTE, type PaletteEntry } from '@/calendar/common/colors'
import type { CalendarFacts, OperationResult } from '@/calendar/common/records'
import { showToast } from '@/ui-kit/feedback/message'

/** In the session storage, while the user comes back from a form. */
export const SCROLL_KEY = 'scheduleTypeScrollTop'

const LEAVE_MS = 100
const PINK = -1137948

const NINE_COLORS: readonly PaletteEntry[] = [
  ...PALETTE.slice(0, -1),
  { color: PINK, colorIndex: 8 },
  { color: PALETTE.at(-1)!.color, colorIndex: 9 },
]

/** Their colour indexes don't mean what those of the other types do. */
export const hasOwnPalette = ({ accountName }: CalendarFacts) =>
  accountName === Account.ASSISTANT || accountName === Account.NOTES

export const paletteOf = (type: CalendarFacts) => (hasOwnPalette(type) ? NINE_COLORS : PALETTE)

export function useWayBack(switchPage: (key: string) => void) {
  let scrollTop = 0
  const { start: cancel, isPending: isLeaving } = useTimeoutFn(
    () => {
      sessionStorage.setItem(SCROLL_KEY, String(scrollTop))
      switchPage('schedule-type')
    },
    LEAVE_MS,
    { immediate: false },
  )

  /** Goes back after a success, and stays with the reason after a failure. */
  function toast({ success, message }: OperationResult, successText?: string) {
    if (success) cancel()
    if (success && successText) showToast(successText, 'success')
    if (!success && message) showToast(message)
  }

  return { cancel: () => cancel(), isLeaving, toast, keepScrollTop: (offset: number) => (scrollTop = offset) }
}
