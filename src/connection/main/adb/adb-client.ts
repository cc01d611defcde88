/** A client of the adb server: attached devices, and what the device manager does on them. */
import { randomUUID } from 'node:crypto'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { FailError } from './fail-error'
import { checkStarted, intentArguments, type Intent } from './intent'
import { sendFile } from './send-file'
import { AdbServerLink, expectOkay, readAnswer, type AdbServerSettings } from './server-link'
import { shellWord } from './shell-word'
import { followDevices, readDevices, type AdbDevice, type DeviceListener, type DeviceTracker } from './track-devices'

export interface AdbInstall {
  apk: string
  /** Further arguments of the install. */
  args?: string[]
}

export class AdbClient {
  private readonly server: AdbServerLink

  constructor(settings: AdbServerSettings) {
    this.server = new AdbServerLink(settings)
  }

  /** The version of the server's protocol. */
  async version(): Promise<number> {
    return Number.parseInt(await this.server.text('host:version'), 16)
  }

  /** Ends the server, and completes when it has gone. */
  async kill() {
    const socket = await this.server.connectIfRunning()
    if (!socket) return
    const gone = new Promise((resolve) => socket.once('close', resolve))
    socket.write('0009host:kill')
    socket.resume()
    await gone
  }

  async trackDevices(listener: DeviceListener): Promise<DeviceTracker> {
    return followDevices(await this.server.request('host:track-devices'), listener)
  }

  async listDevices(): Promise<AdbDevice[]> {
    return readDevices(await this.server.text('host:devices'))
  }

  async getProperties(serial: string): Promise<Record<string, string>> {
    const output = await this.run(serial, 'getprop')
    const lines = output.matchAll(/^\[(.*?)\]: \[([^]*?)\]\r?$/gm)
    const properties = Object.fromEntries(Array.from(lines, ([, name, value]) => [name!, value!]))
    if (!Object.keys(properties).length) throw new Error(`No properties: ${output}`)
    return properties
  }

  async isInstalled(serial: string, name: string): Promise<boolean> {
    // The point at the end tells "not installed" from a phone that left before it could answer.
    const output = await this.run(serial, `pm path ${shellWord(name)} 2>/dev/null; echo .`)
    if (!output.trimEnd().endsWith('.')) throw new Error('The phone has not answered')
    return /^package:/m.test(output)
  }

  async install(serial: string, { apk, args = [] }: AdbInstall) {
    const target = `/data/local/tmp/${randomUUID()}.apk`
    await sendFile(await this.server.onDevice(serial, 'sync:'), apk, target)
    try {
      const output = await this.run(serial, ['pm install -r', ...args.map(shellWord), target].join(' '))
      if (!/^Success/m.test(output)) throw new Error(output.trim() || 'The phone has not answered')
    } finally {
      // This fails when the phone has left, and must not hide the install's own error.
      await this.run(serial, `rm -f ${target}`).catch(() => {})
    }
  }

  /** Runs a command line on the device. Its output ends when the command does. */
  shell(serial: string, command: string): Promise<Readable> {
    return this.server.onDevice(serial, `shell:${command}`)
  }

  readAll(output: Readable): Promise<Buffer> {
    return buffer(output)
  }

  async startActivity(serial: string, intent: Intent) {
    checkStarted(await this.run(serial, `am start ${intentArguments(intent)}`))
  }

  async startService(serial: string, intent: Intent) {
    checkStarted(await this.run(serial, `am startservice ${intentArguments(intent)}`))
  }

  /** Forwards a local port to one on the device. Both are written "tcp:" and the number. */
  async forward(serial: string, local: string, remote: string) {
    try {
      const socket = await this.server.request(`host-serial:${serial}:forward:${local};${remote}`)
      await expectOkay(socket).finally(() => socket.destroy())
    } catch (error) {
      // The server gives no reason here when the device has left, but does when asked for the device's state.
      if (error instanceof FailError) await this.server.text(`host-serial:${serial}:get-state`)
      throw error
    }
  }

  async listForwards(serial: string): Promise<string[]> {
    const lines = (await this.server.text(`host-serial:${serial}:list-forward`)).split('\n')
    return lines.filter((line) => line.startsWith(`${serial} `))
  }

  /** Forwards a port on the device to a local one. */
  async reverse(serial: string, remote: string, local: string) {
    const socket = await this.server.onDevice(serial, `reverse:forward:${remote};${local}`)
    await expectOkay(socket).finally(() => socket.destroy())
  }

  async listReverses(serial: string): Promise<string[]> {
    const text = await readAnswer(await this.server.onDevice(serial, 'reverse:list-forward'))
    return text.split('\n').filter(Boolean)
  }

  private async run(serial: string, command: string): Promise<string> {
    return (await buffer(await this.shell(serial, command))).toString()
  }
}
