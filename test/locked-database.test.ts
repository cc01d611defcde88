import { mkdtempSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { Program, until } from './program'

/** Longer than the program's end waits for anything else. */
const LOCKED_MS = 2500

let program: Program
afterEach(() => program?.stop())

test('a setting that is saved while another program holds the lock is kept, also when the program ends', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'brolane', 'database')
  program = await Program.start({ data })
  await program.logged('getAppConfig database')
  const other = new DatabaseSync(join(folder, 'Config.db'), { timeout: 5000 })
  const settings = () => other.prepare('SELECT openId, calendarWeekStartDate FROM SoftwareSet').all()
  await until(() => settings().length, "the visitor's settings")

  other.exec('BEGIN IMMEDIATE')
  // The second call is answered although the write still waits.
  await program.page.evaluate(async () => {
    const { hybridBridgeAsync } = globalThis as never as Page
    const settings = JSON.stringify({ openId: 'visitor', calendarWeekStartDate: 3 })
    await hybridBridgeAsync('runDataBaseMethod', { methodName: 'updateAppConfig', data: settings })
    await hybridBridgeAsync('getMainWindowISMaximize')
  })
  const ended = program.end()
  await wait(LOCKED_MS)
  other.exec('COMMIT')
  await ended
  expect(settings()).toEqual([{ openId: 'visitor', calendarWeekStartDate: 3 }])
  other.close()
})

interface Page {
  hybridBridgeAsync(name: string, data?: unknown): Promise<unknown>
}
