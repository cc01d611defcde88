import { execFileSync, spawnSync } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { runCommand } from '@/platform/main/commands'
import { startAdbServer, type StandInAdbServer } from '../../../../stand-ins/adb'
import { startPhone, type StandInPhone } from '../../../../stand-ins/phone'
import { AdbClient } from './adb-client'
import { isDeviceNotFound } from './fail-error'
import { shellWord } from './shell-word'

/**
 * Words that a shell would split, expand, run or drop if they weren't quoted. They serve twice: in
 * a local `sh`, and as extras of a service started on the phone.
 */
const NAMES = [
  `it's "quoted"`,
  '$(reboot) `reboot` $HOME',
  '; rm -rf / #',
  '手机 📱\nline two',
  `'; reboot; '`,
  '-n',
  '',
]

test.skipIf(process.platform === 'win32').each(NAMES)('%j stays one word in a shell', (name) => {
  // `printf` repeats its format for further arguments, so a name broken into several words would
  // come out without the spaces between them and fail the comparison.
  expect(execFileSync('sh', ['-c', `printf %s ${shellWord(name)}`]).toString()).toBe(name)
})

/**
 * Port 0 lets the system choose. The port is released again before it is returned, so nothing
 * reserves it until the caller binds it.
 */
async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}

// The real server is tried where adb is installed; the client starts it.
const hasAdb = spawnSync('adb', ['version']).status === 0
const servers = [{ name: 'the stand-in server' }, ...(hasAdb ? [{ name: 'the real server', isReal: true }] : [])]

describe.each(servers)('with $name', ({ isReal = false }) => {
  const folder = mkdtempSync(join(tmpdir(), 'adb-'))
  let server: StandInAdbServer | undefined
  let phone: StandInPhone
  let adb: AdbClient
  let serial: string
  let port: number

  beforeAll(async () => {
    if (!isReal) server = await startAdbServer()
    port = server?.port ?? (await freePort())
    adb = new AdbClient({
      host: '127.0.0.1',
      port,
      startServer: () => runCommand('adb', ['-P', String(port), 'start-server']),
    })
    // Asked before the phone is plugged in, because this first request is what gets a real server
    // started on the port.
    expect(await adb.version()).toBeGreaterThanOrEqual(39)
    phone = await startPhone()
    await phone.plugIn(port)
    // The server may list the phone late or in another state at first. The serial is read once
    // exactly one device is ready.
    await vi.waitFor(async () => expect(await adb.listDevices()).toMatchObject([{ type: 'device' }]))
    serial = (await adb.listDevices())[0]!.id
  })
  // The phone outlives each test, so failures set by one must not reach the next.
  // `debuggingAllowed` isn't reset here; the test that changes it sets it back itself.
  afterEach(() => Object.assign(phone.behaviour, { activityError: '', serviceError: '', companionInstalled: true }))
  // The optional calls cover a `beforeAll` that failed before it had set everything.
  afterAll(async () => {
    await phone?.close()
    await adb?.kill()
    server?.stop()
    rmSync(folder, { recursive: true })
  })

  test('the phone is asked, started and reached through forwards', async () => {
    expect(await adb.getProperties(serial)).toMatchObject({ 'ro.product.brand': 'quor', 'ro.build.version.sdk': '34' })
    expect(await adb.isInstalled(serial, 'com.quor.tessfin')).toBe(true)
    expect(await adb.isInstalled(serial, 'com.example.none')).toBe(false)

    // Gives `name 0` to `name 6` and a number, so the comparison below also shows that 7 arrives
    // as a number and not as '7'.
    const extras = { ...Object.fromEntries(NAMES.map((name, index) => [`name ${index}`, name])), number: 7 }
    await adb.startService(serial, { component: 'com.quor.tessfin/.service.AdbPortalService', extras })
    expect(phone.portal).toEqual(extras)

    const local = await freePort()
    await adb.forward(serial, `tcp:${local}`, 'tcp:21380')
    expect(await adb.listForwards(serial)).toEqual([`${serial} tcp:${local} tcp:21380`])
    expect((await fetch(`http://127.0.0.1:${local}/test`)).status).toBe(200)

    // The opposite direction: the phone dials its own port 5679 and reaches this server. The
    // server closes after its text, which lets `readAll` finish.
    const computer = createServer((socket) => socket.end('from the computer'))
    await new Promise<void>((resolve) => computer.listen(0, '127.0.0.1', resolve))
    await adb.reverse(serial, 'tcp:5679', `tcp:${(computer.address() as AddressInfo).port}`)
    expect(await adb.listReverses(serial)).toHaveLength(1)
    expect((await adb.readAll(phone.cable!.dial(5679))).toString()).toBe('from the computer')
    computer.close()
  })

  test('failures are told in the words of the phone or the server', async () => {
    Object.assign(phone.behaviour, { serviceError: 'Not found; no service started.' })
    // The anchors demand the phone's sentence alone, with nothing put before or after it.
    await expect(adb.startService(serial, { component: 'a/.b' })).rejects.toThrow(/^Not found; no service started\.$/)
    const error = await adb.forward('nobody', 'tcp:1', 'tcp:1').catch((failure: unknown) => failure)
    expect(error).toMatchObject({ name: 'FailError', message: "Failure: 'device 'nobody' not found'" })
    expect(isDeviceNotFound(error)).toBe(true)
  })

  test('a package arrives whole and leaves nothing behind', async () => {
    // Windows allows no double quotes in file names, so only the apostrophe and the space are
    // tried there.
    const apk = join(folder, process.platform === 'win32' ? `it's new.apk` : `it's "new".apk`)
    writeFileSync(apk, Buffer.alloc(1_000_000, 'apk'))
    // Taken before both installs and compared after them, so a temporary file left by either the
    // refused or the successful one would show.
    const files = new Set(phone.facts.files.keys())
    await expect(adb.install(serial, { apk })).rejects.toThrow('INSTALL_FAILED_USER_RESTRICTED')
    await adb.install(serial, { apk, args: ['-V12345678'] })
    expect(phone.installed).toEqual([1_000_000])
    expect(new Set(phone.facts.files.keys())).toEqual(files)
    await expect(adb.install(serial, { apk: join(folder, 'missing.apk') })).rejects.toThrow('ENOENT')
  })

  test('devices that come, change and go are told, and so is the end of the server', async () => {
    const heard: string[] = []
    // Joins the event with the device's type, as in 'added offline'. Without a type the event
    // stands alone, as in 'removed'.
    const hear = (what: string) => (device?: unknown) =>
      void heard.push([what, (device as { type?: string })?.type].filter(Boolean).join(' '))
    // Set before the phone returns, so that it first appears as not yet usable, and tracking
    // starts with no device listed.
    phone.behaviour.debuggingAllowed = false
    await phone.unplug()
    await adb.trackDevices({
      added: hear('added'),
      changed: hear('changed'),
      removed: hear('removed'),
      ended: hear('ended'),
      failed: hear('failed'),
    })
    await phone.plugIn(port)
    // Either state may be the first one reported, so both are accepted.
    await vi.waitFor(() => expect(heard.at(-1)).toMatch(/^added (offline|unauthorized)$/))
    phone.behaviour.debuggingAllowed = true
    phone.cable!.allow()
    await vi.waitFor(() => expect(heard.at(-1)).toBe('changed device'))
    await phone.unplug()
    await vi.waitFor(() => expect(heard.at(-1)).toBe('removed'))
    await adb.kill()
    await vi.waitFor(() => expect(heard.slice(-2)).toEqual(['ended', 'failed']))
  })
})
