/** Reads the replies of CalDAV servers. Every reader throws on broken XML, which must not pass for an empty calendar. */
import { defaultColor, isHolidayCalendar, type ProviderEvent } from '../common/records'
import { flatMapInSlices } from '../helpers'
import type { ListedCalendar } from './outside-calendar-client'

/** Parsing thousands of events as one document would stop the page. */
const RESPONSES_AT_ONCE = 50
const ROOT_TAG = /<((?:[\w.-]+:)?multistatus)\b[^<>]*>/
const RESPONSE_END_OR_CDATA = /<\/(?:[\w.-]+:)?response\s*>|<!\[CDATA\[[^]*?(?:\]\]>|$)/g
/** XML forbids these, also as references, yet servers pass them on from the text of an event. */
const FORBIDDEN_CHARACTERS =
  /[^\t\n\r -\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]|&#(?:0*(?:[0-8]|1[124-9]|2\d|3[01])|x0*(?:[0-8bcefBCEF]|1[\da-fA-F]|[fF]{3}[efEF]));/gu

function parse(xml: string): Document {
  const reply = new DOMParser().parseFromString(xml.replace(FORBIDDEN_CHARACTERS, '').trimStart(), 'application/xml')
  const isSound = reply.documentElement.localName === 'multistatus' && !reply.getElementsByTagName('parsererror').length
  if (!isSound) throw new Error('The CalDAV server sends broken XML')
  return reply
}

/** Servers choose their own prefixes: "href" finds "d:href" and "D:href". */
const getNodes = (parent: Document | Element, name: string) =>
  [...parent.querySelectorAll('*')].filter(({ tagName }) => tagName.includes(name))

const getFirstNode = (parent: Document | Element, name: string) => getNodes(parent, name)[0]

const getFirstNodeHtml = (parent: Element, name: string) => getFirstNode(parent, name)?.innerHTML

/** Empty also for a property that the server lacks: it sends that as an empty element. */
const firstText = (parent: Element | undefined, name: string) =>
  (parent && getFirstNode(parent, name)?.textContent?.trim()) ?? ''

export const xmlToCurrentUserPrincipalHref = (xml: string) =>
  firstText(getFirstNode(parse(xml), 'current-user-principal'), 'href')

export const xmlToCalendarHomeSetHref = (xml: string) =>
  firstText(getFirstNode(parse(xml), 'calendar-home-set'), 'href')

interface Members {
  displayname: ListedCalendar
  calendarData: ProviderEvent
}

/** Each gives undefined for a member that is no usable calendar, or event. */
const READERS: {
  [Kind in keyof Members]: (response: Element, href: string, collection: string) => Members[Kind] | undefined
} = {
  displayname(response, accountURL) {
    const [accountDisplayName, ctag] = [firstText(response, 'displayname'), firstText(response, 'getctag')]
    const holdsEvents = getFirstNodeHtml(response, 'supported-calendar-component-set')?.includes('VEVENT')
    if (!accountDisplayName || !ctag || !holdsEvents) return undefined
    const color = firstText(response, 'calendar-color') || defaultColor
    const visible = Number(!isHolidayCalendar(accountDisplayName))
    return { accountURL, accountDisplayName, ctag, color, visible, canEdit: 0 }
  },

  calendarData(response, eventURL, accountURL) {
    const etag = firstText(response, 'getetag')
    return etag ? { accountURL, eventURL, etag, content: firstText(response, 'calendar-data') } : undefined
  },
}

/** The calendars or the events of a collection. The reply also describes the collection itself, which is left out. */
export function xmlToDisplayNameArr<Kind extends keyof Members>(xml: string, kind: Kind, collection: string) {
  return flatMapInSlices(smallDocuments(xml), (part) =>
    getNodes(parse(part), 'response').flatMap((response): Members[Kind][] => {
      const href = firstText(response, 'href')
      const member = href && href !== collection ? READERS[kind](response, href, collection) : undefined
      return member ? [member] : []
    }),
  )
}

/** Cuts a reply between its responses. The last part has the reply's own end, so one that was cut off is noticed. */
function* smallDocuments(xml: string): Generator<string> {
  const [rootTag, rootName] = ROOT_TAG.exec(xml) ?? []
  let [from, count] = [0, 0]
  const upTo = (end?: number) => (from ? rootTag : '') + xml.slice(from, end)
  for (const { 0: found, index } of xml.matchAll(RESPONSE_END_OR_CDATA)) {
    if (!found.startsWith('</') || ++count % RESPONSES_AT_ONCE) continue
    yield `${upTo(index + found.length)}</${rootName}>`
    from = index + found.length
  }
  yield upTo()
}
