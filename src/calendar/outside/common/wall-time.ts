/** Converts between instants and the dates and clock times that providers write. An unknown zone counts as UTC. */
import { DateTime, FixedOffsetZone, Info, type Zone } from 'luxon'

export function zoneOf(name: string): Zone {
  const zone = Info.normalizeZone(name.replace(/^GMT(?=[+-])/, 'UTC'))
  return zone.isValid ? zone : FixedOffsetZone.utcInstance
}

/** "2023-01-05T09:00:00" in the zone; without one, in the computer's own. */
export function wallTime(instant: number, zone?: string): string {
  const time = DateTime.fromMillis(instant, { zone: zone ? zoneOf(zone) : 'system' })
  return time.toISO({ includeOffset: false })?.slice(0, 19) ?? ''
}

/** "2023-01-05" */
export const utcDate = (instant: number) => wallTime(instant, 'UTC').slice(0, 10)

/** "2023-01-05T09:00:00+08:00" gives "20230105T090000", "2023-01-05" gives "20230105". */
export const basicForm = (extended = '') => extended.replace(/[-:]/g, '').slice(0, 15)

/** Reads "20230105T090000" or "20230105". NaN for anything else. */
export function instantOf(basic: string, zone: string): number {
  const found = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)?)?/.exec(basic)
  if (!found) return NaN
  const [year, month, day, hour, minute, second] = found.slice(1).map((digits = '0') => Number(digits))
  return DateTime.fromObject({ year, month, day, hour, minute, second }, { zone: zoneOf(zone) }).toMillis()
}
