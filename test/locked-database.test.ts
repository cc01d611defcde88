/*
 * Locks the settings database from a second connection while the program saves or reads its
 * settings, then commits and compares the rows. The first test blocks only writing and lets the
 * program quit meanwhile; the second blocks reading from the start. The same connection holds the
 * lock and reads the outcome, so it is closed last.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { CREATE_SETTINGS_TABLE } from '../src/data/main/settings-table'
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
  // The visitor's row has to exist before the lock is taken, because the test expects the save to
  // change that one row.
  await until(() => settings().length, "the visitor's settings")

  // Takes the write lock at once, while others can still read.
  other.exec('BEGIN IMMEDIATE')
  // The second call is answered although the write still waits.
  await program.page.evaluate(async () => {
    const { hybridBridgeAsync } = globalThis as never as Page
    const settings = JSON.stringify({ openId: 'visitor', calendarWeekStartDate: 3 })
    await hybridBridgeAsync('runDataBaseMethod', { methodName: 'updateAppConfig', data: settings })
    await hybridBridgeAsync('getMainWindowISMaximize')
  })
  // Not awaited yet: the program has to meet the lock while it is ending, and the lock is released
  // only by the commit below.
  const ended = program.end()
  await wait(LOCKED_MS)
  other.exec('COMMIT')
  await ended
  expect(settings()).toEqual([{ openId: 'visitor', calendarWeekStartDate: 3 }])
  other.close()
})

test('settings that are locked at the start are shown once they are read, and a change made before that is kept', async () => {
  const data = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const folder = join(data, 'brolane', 'database')
  mkdirSync(folder, { recursive: true })
  const other = new DatabaseSync(join(folder, 'Config.db'), { timeout: 5000 })
  other.exec(`${CREATE_SETTINGS_TABLE}; INSERT INTO SoftwareSet (openId, calendarWeekStartDate) VALUES ('visitor', 3)`)
  // Blocks readers as well, so the program can't read the inserted row until the commit.
  other.exec('BEGIN EXCLUSIVE')
  // There the system looks for what starts with it.
  program = await Program.start({ data, env: { XDG_CONFIG_HOME: data } })
  const { page } = program
  await page.locator('::-p-text(Settings)').click()
  // Switched while the stored settings are still unread, so the change has to wait and then join
  // them.
  await page.locator('.el-switch:has([aria-label="Auto-launch when powered on"])').click()
  await page.locator('.settings__close').click()
  await page.keyboard.down('Shift')
  await page.locator('.home__name').click({ count: 2 })
  await page.keyboard.up('Shift')
  await page.locator('::-p-text(设置：日历)').click()
  // The mask proves that the dialog was opened before the settings were read. After the commit,
  // Wednesday stands for the stored 3.
  await page.waitForSelector('.settings-dialog .loading-mask')
  other.exec('COMMIT')
  await page.waitForSelector('.settings-dialog ::-p-text(星期三)')
  const settings = () => other.prepare('SELECT calendarWeekStartDate, autoStartOn FROM SoftwareSet').all()
  // The 3 comes from the inserted row and the 1 from the switch, so neither has overwritten the
  // other.
  await expect.poll(settings).toEqual([{ calendarWeekStartDate: 3, autoStartOn: 1 }])
  other.close()
})

interface Page {
  hybridBridgeAsync(name: string, data?: unknown): Promise<unknown>
}
