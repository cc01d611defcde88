/** The calendar's services: the records that the web build pulls and pushes, the weather, the work days, and the help. */
import type { Commands } from '../control-route.ts'
import { CalendarRecords } from './calendar-records.ts'
import { RawAnswer, type CloudService, type Routes } from './service.ts'

const FORECAST_DAYS = 14
const WORK_DAYS = '<days>year:2026,workday{0104,0214,0228},freeday{0101,0102,0216,0217}</days>'
const HELP_PAGE = `<!doctype html><meta charset="utf-8"><h3></h3><p>The stand-in's help on importing a calendar.</p><script>
  onhashchange = onload = () => {
    document.querySelector('h3').textContent = location.hash
    parent.postMessage({ msg: 'calendarLoadPage' }, '*')
  }</script>`

export class CalendarService implements CloudService {
  /**
   * Has to stand before `routes`, whose initializer already reads the answers from it.
   */
  readonly stored = new CalendarRecords()

  /**
   * Both base paths lead to the same records, so what is pushed under one can be pulled under the
   * other.
   */
  readonly routes: Routes = {
    ...this.recordRoutes('/calendar-api/suite'),
    ...this.recordRoutes('/qcalendar/suite'),
    '/api/pc/calendar/getWeather': () => ({
      daily: Array.from({ length: FORECAST_DAYS }, (_, day) => ({ day, text: '晴', low: 12 + (day % 3), high: 21 })),
    }),
    '/h5': () => new RawAnswer({ body: HELP_PAGE }),
    '/workday/getInfo': ({ headers }) => ({ url: `http://${headers.host}/workday/list.xml` }),
    '/workday/list.xml': () => new RawAnswer({ body: WORK_DAYS, headers: { 'content-type': 'application/xml' } }),
  }

  readonly commands: Commands = {
    /** `event-add Lunch Hobbies`: as if from the phone, in the calendar of that name. */
    'event-add': (title = 'From the phone', calendar = 'Local calendar') => this.stored.addEvent(title, calendar),
    'calendar-records': () => this.stored.contents,
  }

  /**
   * Joins the base to each path of the records' answers, such as
   * `/qcalendar/suite/web/calendar/pulldata`. The answers are arrow functions, so they keep their
   * own `this` when called from here.
   */
  private recordRoutes(base: string): Routes {
    const routes: Routes = {}
    for (const [path, answer] of Object.entries(this.stored.answers)) {
      // Most answers take their argument apart, which would throw for a missing body, so an empty
      // object steps in.
      routes[`${base}/${path}`] = ({ body }) => answer(body ?? {})
    }
    return routes
  }
}
