/** What the analytics client costs the main window's page at rest. */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startCloud } from '../../stand-ins/cloud.ts'
import { Program } from '../../test/program.ts'
import type { BenchRow } from './database.ts'

const SETTLE_MS = 5000
const REST_MS = 10_000
/** One run differs from the next by about this much. */
const NOISE_MS = 5

/**
 * Each run has its own data folder and cloud. The switch must be in store.json before the program
 * starts, and the cloud must be up first because its address goes into the program's environment.
 */
async function scriptTimeAtRest(reportGameSwitch: 0 | 1): Promise<number> {
  const cloud = await startCloud()
  const data = mkdtempSync(join(tmpdir(), 'bench-'))
  mkdirSync(join(data, 'halvorn'))
  writeFileSync(join(data, 'halvorn', 'store.json'), JSON.stringify({ reportGameSwitch }))
  const program = await Program.start({ data, env: { TOLVANE_CLOUD_STAND_IN: cloud.url } })
  // ScriptDuration is a running total in seconds, so only the difference of two readings tells
  // what the rest cost. A missing metric becomes NaN.
  const scriptTime = async () => ((await program.page.metrics()).ScriptDuration ?? Number.NaN) * 1000
  await wait(SETTLE_MS)
  const before = await scriptTime()
  await wait(REST_MS)
  const spent = (await scriptTime()) - before
  await program.stop()
  await cloud.stop()
  return spent
}

export async function benchAnalytics(): Promise<BenchRow[]> {
  // Off runs first because it sets the target: 40 ms off allows 45 ms on.
  const off = await scriptTimeAtRest(0)
  const on = await scriptTimeAtRest(1)
  return [
    { name: 'Analytics off: script time of the page in 10 s at rest (ms)', value: off, target: Number.NaN },
    { name: 'Analytics on: script time of the page in 10 s at rest (ms)', value: on, target: off + NOISE_MS },
  ]
}
