import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { installedIn } from '@/platform/main/app-paths'
import { pretend, type PlatformFacts } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { ConnectionMainUtil } from './connection-main-util'

const computer = new ConnectionMainUtil()

test.each<[Partial<PlatformFacts>, boolean]>([
  [{ release: '10.0.19045', cpuModel: 'Some CPU' }, true],
  [{ release: '6.1.7601', cpuModel: 'Some CPU' }, false],
  [{ release: 'unknown', cpuModel: 'Some CPU' }, false],
  [{ platform: 'darwin', release: '22.5.0', cpuModel: 'Apple M2' }, true],
  [{ release: '10.0.22621', cpuModel: 'Snapdragon Compute' }, false],
])('with %j Bluetooth and WLAN are offered: %s', (facts, isOffered) => {
  onTestFinished(pretend(facts))
  computer.getPlatformVersion()
  expect(computer.getIsSupportBleOrWlanConnect()).toBe(isOffered)
})

test('the name is the one that the system shows, and never an absurd one', async () => {
  const name = async (platform: PlatformFacts['platform'], command: string, answer: string | Error) => {
    const undo = [pretend({ platform }), answerCommand(command, answer)]
    await computer.queryHostName()
    for (const restore of undo) restore()
    return computer.getHostName()
  }
  expect(await name('win32', 'cmd', '书房的电脑\r\n')).toBe('书房的电脑')
  expect(await name('win32', 'cmd', 'x'.repeat(101))).toBe('书房的电脑')
  expect(await name('darwin', 'scutil', "Anna's Mac\n")).toBe("Anna's Mac")
  expect(await name('darwin', 'scutil', new Error('no name'))).not.toBe('')
})

test('a port is reached where something listens', async () => {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await expect(computer.telnetIpPort('127.0.0.1', port)).resolves.toBe(true)
  await new Promise((resolve) => server.close(resolve))
  await expect(computer.telnetIpPort('127.0.0.1', port)).rejects.toThrow('ECONNREFUSED')
})

test.skipIf(process.platform === 'win32')('macOS asks its telnet program', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'telnet-'))
  const telnet = join(folder, 'Resources', 'telnet', 'telnet')
  mkdirSync(join(telnet, '..'), { recursive: true })
  writeFileSync(telnet, '#!/bin/sh\nread line\n[ $2 = 82 ] && exec sleep 5\n[ "$1 $2" = "127.0.0.1 80" ]\n')
  chmodSync(telnet, 0o755)
  installedIn(join(folder, 'MacOS'))
  onTestFinished(pretend({ platform: 'darwin' }))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  await expect(computer.telnetIpPort('127.0.0.1', 80)).resolves.toBe(true)
  await expect(computer.telnetIpPort('127.0.0.1', 81)).rejects.toThrow('telnet ended with 1')
  await expect(computer.telnetIpPort('127.0.0.1', 82, 100)).rejects.toThrow('telnet timeout 100ms')
})

test('what is no address reaches no command', async () => {
  const addresses = ['127.0.0.1; reboot', '-f', 'localhost', '']
  onTestFinished(answerCommand('ping', 'pinged'))
  for (const address of addresses) await expect(computer.pingIp(address)).rejects.toThrow('no address')
  await expect(computer.telnetIpPort('127.0.0.1', Number.NaN)).rejects.toThrow('no address')
  expect(await computer.pingIp('127.0.0.1')).toBe('pinged')
})
