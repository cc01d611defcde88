/*
 * Turns stored iCalendar text into events with `eventsOfRow`, expands them through `getChilds`
 * with `startsInOwnZone`, and compares the starts in UTC. Each case runs under four zones of the
 * computer and expects the same hours, so only the event's own zone may decide them.
 */
import { afterAll, describe, expect, test, vi } from 'vitest'
import { getChilds } from '../../common/occurrences'
import { startsInOwnZone } from './own-zone'
import type { OutsideCalendar } from './records'
import { eventsOfRow } from './stored-content'

afterAll(() => void vi.unstubAllEnvs())

/**
 * The test wraps these lines in BEGIN:VEVENT and END:VEVENT, so the inner pair ends the series and
 * opens its cancelled occurrence. RECURRENCE-ID names the start to exclude, 08:00, not DTSTART's
 * 09:00.
 */
const CANCELLED = [
  'UID:a',
  'DTSTART:20270301T080000Z',
  'RRULE:FREQ=DAILY;COUNT=2',
  'END:VEVENT',
  'BEGIN:VEVENT',
  'UID:a',
]
  .concat('DTSTART:20270302T090000Z', 'RECURRENCE-ID:20270302T080000Z', 'STATUS:CANCELLED')
  .join('\n')

/**
 * `id` brings its own ";" or ":", since parameters may come before the value. 23:00 UTC on 1 March
 * is midnight of 2 March in Paris.
 */
const dayGivenATime = (id: string) =>
  ['UID:a', 'DTSTART;VALUE=DATE:20270301', 'RRULE:FREQ=DAILY;COUNT=2', 'END:VEVENT', 'BEGIN:VEVENT', 'UID:a']
    .concat('DTSTART;TZID=Europe/Paris:20270302T100000', `RECURRENCE-ID${id}`)
    .join('\n')

describe.each(['Asia/Shanghai', 'America/Los_Angeles', 'Europe/Paris', 'Pacific/Kiritimati'])(
  'on a computer in %s',
  (zone) => {
    // 08:00 in Paris is 07:00 UTC on 22 March but 06:00 from 28 March on. The excluded 29 March
    // still uses up one of COUNT=3.
    test.each([
      [
        'an exclusion holds after the clocks have changed',
        'DTSTART;TZID=Europe/Paris:20270322T080000\nRRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=3\nEXDATE;TZID=Europe/Paris:20270329T080000',
        ['03-22T07', '04-05T06'],
      ],
      [
        "weekdays are the event's own, up to the very end",
        'DTSTART;TZID=America/New_York:20270301T200000\nRRULE:FREQ=WEEKLY;UNTIL=20270309T010000Z;BYDAY=MO,WE',
        ['03-02T01', '03-04T01', '03-09T01'],
      ],
      [
        'a whole day keeps its date',
        'DTSTART;VALUE=DATE:20200101\nRRULE:FREQ=MONTHLY;BYMONTHDAY=1',
        ['03-01T00', '04-01T00'],
      ],
      [
        'a whole day stays excluded, also when it is named by its midnight',
        'DTSTART;VALUE=DATE:20270301\nRRULE:FREQ=DAILY;COUNT=3\nEXDATE;TZID=Europe/Paris:20270302T000000',
        ['03-01T00', '03-03T00'],
      ],
      ['a cancelled occurrence is gone', CANCELLED, ['03-01T08']],
      ['a whole day that was given a time shows once', dayGivenATime(';VALUE=DATE:20270302'), ['03-02T09', '03-01T00']],
      [
        'the same, named by its midnight',
        dayGivenATime(';TZID=Europe/Paris:20270302T000000'),
        ['03-02T09', '03-01T00'],
      ],
      ['the same, in UTC', dayGivenATime(':20270301T230000Z'), ['03-02T09', '03-01T00']],
    ])('%s', (_, lines, expected) => {
      vi.stubEnv('TZ', zone)
      const row = { localId: 'a', accountURL: 'c', content: `BEGIN:VEVENT\n${lines}\nEND:VEVENT` }
      const events = eventsOfRow(row, { source: 'caldav' } as OutsideCalendar)
      const shown = getChilds(events, Date.parse('2027-03-01'), Date.parse('2027-04-30'), startsInOwnZone)
      expect(shown.map(({ dtStart }) => new Date(dtStart).toISOString().slice(5, 13))).toEqual(expected)
    })
  },
)
