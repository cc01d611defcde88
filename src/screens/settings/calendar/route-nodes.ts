/** The calendar's branch of `routeSetting`. Each node lies under the page that leads to it: the breadcrumb is the way back. */
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { SettingsRoute } from '../settings-tables'
import { openedAccount } from './accounts/opened-account'

const node = (name: string, key: string, ...children: SettingsRoute[]): SettingsRoute => ({ name, key, children })

export const calendarRoute = node(
  '日历',
  'calendar',
  node(
    '日程导入与管理',
    'account-index',
    {
      ...node('本地日程类型', 'schedule-type', node('添加类型', 'calendar-add'), node('编辑类型', 'calendar-edit')),
      isLeftOnClose: true,
    },
    {
      get name() {
        return openedAccount().title ?? '日程详情'
      },
      key: 'account-detail',
      children: [node('账号信息', 'account-info'), node('日程类型', 'account-type', node('编辑类型', 'account-edit'))],
    },
    node('邮箱账号', 'account-email'),
    node('CalDAV账号', 'account-caldav'),
    node('使用帮助', 'useHelp', node('使用帮助', 'UseHelpPage')),
  ),
  node('时区优先', 'time-zone'),
  {
    ...node('默认提醒时间', 'calendar-time', node('提醒时间', 'calendar-reminder')),
    // The reminder's page saves its time, and then comes back by itself.
    click: () => eventBus.emit(EVENT_BUS_ENUM.CALENDAR_REMINDER_TO_TIME),
  },
)
