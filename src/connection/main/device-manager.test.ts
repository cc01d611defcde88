import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { answerCommand } from '@/platform/main/recorded-commands'
import { ConnectionRendererEvent as Told } from '@/protocol/common/page-channels'
import { startConnect } from './bring-up'
import { ConnectionMainUtil } from './connection-main-util'
import { request, TestCables } from '../testing/main/cables'

let cables: TestCables
afterEach(() => cables.clear())

const serials = () => cables.listed()?.map(({ id }) => id)

test('devices are listed with what they are, and each has its own ports', async () => {
  cables = await TestCables.lay()
  const { manager, firstPort } = cables
  const phone = await cables.phone('A')
  const pad = await cables.phone('B', { facts: { deviceType: 'pad', properties: { 'ro.product.brand': 'PEXO' } } })
  const third = await cables.phone('C', { behaviour: { debuggingAllowed: false } })

  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A']))
  await pad.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A', 'B']))
  expect(cables.listed()).toEqual([
    { id: 'A', type: 'phone', model: 'Stand-in T1', brand: 'quor', sdkVer: 34 },
    { id: 'B', type: 'pad', model: 'Stand-in Pad', brand: 'pexo', sdkVer: 34 },
  ])
  await phone.unplug()
  await vi.waitFor(() => expect(serials()).toEqual(['B']))
  await third.plugIn(cables.server.port)
  await vi.waitFor(() => expect(cables.server.devices.has('C')).toBe(true))
  expect(serials()).toEqual(['B'])
  third.behaviour.debuggingAllowed = true
  third.cable!.allow()
  await vi.waitFor(() => expect(serials()).toEqual(['B', 'C']))
  expect(['B', 'C', 'nobody'].map(manager.getPort)).toEqual([firstPort + 100, firstPort, firstPort])

  await pad.unplug()
  await third.unplug()
  await vi.waitFor(() => expect(serials()).toEqual([]))
})

test('an adb server that is too old is replaced, and one that was killed is found again', async () => {
  cables = await TestCables.lay({ version: 38 })
  const phone = await cables.phone('A')
  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A']))
  expect(cables.server.kills).toBe(1)
  cables.server.version = 41

  const { manager } = cables
  await Promise.all([manager.restart(), manager.restart()])
  expect(cables.server.kills).toBe(2)
  expect(serials()).toEqual([])
  await vi.waitFor(() => expect(serials()).toEqual(['A']))
  expect(manager.getPort('A')).toBe(cables.firstPort)
})

test('an adb server of another program gives way to the own one', async () => {
  cables = await TestCables.lay()
  onTestFinished(answerCommand('powershell', 'Path : C:\\other\\adb.exe\r\n'))
  await cables.manager.eqExecutablePath()
  expect(cables.server.kills).toBe(1)
  const phone = await cables.phone('A')
  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A']))
})

test('a phone is brought up with names that are no more than names', async () => {
  onTestFinished(answerCommand('cmd', `it's $(reboot) 📱"\r\n`))
  await ConnectionMainUtil.getInstance().queryHostName()
  cables = await TestCables.lay()
  const { manager, firstPort, told } = cables
  const others = await cables.phone('A')
  const phone = await cables.phone('B')
  await others.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A']))
  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(serials()).toEqual(['A', 'B']))

  const device = cables.listed()![1]!
  told.length = 0
  const account = `'; reboot; '$(reboot)`
  await startConnect(manager, { ...request(device), account })
  expect(phone.portal).toEqual({
    from: 'pc',
    foreground: 0,
    pc_name: `it'****📱"`,
    token: 'a1b2c3',
    user_name: account,
    connectionId: 'abcd_1',
  })
  expect(new Set(phone.commands.map(([program]) => program))).toEqual(new Set(['getprop', 'pm', 'echo', 'am']))
  expect(phone.requests).toMatchObject([
    {
      path: '/version',
      token: 'a1b2c3',
      body: { version: '2.0.0', brolaneVersionCode: 20029, connectionId: 'abcd_1' },
    },
  ])
  expect(told.map(([channel, step, result]) => [channel, (step as { code?: string }).code ?? step, result])).toEqual([
    ...['IN', 'SA', 'SS', 'SF'].map((code) => [Told.CONNECT_BURIED_POINT, code, 'OK']),
    [Told.PHONE_VER_CODE, 20029, undefined],
    [Told.CONNECT_BURIED_POINT, 'VC', 'OK'],
  ])
  const port = firstPort + 100
  expect(await manager.adb.listForwards('B')).toEqual([
    `B tcp:${port} tcp:21380`,
    `B tcp:${port + 1} tcp:21381`,
    `B tcp:${port + 2} tcp:5678`,
    `B tcp:${port + 3} tcp:8903`,
  ])
  expect([...phone.cable!.reverses.keys()]).toEqual(['tcp:5679', 'tcp:8904'])
})

/** The same numbers for the same seed. */
function dice(seed: number) {
  let state = seed
  return (sides: number) => {
    state = (state * 48271) % 2147483647
    return state % sides
  }
}

test.each([1, 2, 3])('phones that come and go, bring-ups and dying adb servers end in order (%i)', async (seed) => {
  cables = await TestCables.lay()
  const { manager, server } = cables
  const phones = await Promise.all(['A', 'B', 'C'].map((serial) => cables.phone(serial)))
  const bringUps: Promise<unknown>[] = []
  const roll = dice(seed)
  for (let step = 0; step < 25; step++) {
    const phone = phones[roll(phones.length)]!
    const id = phone.facts.properties['ro.serialno']!
    const actions = [
      () => phone.plugIn(server.port),
      () => phone.unplug(),
      () => void bringUps.push(startConnect(manager, request({ id, type: 'phone' })).catch(() => {})),
      () => manager.restart(),
      () => manager.adb.kill(),
    ]
    await actions[[0, 0, 1, 2, 2, 2, 3, 4][roll(8)]!]!()
    await wait(roll(40))
  }
  await Promise.all(bringUps)

  // The last list may still name phones of an adb server that has died. A restart empties it; as a job it does so while
  // no refresh runs that could fill it again.
  await manager.addConnectJob(() => manager.restart())
  for (const phone of phones) await phone.plugIn(server.port)
  await vi.waitFor(() => expect(serials()?.toSorted()).toEqual(['A', 'B', 'C']))
  for (const device of cables.listed()!) await startConnect(manager, request(device))
  expect(new Set(['A', 'B', 'C'].map(manager.getPort)).size).toBe(3)

  for (const phone of phones) await phone.unplug()
  await vi.waitFor(() => expect(serials()).toEqual([]))
  expect(await manager.adb.listDevices()).toEqual([])
})
