/** Reads the dates that cameras write into pictures and videos. */
import dayjs from 'dayjs'

const NAMES_ITS_ZONE = /(Z|[+-]\d\d:?\d\d)$/

/** A video's tagged date, which is in UTC unless it says otherwise, as local time. */
export function timeZoneFormat(text?: string): string {
  if (!text) return ''
  // MediaInfoLib has written the word in front and behind, and joins the dates of several tags with " / ".
  const date = text.split(' / ')[0]!.replace('UTC', '').trim().replace(' ', 'T')
  const instant = dayjs(new Date(date.includes('T') && !NAMES_ITS_ZONE.test(date) ? `${date}Z` : date))
  return instant.isValid() ? instant.format('YYYY-MM-DD HH:mm:ss') : ''
}

/** A local time such as EXIF's "2023:05:01 10:11:12" in milliseconds; 0 when it can't be read. */
export function mediaTiemFormat(text?: string): number {
  if (!text) return 0
  if (/[a-z]/i.test(text)) return new Date(text).setMilliseconds(0) || 0
  const [date = '', time] = text.split(' ')
  return new Date(`${date.replaceAll(':', '-')}T${time}`).getTime() || 0
}
