/** How the user reads clocks and calendars, as the pickers need it. */
import { useCommonStore } from '@/state/common-store'

/** 1 Monday to 7 Sunday. */
export function firstDayOfWeek(): number {
  return Number(useCommonStore().appInfo.calendarWeekStartDate) || 7
}

/** "09", or "09 AM" where the clock has twelve hours. */
export function hourText(hour: number): string {
  if (!useCommonStore().hour12) return minuteText(hour)
  return `${minuteText(hour % 12 || 12)} ${hour < 12 ? 'AM' : 'PM'}`
}

export const minuteText = (minute: number) => String(minute).padStart(2, '0')
