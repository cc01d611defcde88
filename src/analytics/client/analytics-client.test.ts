import { expect, test, vi } from 'vitest'
import type { EventConfig } from '../common/service-contract'
import { answers, openPage, pass, setHidden } from '../testing/service'
import type { InitOptions } from './analytics-client'
import type { Fields } from './records'

const MODULE = { mid: 'M', mvs: '5', mvn: '5.0', cm: 'de', area: 'DE1' }
const HOUR = 3_600_000

const entry = (code: string, rules?: Partial<EventConfig>) => ({ eid: `M|${code}`, type: '1', ...rules })

async function load(config: Fields = { events: [entry('1')] }) {
  const service = openPage()
  service.config = config
  // Imported only after openPage, because loading the module already calls watchPage.
  const { AnalyticsClient: client } = await import('./analytics-client')
  return {
    service,
    client,
    send: (code: string, params?: Fields) => client.send({ eventId: `M|${code}`, params }),
    init(options?: Partial<InitOptions>, isUseCache = false) {
      client.init({ ...MODULE, ...options }, { isUseCache })
      return pass()
    },
  }
}

test('events wait for the configuration, which decides what is sent, where to, and what is masked', async () => {
  const { service, client, send, init } = await load({
    module: { jsArgs: ['ft', 'vaid'] },
    events: [
      entry('1', { postType: '0', params: [{ name: 'a' }, { name: 'shared' }] }),
      entry('2', { security: 3, desensitize: '{"email":"fixedMask"}' }),
      entry('3', { postSwitch: '0' }),
      entry('4', { type: '2' }),
    ],
  })
  // The event's y wins and x survives: {x:1,y:1} under {y:2} gives {x:1,y:2}. Its b is dropped, as
  // the entry lists just a and shared.
  client.setParams({ shared: { x: 1, y: 1 } })
  client.setExtraReport({ vaid: 'allowed', oaid: 'not allowed' })
  send('1', { a: 1, b: 2, shared: { y: 2 } })
  send('2', { from: 'ann@mail.org' })
  // Code 3 is switched off, 4 is a trace entry reached through send, and 5 has no entry. The
  // 21,000 characters sent next exceed the size limit.
  for (const code of ['3', '4', '5']) send(code)
  send('1', { a: 'x'.repeat(21_000) })
  await init()
  expect(service.events.map(({ params }) => params)).toEqual([
    { a: 1, shared: { x: 1, y: 2 } },
    { from: '***@mail.org', shared: '{"x":1,"y":1}' },
  ])
  expect(service.requests.map(({ url }) => /pulsa-(\w+)-de1/.exec(url)?.[1])).toEqual(['config', 'live', 'batch'])
  expect(service.reports).toMatchObject([
    { cm: 'de', mvc: '5', rule: 1, vaid: 'allowed', evts: [{ ft: true }] },
    { evts: [{ ft: false, sct: 3 }] },
  ])
  expect(JSON.stringify(service.reports)).not.toMatch(/"(?:oaid|ua|ws|fd)"/)
})

test.each([
  [{ mvn: '' }, '[init]mvn参数必须配置，请检查'],
  [{ area: undefined }, '[init]area参数必须配置，请检查'],
  [{ area: 'XX' }, '不支持的区域设置, 支持的区域[CN,RU,IN,SG1,SG2,DE1,DE2,BR]'],
])('init with %o stops', async (options, complaint) => {
  const { service, init } = await load()
  await init(options)
  expect([service.requests, service.logged]).toEqual([[], [`[pulsa] ${complaint}`]])
})

test('without a configuration only events that are always reported leave, and it is asked for again', async () => {
  const { service, client, send, init } = await load()
  service.fault = answers.down
  await init()
  await pass(60_000)
  // One try and three retries, after pauses of 1, 3 and 10 seconds.
  expect(service.requests).toHaveLength(4)
  service.fault = undefined
  send('1')
  client.send({ eventId: 'M|9', alwaysReport: true })
  // The next fetch is due 720 seconds after the last failed try, so at about 734 seconds, and the
  // clock now runs to 780. The M|1 sent before it was refused, not held.
  await pass(720_000)
  send('1')
  await pass()
  expect(service.reports).toMatchObject([
    { rule: 0, evts: [{ eid: 'M|9' }] },
    { rule: 1, evts: [{ eid: 'M|1' }] },
  ])
})

// Each reply must leave the entry for M|1 usable: cstatus '0' makes the client ignore the empty
// list, a mid that isn't this module's discards the whole reply, and null and 7 are filtered out
// of the mixed list.
test.each([
  { events: [], cstatus: '0' },
  { events: 'none', module: null, mid: {}, paths: { encryptReportPathV4: '.elsewhere.test/' } },
  { events: [null, 7, { ...entry('1'), params: 5, jsEvtArgs: 5 }], module: { jsArgs: 5 } },
])('a refresh with %j leaves the client working', async (config) => {
  const { service, send, init } = await load()
  await init()
  service.config = config
  await pass(2 * HOUR)
  send('1')
  await pass()
  expect([service.requests.length, service.events.length]).toEqual([3, 1])
})

// Only a cache with this module's mid is put in force, and then no fetch happens until its hour is
// over. The others cause a fetch at once, so each case ends with two requests.
test.each([
  ['its own', JSON.stringify({ mid: 'M', events: [entry('1')] }), 3],
  ['another module', JSON.stringify({ mid: 'N', events: [entry('1')] }), 1],
  ['rubbish', '{"mid', 1],
])('a cached configuration of %s', async (_, cached, rule) => {
  const { service, send, init } = await load()
  localStorage.setItem('@pulsa_config', cached)
  localStorage.setItem('@pulsa_config.expires', String(Date.now() + HOUR))
  send('1')
  await init({}, true)
  expect(service.reports).toMatchObject([{ rule, uid: expect.stringMatching(/^\d+_[\da-f]{20}$/) }])
  await pass(HOUR)
  expect(service.requests).toHaveLength(2)
  expect(JSON.parse(localStorage.getItem('@pulsa_config')!)).toMatchObject({ mid: 'M', mvs: '5' })
})

test('a batch skips its bad events, and is merged into requests of at most 20 KB', async () => {
  const { service, client, init } = await load()
  await init()
  // The time doubles as a serial number that shows which events arrive and in what order. An é
  // takes two bytes in UTF-8, so the text weighs 1000 bytes, not 500.
  const event = (to: number, prm = JSON.stringify({ text: 'é'.repeat(500) })) => ({
    pt: '1',
    eid: 'M|1',
    prm,
    to: `${to}`,
  })
  const evts = Array.from({ length: 50 }, (_, at) => event(at))
  // Events 0 to 50 survive. 98 has broken JSON, 99 an unknown pt, and the last two items name
  // another country or module.
  client.batchReport([
    { cm: 'de', mid: 'M', mvc: '', evts: [event(98, '{'), ...evts, { ...event(99), pt: '7' }] },
    { cm: 'de', mid: 'M', mvc: '4', evts: [event(50)] },
    { cm: 'fr', mid: 'M', evts },
    { cm: 'de', mid: 'N', evts },
  ])
  // One item above the limit of 200 refuses the whole call.
  client.batchReport(Array.from({ length: 201 }, () => ({ cm: 'de', mid: 'M', evts })))
  await pass(5000)
  expect(service.events.map(({ to }) => Number(to))).toEqual([...Array(51).keys()])
  expect(service.reports.map(({ mvc, evts: { length } }) => `${mvc}: ${length}`).join()).toMatch(
    /^5: 1,(5: 1\d,){3}4: 1$/,
  )
  for (const report of service.reports) expect(Buffer.byteLength(JSON.stringify(report))).toBeLessThan(20_520)
})

test('dropped parameters are reported when the page is hidden, with ever longer pauses between the tries', async () => {
  const { service, send, init } = await load({ events: [entry('1', { params: [{ name: 'a' }] })] })
  const onReportError = vi.fn()
  await init({ onReportError })
  send('1', { b: 1 })
  send('1', { b: 2 })
  await pass()
  service.fault = answers.missing
  service.requests.length = 0
  setHidden(true)
  await pass(3500)
  // The tries at 0, 500, 1500 and 3000 ms have failed by now; the fifth, at 5000 ms, gets through.
  service.fault = undefined
  await pass(HOUR)
  const times = service.requests.map(({ time }) => time)
  expect(times.slice(1).map((time, at) => time - times[at]!)).toEqual([500, 1000, 1500, 2000])
  expect(service.events.at(-1)).toMatchObject({
    eid: 'M|90009',
    params: { lsp: '[{"c":2,"p":"b","ei":"M|1","v":""}]' },
  })
  expect(onReportError).not.toHaveBeenCalled()
})

test('a trace event names the five before it', async () => {
  const codes = ['1', '2', '3', '4', '5', '6', '7']
  const { service, client, init } = await load({
    events: codes.map((code) => entry(code, { type: '2', ground: '1', jump: '1' })),
  })
  await init()
  // M|6 is sent twice in a row but takes one place in the trail, so M|7 still names 2 to 6.
  for (const code of codes.toSpliced(5, 0, '6')) client.trace({ eventId: `M|${code}`, preParams: { n: code } })
  await pass()
  const events = service.reports.flatMap(({ evts }) => evts)
  expect(events[0]).toMatchObject({ pprm: 'null', tid: null, sid: expect.any(String) })
  expect(events[2]?.pprm).toBe('{"@@n":"1","@n":"2"}')
  expect(events.at(-1)?.tid).toBe('M|2-M|3-M|4-M|5-M|6')
})

test.each([
  ['entered', [], [{ opact_id: '' }, { opact_id: '42' }]],
  ['left', [{ pa: '*ALL*', oc: '0' }], [{ opact_id: '', duration: 1000 }]],
])('pages are reported when they are %s', async (_, pageConfig, expected) => {
  history.replaceState(null, '', '/')
  const { service, init } = await load({ events: [entry('90001', { auto: '1', pageConfig })] })
  await init()
  history.pushState(null, '', '/next?opact_id=42&b=1')
  await pass()
  // When pages are reported on leaving, the second one is still open at the end, so only the first
  // appears, with the time it was shown.
  expect(service.events.map(({ params }) => params)).toEqual(expected)
})

test('the query tool gets copies in a test environment only', async () => {
  const { service, send, init } = await load()
  const copies = () => service.requests.filter(({ url }) => url.endsWith(':10280/postData'))
  await init()
  send('1')
  // Takes effect with the refresh two hours later, so the event already sent has no copy.
  service.config.envStatus = '2'
  await pass(2 * HOUR)
  send('1', { n: 1 })
  send('1', { n: 2 })
  await pass()
  expect(copies().map(({ body }) => JSON.parse(body).evts[0].prm)).toEqual(['{"n":1}', '{"n":2}'])
})

test('a report that cannot be encrypted calls nobody back, and the queue goes on', async () => {
  const { service, send, init } = await load()
  const { ReportEncryptor } = await import('./transport/encryptor')
  const [onReportSuccess, onReportError] = [vi.fn(), vi.fn()]
  await init({ onReportSuccess, onReportError })
  vi.spyOn(ReportEncryptor, 'encrypt').mockReturnValueOnce({ code: 100001, data: null })
  send('1', { n: 1 })
  send('1', { n: 2 })
  await pass()
  expect(service.events).toMatchObject([{ params: { n: 2 } }])
  expect([onReportSuccess.mock.calls.length, onReportError.mock.calls.length]).toEqual([1, 0])
})
