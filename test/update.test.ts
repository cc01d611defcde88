/** Goes through an update of the program, and an upgrade of the phone's app, as their user does. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { startAdbServer } from '../stand-ins/adb'
import { shows, startAmongStandIns, type World } from './connected-program'
import { Program, until } from './program'

let world: World
afterEach(async () => {
  vi.unstubAllEnvs()
  await world.stop()
})

test('a damaged download is tried again, and a postponed update is installed at the next start', async () => {
  world = await startAmongStandIns({ release: 'damaged' })
  const { page, click, cloud, program } = world
  await click('Update', '.update')
  // The offer may change only after the first download has failed its check, or the damaged file
  // might never be tried.
  await until(() => program.log().includes("installer's digest"), 'the failed download')
  cloud.updates.offer = 'optional'
  await click('Update', '.update')
  await shows(page, '.update h2', ['v2.0.0 download complete'])
  // Escape postpones the installation. The finished download must then outlast the end of the
  // program.
  await page.keyboard.press('Escape')
  await shows(page, '.update h2', [])
  await program.end()

  const [recorder, record] = [join(program.data, 'recorder.cjs'), join(program.data, 'elevate.exe')]
  // The placeholders stand within double quotes, so they are filled in when the recorder runs. It
  // writes its arguments to a file beside itself, named after the first of them; for 'elevate.exe'
  // that is the path in `record`.
  writeFileSync(recorder, "require('fs').writeFileSync(`${__dirname}/${process.argv[2]}`, process.argv.join(' '))")
  const env = { TOLVANE_CLOUD_STAND_IN: cloud.url, TOLVANE_HELPER_STAND_IN: recorder }
  expect(await Program.run({ data: program.data, env }).exited).toBe(0)
  await until(() => existsSync(record), 'the installer')
  // The file can exist before its content is written, so the content is polled as well.
  await expect.poll(() => readFileSync(record, 'utf8')).toContain('Tolvane-Setup-2.0.0.exe --updated --force-run')
})

test('a start whose postponed update is gone opens the window, and a refused forced update ends it', async () => {
  // The path leads to no file, so there is nothing to install. That `Program.start` below gets a
  // page shows that the window opens all the same.
  const stored = { updateDir: { updateDir: '/gone/2.exe' }, closeAfterUpdate: { closeAfterUpdate: 1 } }
  world = await startAmongStandIns({ stored })
  await world.program.end()
  // Set between the two runs, so that the second one meets the forced update.
  world.cloud.updates.offer = 'forced'
  const next = await Program.start({ data: world.program.data, env: { TOLVANE_CLOUD_STAND_IN: world.cloud.url } })
  // The page may be gone before the click is confirmed.
  await next.page
    .locator('.update button::-p-text(Not now)')
    .click()
    .catch(() => {})
  expect(await next.exited).toBe(0)
})

test('an old phone at the cable is upgraded, and then connected', async () => {
  const adb = await startAdbServer()
  vi.stubEnv('ANDROID_ADB_SERVER_PORT', String(adb.port))
  world = await startAmongStandIns({ signedIn: true, env: { TOLVANE_APK_STAND_IN: resolve('stand-ins/apks') } })
  const { page, click } = world
  const title = '.phone-upgrade .el-dialog__title'
  const phone = await world.bringPhone({ appVersion: 20028 })
  await phone.plugIn(adb.port)
  await shows(page, title, ['Tolvane on Phone is outdated. Upgrade?'])
  // Clicks count only after a second.
  await wait(1000)
  await click('Upgrade now', '.phone-upgrade')
  await shows(page, title, ['Installation complete'])
  await click('OK', '.phone-upgrade')
  // After the upgrade the phone connects over the cable by itself: nothing is clicked in the list.
  await shows(page, '.device-row', ['Stand-in T1 Wired connection Disconnect'])
  adb.stop()
})
