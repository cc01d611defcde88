import { expect, test, vi } from 'vitest'
import type { ReportRow } from './common/queue-bridge'
import { BATCH_LOOP_TIME } from './common/task-constants'
import { answers, openPage, pass } from './testing/service'

let queue: ReportRow[]

vi.mock('@/base/bridge', () => ({
  hybridBridge(name: string, rows: ReportRow[], answer?: (rows?: unknown) => void) {
    if (name === 'batchDeleteReportStaus') queue = queue.filter((queued) => !rows.includes(queued))
    if (name === 'batchInsertReportStaus') queue.push(...rows)
    answer?.(queue.slice(0, 100))
  },
}))

const row = (columns?: ReportRow) => ({ eventID: 'W688|10001', value: '', createTime: 42, pType: 1, ...columns })

async function startPage(rows: ReportRow[], stored?: Record<string, unknown>) {
  const service = openPage()
  queue = rows
  const { memoryBackend, setStorageBackend, Storage } = await import('@/base/common/storage')
  setStorageBackend(memoryBackend({ reportGameSwitch: '1', systemVersion: 10, ...stored }))
  const { initTask, sendGameTask } = await import('./game-task')
  const { startBatchBuriedPointReport } = await import('./drain')
  await import('./tasks')
  const network = { isOnline: true }
  const drain = () => startBatchBuriedPointReport(() => network.isOnline)
  return {
    service,
    network,
    drain,
    turn: (position: 0 | 1) => Storage.setItem('reportGameSwitch', position),
    click: (params = {}) => sendGameTask({ eventId: 'W832|10010', params }),
    async start() {
      initTask()
      await vi.dynamicImportSettled()
      drain()
    },
  }
}

const tick = () => pass(BATCH_LOOP_TIME + 1000)

test('rows leave under the stored country, also those with a damaged value, and only while there is a network', async () => {
  const rows = [
    row({ value: '{"a":1,"version":"x"}', extData3: 4, extData4: 'ann' }),
    row({ value: '{"a', extData3: null, extData4: 'bob' }),
    row({ value: '[1]' }),
  ]
  const { service, network, start, drain } = await startPage(rows, { countryCode: 'ru', serverRoomLabel: 'ru' })
  await start()
  drain()
  network.isOnline = false
  await tick()
  expect(queue).toHaveLength(3)
  network.isOnline = true
  await tick()
  expect(service.reports[0]).toMatchObject({ cm: 'ru', mid: 'W832', evts: [{ pt: '1', to: '42' }] })
  expect(service.requests[1]?.url).toBe('https://pulsa-batch-ru.quor-global.example/analytics/report/v4?mid=W832&zip=1')
  expect(service.reports.flatMap(({ evts }) => evts.map(({ prm }) => prm))).toEqual([
    '{"a":1,"version":"4","openid":"ann","sys_version":"10","esc_type":2}',
    '{"openid":"bob","sys_version":"10","version":"null","esc_type":2}',
    '{"openid":null,"sys_version":"10","version":"null","esc_type":2}',
  ])
  await tick()
  await tick()
  expect(service.logged.filter((line) => line.startsWith('retrigger'))).toHaveLength(3)
})

test.each(Object.entries(answers))(
  'service %s: events return to the queue once, and keep their account',
  async (_, fault) => {
    const { service, start, click } = await startPage([row({ extData3: '4.2', extData4: 'ann' })])
    await start()
    await pass()
    service.fault = fault
    click()
    await pass(BATCH_LOOP_TIME + 30_000)
    expect(queue.map(({ eventID, status }) => `${eventID} ${status}`)).toEqual(['W688|10001 1', 'W832|10010 1'])
    service.fault = undefined
    await tick()
    expect(queue).toEqual([])
    expect(service.events).toMatchObject([
      { to: '42', params: { openid: 'ann', version: '4.2' } },
      { eid: 'W832|10010' },
    ])
  },
)

test.each([
  ['none', answers.down],
  ["another module's", () => Response.json({ code: 200, data: [{ mid: 'W1', events: [{ eid: 'W1|1' }] }] })],
])('rows stay in the queue until the client has its configuration: %s', async (_, fault) => {
  const { service, start } = await startPage([row()])
  service.fault = fault
  await start()
  await tick()
  expect(queue).toHaveLength(1)
  service.fault = undefined
  await pass(61 * BATCH_LOOP_TIME)
  expect(service.events).toHaveLength(1)
})

test('while the switch is off no request leaves, not even for what was waiting', async () => {
  const { service, start, turn, click } = await startPage([row()], { reportGameSwitch: 0 })
  await start()
  click()
  await tick()
  expect([service.requests, service.logged]).toEqual([[], []])

  turn(1)
  click({ esc_type: 7, type: 6 })
  await vi.dynamicImportSettled()
  await pass()
  expect(service.reports[0]?.evts[0]?.prm).toBe('{"esc_type":1,"type":6,"sys_version":"10"}')

  // The throttle holds the second one back.
  click()
  click()
  await pass(10)
  turn(0)
  const before = service.requests.length
  await pass(86_400_000)
  expect(service.requests).toHaveLength(before)
  expect(service.events).toHaveLength(2)

  turn(1)
  click()
  await pass()
  expect(service.requests[before]?.url).toContain('/analytics/config')
  expect(service.events).toHaveLength(3)
})
