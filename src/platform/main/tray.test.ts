/*
 * Runs the tray code against a shell script that speaks its line protocol, and against a program
 * that doesn't exist.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { removeTray, setTray } from './tray'

const folder = mkdtempSync(join(tmpdir(), 'tray-'))
const program = join(folder, 'tray')
// Clicks the second item when it has been told the menu.
const SCRIPT = `#!/bin/sh\necho '{"type":"ready"}'\nread menu\necho '{"type":"clicked","__id":2}'\nread more`
writeFileSync(program, SCRIPT, { mode: 0o755 })

const [open, quit, info] = [vi.fn(), vi.fn(), vi.fn()]
vi.stubGlobal('__log', { info })
/**
 * The icon is merely read and encoded, so any readable file will do. Ids count from 1: the
 * script's `__id` 2 is `menu[1]`, `quit`.
 */
const tray = { icon: program, tooltip: 'Tolvane', menu: [{ click: open }, { click: quit }], click() {} }
// Also ends the script, which otherwise waits at its last `read`.
afterEach(removeTray)

test.skipIf(process.platform === 'win32')("a click in the icon's menu reaches its item", async () => {
  await setTray(tray, async () => program)
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce())
  expect(open).not.toHaveBeenCalled()
})

test('an icon that cannot be shown is logged, and nothing else fails', async () => {
  // `setTray` doesn't reject here; the failure shows only in the log.
  await setTray(tray, async () => join(folder, 'missing'))
  await vi.waitFor(() => expect(info).toHaveBeenCalledWith(expect.stringContaining('No icon is shown')))
})
