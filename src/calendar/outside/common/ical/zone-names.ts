/**
 * The time zone that a TZID means. Outlook writes Windows names, and other programs names of their own, which only the
 * text's VTIMEZONE explains (RFC 5545, 3.6.5).
 */
import { FixedOffsetZone, Info, type Zone } from 'luxon'
import { DAY_MS, MINUTE_MS } from '../../../common/dates.ts'
import { ruleFormat } from '../../../common/recurrence/rule.ts'
import { daysOfRule } from '../rule-days.ts'
import { instantOf, zoneOf } from '../wall-time.ts'
import { contentLines } from './content-lines.ts'
import table from './windows-zones.json' with { type: 'json' }

/** The IANA names of each Windows zone, the most typical one first. */
const WINDOWS_ZONES: Record<string, string[] | undefined> = table
const YEAR_MS = 366 * DAY_MS

/** By the clock changes: a calendar's events bring the same few definitions again and again. */
const zonesFound = new Map<string, string | undefined>()

/** The IANA name of a zone that goes by this name or by its Windows name. */
export const knownZone = (name: string) => (Info.normalizeZone(name).isValid ? name : WINDOWS_ZONES[name]?.[0])

/** The name that Microsoft's servers take for a zone. */
export function windowsZone(zone: string): string {
  // A fixed offset has such a name too: "Etc/GMT-8" for "UTC+8". The library's types lack the property.
  const { ianaName } = zoneOf(zone) as Zone & { ianaName: string }
  return Object.entries(table).find(([, names]) => names.includes(ianaName))?.[0] ?? ianaName
}

/** Returns an unknown name as it is. */
export const zoneNamed = (name: string, text: string) => knownZone(name) ?? zoneDefined(name, text) ?? name

function zoneDefined(name: string, text: string): string | undefined {
  const changes = clockChanges(name, text)
  const key = JSON.stringify(changes)
  if (!zonesFound.has(key)) zonesFound.set(key, zoneLike(changes))
  return zonesFound.get(key)
}

interface ClockChange {
  at: number
  /** Minutes ahead of UTC. */
  before: number
  after: number
}

/** The zone whose clocks change at the same times nowadays, or else on the same days. */
function zoneLike(changes: ClockChange[]): string | undefined {
  const recent = changes.filter(({ at }) => at > Date.now() - YEAR_MS)
  const typicalZones = Object.values(table).flatMap((names) => names.slice(0, 1))
  const closest = (slack: number) =>
    typicalZones.find((name) => {
      const zone = Info.normalizeZone(name)
      return recent.every(
        ({ at, before, after }) => zone.offset(at - slack - 1) === before && zone.offset(at + slack) === after,
      )
    })
  const last = changes.at(-1)
  return (recent.length && (closest(0) ?? closest(DAY_MS))) || (last && FixedOffsetZone.instance(last.after).name)
}

/** Those of the VTIMEZONE with that name, around the present year. */
function clockChanges(name: string, text: string): ClockChange[] {
  const changes: ClockChange[] = []
  let isMeant = false
  let fields: Record<string, string | undefined> = {}
  for (const line of contentLines(text)) {
    if (line.name === 'TZID') isMeant = line.value === name
    else if (line.name === 'BEGIN') fields = {}
    else if (line.name !== 'END') fields[line.name] = line.value
    else if (isMeant && /^(STANDARD|DAYLIGHT)$/.test(line.value)) changes.push(...changesOf(fields))
  }
  return changes.sort((a, b) => a.at - b.at)
}

function changesOf({ DTSTART = '', RRULE = '', ...fields }: Record<string, string | undefined>): ClockChange[] {
  const [before, after] = [minutesOf(fields.TZOFFSETFROM), minutesOf(fields.TZOFFSETTO)]
  const first = instantOf(DTSTART, 'UTC')
  const day = Math.floor(first / DAY_MS) * DAY_MS
  const last = ruleFormat(RRULE)?.UNTIL ?? Infinity
  return daysOfRule(day, RRULE, Date.now() - YEAR_MS, Date.now() + YEAR_MS)
    .map((each) => ({ at: each + first - day - before * MINUTE_MS, before, after }))
    .filter(({ at }) => at <= last)
}

/** "-0330" gives -210. */
function minutesOf(offset = ''): number {
  const [, sign, hours, minutes] = /^([+-])(\d\d)(\d\d)/.exec(offset) ?? []
  return (sign === '-' ? -1 : 1) * (60 * Number(hours ?? 0) + Number(minutes ?? 0))
}
