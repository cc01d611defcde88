/**
 * Tables that the settings dialog shares with the calendar's and the account's screens: the dialog's menu, and what can
 * be chosen for the calendar. Everybody only reads them.
 */
import type { TextKey } from '@/base/texts'
import { calendarRoute } from './calendar/route-nodes'

export interface SettingsMenuRow {
  name: TextKey
  /** The page's component is registered under this name. */
  key: string
  /** The page's number in the usage reports. */
  pcNumber: number
  /** The row shows the dot of an available update. */
  redDot?: 'redDot'
  children?: SettingsMenuRow[]
  hidden?: boolean
  open?: boolean
}

export const menuList: readonly SettingsMenuRow[] = [
  { name: 'config.common-settings', key: 'common', pcNumber: 2 },
  { name: 'config.cast-settings', key: 'pcScreen', pcNumber: 1 },
  { name: 'config.audio-settings', key: 'audioSetting', pcNumber: 5 },
  { name: 'config.record-settings', key: 'screenRecord', pcNumber: 6 },
  { name: 'config.high-light-playback', key: 'highLightPlayback', pcNumber: 8 },
  { name: 'config.bg-cleanup-settings', key: 'backClear', pcNumber: 7 },
  { name: 'config.reversion-info', key: 'renew', pcNumber: 3, redDot: 'redDot' },
  { name: 'config.feedback-settings', key: 'feedback', pcNumber: 4 },
]

export interface SettingsRoute {
  /** The key of a text, or the label itself. */
  name: string
  /** Unique in the whole tree. */
  key: string
  children?: SettingsRoute[]
  /** Runs when the breadcrumb's label is clicked, in place of going there. */
  click?: () => void
  /** Closing the dialog on this sub-page goes back to the page's top. */
  isLeftOnClose?: boolean
}

/**
 * Where each page lies, for the dialog's breadcrumb. A sub-page can only be shown when it has a node here. A top node
 * without a menu row gets a line on the test page.
 */
export const routeSetting: readonly SettingsRoute[] = [
  { name: 'config.audio-settings', key: 'audioSetting' },
  { name: 'config.record-settings', key: 'screenRecord' },
  { name: 'config.high-light-playback', key: 'highLightPlayback' },
  { name: 'config.mult-screen-link', key: 'pcScreen' },
  { name: 'config.common-settings', key: 'common' },
  { name: 'config.bg-cleanup-settings', key: 'backClear' },
  { name: 'config.check-update', key: 'renew' },
  { name: 'config.feedback-settings', key: 'feedback' },
  { name: '账号与同步', key: 'account' },
  {
    name: '笔记',
    key: 'note',
    children: [
      { name: '最近删除', key: 'note-recyclebin', isLeftOnClose: true },
      { name: '笔记默认字号', key: 'note-defaultfontsize' },
    ],
  },
  calendarRoute,
]

export interface Choice<T> {
  label: string
  labelText: string
  value: T
}

/** The week's first day. */
export const weekData: readonly Choice<number>[] = [...'日一二三四五六'].map((day, value) => ({
  label: `星期${day}`,
  labelText: day,
  value,
}))

/** Hours that the calendar's week view shows: 6 to 24. */
export const hourDataList: readonly Choice<string>[] = Array.from({ length: 19 }, (_, index) => {
  const hours = String(index + 6)
  return { label: `${hours}小时`, labelText: hours, value: hours }
})

/** The calendar shown beside the Gregorian one: none, Chinese, Islamic, Thai. */
export const calendarList: readonly Choice<number>[] = ['无', '中国农历', '伊斯兰历', '泰国农历'].map(
  (label, value) => ({ label, labelText: '', value }),
)
