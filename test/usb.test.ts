/** Phones at the cable: found by adb, brought up, and connected through the forwarded ports. */
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startAdbServer, type StandInAdbServer } from '../stand-ins/adb'
import { shows, startAmongStandIns, type World } from './connected-program'
import { until } from './program'

let adb: StandInAdbServer
let world: World

beforeEach(async () => {
  adb = await startAdbServer()
  vi.stubEnv('ANDROID_ADB_SERVER_PORT', String(adb.port))
  world = await startAmongStandIns({ signedIn: true })
})
// The program goes before the adb server, so it never sees the server vanish during the cleanup.
afterEach(async () => {
  await world.stop()
  adb.stop()
  vi.unstubAllEnvs()
})

/**
 * Expects the full texts of the rows, in this order.
 */
const lists = (...rows: string[]) => shows(world.page, '.device-row', rows)

test('a phone in the network moves to the cable when it is plugged in, and back when it is pulled out', async () => {
  const phone = await world.bringPhone()
  await world.click('Mirror now')
  await lists('Stand-in T1 Wi-Fi connection 2.4G Disconnect')
  phone.requests.length = 0

  await phone.plugIn(adb.port)
  await lists('Stand-in T1 Wired connection Disconnect')
  expect(phone.frames).toContain('close:scan_to_usb')
  // The first connection may still have been asking for the phone's settings.
  const checks = phone.requests.filter(({ path }) => path === '/version' || path === '/base-info')
  // Only the first three checks count, as more may follow.
  expect(checks.map(({ path }) => path).slice(0, 3)).toEqual(['/version', '/version', '/base-info'])
  // The third check is '/base-info', which must carry the token of this phone's portal.
  expect(checks[2]!.token).toBe(phone.portal!.token)

  await phone.unplug()
  await lists('Stand-in T1 Wi-Fi connection 2.4G Disconnect')
})

test('a tablet comes beside the phone at the cable, and an adb server that dies costs neither for long', async () => {
  const phone = await world.bringPhone()
  const pad = await world.bringPhone({ deviceType: 'pad' })
  // When both are connected the tablet's row comes first. With only one connected, that one leads,
  // as the other lists show.
  const both = ['Stand-in Pad Wired connection Disconnect', 'Stand-in T1 Wired connection Disconnect']
  await phone.plugIn(adb.port)
  await lists(both[1]!, 'Stand-in Pad Mirror now')
  await pad.plugIn(adb.port)
  await lists(...both)
  // Each device has a forwarded port of its own. A mix-up would send the tablet's setting to the
  // phone.
  await until(() => pad.facts.privacyProtect, 'a setting to reach the second device at its own port')

  adb.stop()
  // The forwarded connections break with the server. Waiting for both to be gone keeps the next
  // wait from passing on the old sockets.
  await until(() => !phone.sockets.size && !pad.sockets.size, 'the broken connections')
  await adb.start()
  await until(() => phone.sockets.size && pad.sockets.size, 'both devices again')

  await phone.unplug()
  await lists(both[0]!, 'Stand-in T1 Mirror now')
})

test('a locked phone whose guide the user closes is left alone until it is plugged in anew', async () => {
  const phone = await world.bringPhone()
  // Locked before it is plugged in, so that the program meets the lock at once and shows its
  // guide.
  phone.behaviour.screenLocked = true
  await phone.plugIn(adb.port)
  await world.page.locator('.connection-dialog ::-p-text(Unlock and turn on)').wait()
  await world.page.locator('.connection-dialog__close').click()
  await shows(world.page, '.connection-dialog', [])
  // From here nothing on the phone stands in the way of a connection, so only the closed guide can
  // be what holds the program back.
  phone.behaviour.screenLocked = false
  // Longer than the program takes to notice that a phone is unlocked.
  await wait(4000)
  expect(phone.sockets.size).toBe(0)

  // Pulling the phone out ends the effect of the closed guide, and the next plug-in connects
  // without a click.
  await phone.unplug()
  await phone.plugIn(adb.port)
  await lists('Stand-in T1 Wired connection Disconnect')
})
