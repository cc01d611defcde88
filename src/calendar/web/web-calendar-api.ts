/** `webCalendarApi`: the calendar's operations for screens in the web build. Ids are cloud ids. */
import { getNow } from '../common/dates'
import { getZoneList } from '../common/zone-list'
import { getRestInfo } from '../day-services'
import { getSyncItem } from './cloud-records'
import * as queries from './web-queries'
import * as writes from './web-writes'

export const webCalendarApi = { ...queries, ...writes, getNow, getSyncItem, getZoneList, getRestInfo }
