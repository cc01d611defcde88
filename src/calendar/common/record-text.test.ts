/*
 * Pins down the text in which events travel and the fingerprint of their content, against fixed
 * strings and Node's own MD5. Some expected values depend on local dates, so the zone is set
 * before any test runs. The event tests build small plain objects around one shared start.
 */
import { createHash } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { baseCalendars } from './base-calendars'
import { getContentHash } from './content-hash'
import { md5 } from './md5'
import { getModuleData } from './record-text'

vi.stubEnv('TZ', 'Asia/Shanghai')

const realMd5 = (text: string) => createHash('md5').update(text).digest('hex')
/**
 * Noon in Shanghai on 17 September 2024, the 15th of the eighth lunar month. The lunar fingerprint
 * below therefore contains noon on 15 August.
 */
const START = Date.UTC(2024, 8, 17, 4)
const HOUR = 3_600_000

test('MD5 agrees with the system around every block border', () => {
  // With the three UTF-8 bytes of 日 the inputs run from 3 to 142 bytes, across the padding borders
  // at 56 and 120 and the block ends at 64 and 128.
  for (let length = 0; length < 140; length++)
    expect(md5(`${'a'.repeat(length)}日`)).toBe(realMd5(`${'a'.repeat(length)}日`))
  expect(baseCalendars[0]!.contentHash).toBe('3cc53f7fa9b751fb8fbc55bd95a89d3a')
})

test('an event travels with the keys, order and types that the phone reads', () => {
  // `dtStart` loses its 750 ms on the way, while the missing `dtEnd` is counted from the uncut
  // start. Without the two original times, the current time would get into the text.
  const event = { calendarId: 1, title: 'Lunch', dtStart: START + 750, originalDtStart: 1, originalDtEnd: 2 }
  expect(getModuleData(event, { displayName: 'Mine', color: -5 })).toBe(
    '{"calendarId":1,"title":"Lunch","displayName":"Mine","accountName":"Local account","accountType":"LOCAL",' +
      '"ownerAccout":"Local account","color":"-5","visible":"1","eventStatus":1,"originalInstanceTime":0,"dirty":"0",' +
      '"lunarEvent":false,"birthFebAddDays":0,"birthLeapMonth":0,"isShowLunar":0,"timezone":"Asia/Shanghai",' +
      `"allDay":false,"rule":"","duration":"","originalDtStart":1,"dtStart":${START},"originalDtEnd":2,` +
      `"dtEnd":${START + 750 + 86_399_999},"reminderAlertType":2,"hasAlarm":0,"reminderList":[],"sync_data8":"0"}`,
  )
})

test('a cancelled occurrence travels at its own start, without the rule and reminders of its series', () => {
  const series = { dtStart: START, dtEnd: START + HOUR, rule: 'FREQ=DAILY', hasAlarm: 1 }
  const text = JSON.parse(getModuleData(series, {}, { parentGuid: 77, replacedStart: 5000, isCancelled: true }))
  expect(text).toMatchObject({ originalSyncId: '77', dtStart: 5000, eventStatus: 2, dirty: '1', hasAlarm: 0 })
  // `dtEnd` is absent because the series repeats, and `originalDtEnd` is copied from it.
  expect(['rule', 'duration', 'reminderList', 'dtEnd', 'originalDtEnd'].filter((key) => key in text)).toEqual([])
})

test.each([
  [
    { title: 'A', hasAlarm: true, reminderList: [30, 5].map((minutes) => ({ method: 1, minutes })) },
    `Anull${START}0${START + HOUR}nullnull21null051301`,
  ],
  [
    { rule: 'FREQ=YEARLY', lunarEvent: 1, location: 'Home' },
    `nullnull${Date.UTC(2024, 7, 15, 4)}0nullFREQ=YEARLYP3600S20Home2`,
  ],
])('the fingerprint of %o', (fields, joined) => {
  expect(getContentHash({ dtStart: START, dtEnd: START + HOUR, ...fields })).toBe(realMd5(joined))
})
