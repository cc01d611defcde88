/**
 * The calendar's sub-pages by the keys of their route nodes. None may be loaded lazily: a page hands the next one its
 * input over the bus right after the switch, and that must be listening by then.
 */
import type { Component } from 'vue'
import AccountCaldav from './accounts/AccountCaldav.vue'
import AccountDetail from './accounts/AccountDetail.vue'
import AccountEdit from './accounts/AccountEdit.vue'
import AccountEmail from './accounts/AccountEmail.vue'
import AccountIndex from './accounts/AccountIndex.vue'
import AccountInfo from './accounts/AccountInfo.vue'
import AccountType from './accounts/AccountType.vue'
import UseHelp from './help/UseHelp.vue'
import UseHelpPage from './help/UseHelpPage.vue'
import CalendarReminder from './reminders/CalendarReminder.vue'
import CalendarTime from './reminders/CalendarTime.vue'
import TimeZone from './TimeZone.vue'
import CalendarAdd from './types/CalendarAdd.vue'
import CalendarEdit from './types/CalendarEdit.vue'
import ScheduleType from './types/ScheduleType.vue'

export const subPages: Record<string, Component | undefined> = {
  'account-index': AccountIndex,
  'account-detail': AccountDetail,
  'account-info': AccountInfo,
  'account-type': AccountType,
  'account-edit': AccountEdit,
  'account-email': AccountEmail,
  'account-caldav': AccountCaldav,
  useHelp: UseHelp,
  UseHelpPage,
  'schedule-type': ScheduleType,
  'calendar-add': CalendarAdd,
  'calendar-edit': CalendarEdit,
  'time-zone': TimeZone,
  'calendar-time': CalendarTime,
  'calendar-reminder': CalendarReminder,
}
