/** What the calendar's sub-pages tell their container and each other. */
import type { ListedCalendar } from '@/calendar/common/calendar-titles'
import type { OutsideCalendar } from '@/calendar/outside/common/records'
import type { AppInfo } from '@/data/common/app-info'
import type { ReminderKind } from './reminders/day-reminders'

/** A page's key; or its key as `name`, with the breadcrumb's last label as `key` or `reminderName`. */
export type PageRequest = string | { name: string; key?: string; type?: string; reminderName?: string }

export interface PageEmits {
  switchPage: [request: PageRequest]
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** All settings, with the changed one replaced. */
    [EVENT_BUS_ENUM.UPDATE_CALENDAR_APP_INFO]: (settings: AppInfo) => void
    /** For the page that adds a type: the types whose colours are in use, and where the list was scrolled to. */
    [EVENT_BUS_ENUM.ADD_CALEN]: (types: ListedCalendar[], scrollTop: number) => void
    [EVENT_BUS_ENUM.EDIT_CALEN]: (calendar: ListedCalendar | OutsideCalendar, scrollTop?: number) => void
    [EVENT_BUS_ENUM.REMINDER_TIME]: (kind: ReminderKind | '') => void
    /** The last word of the help page's address. */
    helpPage: (pathWord: string) => void
  }
}
