/** Started with a phone's address, the program connects it at once; the same phone comes back by cable. */
import { afterEach, expect, test, vi } from 'vitest'
import { PORTS } from '../src/base/common/ports'
import { startAdbServer, type StandInAdbServer } from '../stand-ins/adb'
import { startPhone, type StandInPhone } from '../stand-ins/phone'
import { HEARTBEAT } from '../stand-ins/phone/frames'
import { shows, startAmongStandIns, type World } from './connected-program'
import { HELPER_STAND_INS } from './helper-programs'
import { until } from './program'

let adb: StandInAdbServer
let phone: StandInPhone
let world: World
afterEach(async () => {
  vi.unstubAllEnvs()
  await world?.stop()
  await phone.close()
  adb.stop()
})

const lists = (...rows: string[]) => shows(world.page, '.device-row', rows)

/** The phone was asked for its version and its facts, and then greeted; frames are named by how they begin. */
async function isGreeted() {
  // The start message waits for the helper programs, so further heartbeats may come before it.
  const frames = () => phone.frames.filter((frame, at) => at === 0 || frame !== HEARTBEAT)
  await until(() => frames().length >= 5, 'the first frames')
  const checks = phone.requests.filter(({ path }) => ['/version', '/base-info'].includes(path)).slice(-2)
  expect(checks).toMatchObject([
    { path: '/version' },
    { path: '/base-info', body: { pc_name: expect.stringMatching(/./) } },
  ])
  const begins = frames()
    .slice(0, 5)
    .map((frame) => /^(\{"state":"normal"\}|\w+)/.exec(frame)?.[0])
  expect(begins).toEqual(['{"state":"normal"}', 'PC_CONFIG', 'req_authrity', 'SHADOW_LIKE', 'SHADOW_LIKE'])
}

test('a phone named at the start is connected, leaves nothing behind, and comes back by cable', async () => {
  adb = await startAdbServer()
  vi.stubEnv('ANDROID_ADB_SERVER_PORT', String(adb.port))
  phone = await startPhone({ port: PORTS.phoneConnection })
  world = await startAmongStandIns({ switches: ['--h=127.0.0.1', '--n=T1'], env: HELPER_STAND_INS })
  await lists('Stand-in T1 Wi-Fi connection 2.4G Disconnect')
  await isGreeted()

  await phone.close()
  await lists()

  phone.frames.length = 0
  await phone.plugIn(adb.port)
  await lists('Stand-in T1 Wired connection Disconnect')
  await isGreeted()
  const [device] = adb.devices.values()
  expect(device!.forwards()).toContain(`tcp:${PORTS.phoneConnection} tcp:${PORTS.phoneConnection}`)
})
