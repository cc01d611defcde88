/** A short Chinese text for a time: today, tomorrow, a day of this year, or a full date. */
import dayjs from 'dayjs'
import { useCommonStore } from './common-store'

export function formatRecentTime(time: number): string {
  if (!time) return ''
  const then = dayjs(time)
  const now = dayjs()
  const clock = `${useCommonStore().hour12 ? hour12(then) : then.format('HH')}:${then.format('mm')}`
  if (then.year() !== now.year()) return `${then.format('YYYY年M月D日')}  ${clock}`
  if (then.isSame(now, 'day')) return `今天  ${clock}`
  if (then.isSame(now.add(1, 'day'), 'day')) return `明天  ${clock}`
  return `${then.format('M月D日')}  ${clock}`
}

function hour12(time: dayjs.Dayjs): string {
  const hour = time.hour()
  return hour > 11 ? `下午  ${hour - 12}` : `上午${hour}`
}
