/** Follows analytics events from the settings dialog and from the report queue to the service. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { DEFAULT_PATHS } from '../src/analytics/common/service-contract'
import { BATCH_LOOP_TIME } from '../src/analytics/common/task-constants'
import { cloudAnswers } from '../stand-ins/cloud'
import { openReportDatabase, queueReports } from '../stand-ins/report-queue'
import { startAmongStandIns, type World } from './connected-program'
import { testInTurn } from './in-turn'

/** Runs in the page: the queue's rounds follow each other after two seconds. */
const HURRY = `{
  const usual = setInterval
  setInterval = (run, ms) => usual(run, ms === ${BATCH_LOOP_TIME} ? 2000 : ms)
}`

let world: World
/**
 * The stored 0 turns reporting off before the program's first start, which the first test relies
 * on.
 */
const start = async () => void (world = await startAmongStandIns({ stored: { reportGameSwitch: 0 } }))
testInTurn(start, () => world?.stop())

/**
 * A function, so that each poll reads the events anew.
 */
const arrived = () => world.cloud.analytics.events

test('nothing reaches the service before the switch is turned on, and then that very change does', async () => {
  await world.click('Settings')
  const theSwitch = world.page.locator('.el-switch:has([aria-label^="Join"])')
  // Waiting for the switch makes sure that the dialog is there before the requests are looked at.
  await theSwitch.wait()
  expect(world.cloud.requests.filter(({ path }) => path.startsWith('/analytics'))).toEqual([])
  await theSwitch.click()
  // The match also compares the lengths, so exactly one event may have arrived.
  await expect.poll(arrived).toMatchObject([{ eid: 'W832|10010', params: { type: 6, status: '1', esc_type: 1 } }])
})

test('250 queued rows arrive in three rounds, none lost and none twice, though a request fails', async () => {
  const folder = join(world.program.data, 'brolane', 'database')
  mkdirSync(folder, { recursive: true })
  queueReports(folder, 250)
  // Emptied in place, so that the event of the test above is not counted among the 250.
  world.cloud.analytics.reports.length = 0
  // Spoils one request, whose rows must then be sent again.
  world.cloud.tell(DEFAULT_PATHS.encryptReportPathV4, cloudAnswers.broken)
  // Acts on documents loaded from now on, hence the reload after it, which also starts with the
  // rows already queued.
  await world.page.evaluateOnNewDocument(HURRY)
  await world.page.reload()

  // This line is logged when a round finds the queue empty, so all deletes are in the log by then.
  await world.program.logged('getReportList length:0')
  await expect.poll(() => arrived().length).toBe(250)
  expect(world.program.log().match(/(?<=batchDeleteReportStaus:success:)\d+/g)).toEqual(['100', '100', '51'])
  // 250 events with 250 different numbers: a row sent twice would have pushed out another or
  // raised the count.
  expect(new Set(arrived().map(({ params }) => params.number)).size).toBe(250)
  expect(new Set(arrived().map(({ params }) => `${params.openid} ${params.version}`))).toEqual(new Set(['ann 4.2.0']))
  const database = openReportDatabase(folder)
  expect(database.prepare('SELECT * FROM OperLog').all()).toEqual([])
  database.close()
})
