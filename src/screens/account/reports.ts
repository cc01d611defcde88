/** The usage reports of the account's screens. */
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events/common'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { deepCopy } from '@/base/deep-copy'
import type { AppInfo } from '@/data/common/app-info'
import { useCommonStore } from '@/state/common-store'

type EventName = keyof typeof EVENT
type Params = Record<string, unknown>

/** Sends the event of this build, if it has one. */
export function report(names: { pc?: EventName; web?: EventName }, params: Params) {
  const name = isWeb ? names.web : names.pc
  if (name) sendTask({ eventId: EVENT[name], params })
}

/** A button of the account's header or page, by its number in each build. */
export function reportButton({ pc, web }: { pc?: number; web?: number }) {
  const button = isWeb ? web : pc
  if (button) report({ pc: 'PC_SETTINGS_ACCOUNT_PAGE_BTN', web: 'WEB_SETTINGS_ACCOUNT_PAGE_BTN' }, { button })
}

/** Reports a full cloud space. A failure to read the space is only logged. */
export async function getStorageDetailNew() {
  try {
    const { albumApi } = await import('@/album/album-api')
    const space = await albumApi.storageDetailNew(deepCopy(useCommonStore().userInfo))
    if (space?.available === 0) report({ pc: 'PC_SHOW_SPACE_IS_FULL', web: 'WEB_SHOW_SPACE_IS_FULL' }, { exposure: 1 })
  } catch (error) {
    commonLog(`storageDetailNew failed: ${errorText(error)}`)
  }
}

/** Reports how the question of a logout was answered, with the account's settings. */
export async function sendLogOutData(button: number) {
  const settings = useCommonStore().appInfo
  const { vireZuzaOn, calendarSyncOn, infoSyncOn, albumSyncOn, noteSortType, noteIncomplete } = settings
  const ofBuild = isWeb
    ? { notes: pairs({ sort: noteSortType || 1, hide: noteIncomplete ? 1 : 0 }) }
    : {
        account: pairs({ note: vireZuzaOn, calendar: calendarSyncOn, inf_flow: infoSyncOn, photo: albumSyncOn }),
        notes: pairs({ sort: noteSortType, hide: noteIncomplete }),
      }
  const names = { pc: 'PC_EXIT_ACCOUNT_AND_MODULE_SETTINGS', web: 'WEB_EXIT_ACCOUNT_AND_MODULE_SETTINGS' } as const
  report(names, { button, ...ofBuild, calendar: await calendarSettings(settings) })
}

async function calendarSettings(settings: AppInfo): Promise<string> {
  const [{ queryCalendars }, { weekData, calendarList }] = await Promise.all([
    import('@/calendar/cache/queries'),
    import('../settings/settings-tables'),
  ])
  const reminders = [settings.fullDaySchedule, settings.birthday, settings.countdownDay, settings.commemorationDay]
  return pairs({
    schedule_type: queryCalendars().data.map(({ displayName }) => displayName),
    start_week: weekData.find(({ value }) => value === settings.calendarWeekStartDate)?.label,
    other_calendars: calendarList.find(({ value }) => value === settings.otherCalendar)?.label,
    time_priority: settings.timeZoneOn ? settings.timeZoneType : 0,
    show_week: settings.calendarWeekOn,
    remind_time: reminders.map(reminderText),
  })
}

/** Empty for a reminder that was never set. */
function reminderText(json = ''): string {
  try {
    const { calendarLabel = '', desc = '' } = JSON.parse(json)
    return `${calendarLabel}#${desc}`
  } catch {
    return ''
  }
}

const pairs = (values: Params) =>
  Object.entries(values)
    .map(([name, value]) => `${name}:${value ?? ''}`)
    .join('&')
