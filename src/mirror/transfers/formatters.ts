/** How the transfer records show times, sizes and long names. */
import { twoDigits } from '@/base/common/number-texts'
import { t } from '@/base/texts'

const DAY_MS = 86_400_000

/** Days are counted in whole periods of 24 hours, not by the calendar. */
export function dateFormatter(ts: number): string {
  const date = new Date(ts)
  const time = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
  const days = Math.floor((Date.now() - ts) / DAY_MS)
  if (days > 1) return t('home.transfer-days-ago', days, time)
  return days === 1 ? t('home.transfer-yesterday', time) : time
}

/** The part that may be cut, and the part that stays: the extension and the character before its dot. */
export function splitFileName(name: string): [start: string, end: string] {
  // By code points: an emoji before the dot must stay whole.
  const characters = Array.from(name)
  const before = characters.lastIndexOf('.') - 1
  // Where letters are joined, or carry marks, the two parts would show as other letters.
  const at = /[\p{Script=Arabic}\p{Mark}]/u.test(characters[before] ?? '') ? before + 1 : before
  return at > 0 ? [characters.slice(0, at).join(''), characters.slice(at).join('')] : [name, '']
}
