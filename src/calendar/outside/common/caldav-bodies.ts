/** The XML of the five CalDAV requests (RFC 4791). */
import { escapeMarkup } from '../../../base/common/escape-markup.ts'
import { DAY_MS } from '../../common/dates.ts'
import { basicForm, utcDate } from './wall-time.ts'

const CALDAV = 'urn:ietf:params:xml:ns:caldav'
/**
 * `EVENT_PROPERTIES` uses both prefixes, so the root of a body that holds it must declare them.
 */
const PREFIXES = `xmlns:d="DAV:" xmlns:c="${CALDAV}"`
const EVENT_PROPERTIES = '<d:prop><d:getetag/><c:calendar-data/></d:prop>'

/** DingTalk only answers a query that names a range. */
const DINGTALK_DAYS = { before: 30, after: 60 }

export const PRINCIPAL_BODY = "<propfind xmlns='DAV:'><prop><current-user-principal/></prop></propfind>"

export const HOME_SET_BODY = `<propfind xmlns='DAV:' xmlns:cd='${CALDAV}'><prop><cd:calendar-home-set/></prop></propfind>`

export const CALENDAR_LIST_BODY = [
  '<d:propfind xmlns:d="DAV:" xmlns:cs="http://calendarserver.org/ns/" xmlns:ic="http://apple.com/ns/ical/">',
  '<d:prop>',
  '<d:displayname />',
  '<cs:getctag />',
  '<ic:calendar-color />',
  ` <C:supported-calendar-component-set xmlns:C="${CALDAV}" />`,
  '  </d:prop>',
  '</d:propfind>',
].join('\r\n')

/**
 * Sources other than DingTalk get a filter without a range, so the age of an event doesn't matter
 * there.
 */
export function calendarQueryBody(source: string): string {
  const filter = source === 'dingtalk' ? rangeFilter() : '<c:comp-filter name="VCALENDAR" />'
  return `<c:calendar-query ${PREFIXES}>${EVENT_PROPERTIES}<c:filter>${filter}</c:filter></c:calendar-query>`
}

function rangeFilter(): string {
  // On 31 March 2023 the range runs from 20230301T000000Z to 20230530T235959Z: whole UTC days, 30
  // back and 60 ahead.
  const day = (offset: number) => basicForm(utcDate(Date.now() + offset * DAY_MS))
  const range = `<c:time-range start="${day(-DINGTALK_DAYS.before)}T000000Z" end="${day(DINGTALK_DAYS.after)}T235959Z"/>`
  return `<c:comp-filter name="VCALENDAR" xmlns="${CALDAV}"><c:comp-filter name="VEVENT">${range}</c:comp-filter></c:comp-filter>`
}

/**
 * Asks for the named events in one request. The properties come first, then one element for each
 * address, in the order given.
 */
export function multigetBody(hrefs: string[]): string {
  const indent = ' '.repeat(8)
  // An address may hold `&`, which would break the XML if it weren't escaped.
  const elements = [EVENT_PROPERTIES, ...hrefs.map((href) => `<d:href>${escapeMarkup(href)}</d:href>`)]
  return `<c:calendar-multiget ${PREFIXES}>${indent}${elements.join(indent)}\n${indent}</c:calendar-multiget>`
}
