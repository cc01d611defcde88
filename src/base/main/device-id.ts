/** The computer's stable identity for servers and phones. It is made at the first start and kept in the store. */
import { createHash, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { runCommandSync } from '@/platform/main/commands'
import { isWindows } from '@/platform/main/facts'
import { Storage } from '../common/storage'

export function getDeviceId(): string {
  const known = Storage.getItem('newDeviceId')
  if (known) return known
  const id = makeDeviceId()
  // An earlier version may have left its own id there, by which servers still know the computer.
  if (!Storage.has('deviceId')) Storage.setItem('deviceId', id)
  Storage.setItem('newDeviceId', id)
  return id
}

function makeDeviceId(): string {
  try {
    return machineId() + hardwareId()
  } catch (error) {
    globalThis.__log?.error('machineIdSync init error:', error)
    const id = randomUUID().replaceAll('-', '')
    globalThis.__log?.error(`cuid init success :${id}`)
    return id
  }
}

/** A digest of what the operating system calls the machine. */
function machineId(): string {
  return createHash('sha256').update(systemMachineId()).digest('hex')
}

function systemMachineId(): string {
  if (process.platform === 'linux') return readFileSync('/etc/machine-id', 'utf8').trim()
  if (process.platform === 'darwin')
    return property(runCommandSync('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']), 'IOPlatformUUID')
  const output = runCommandSync('reg', ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'])
  return found(/REG_SZ\s+(\S+)/.exec(output))
}

function hardwareId(): string {
  if (isWindows()) {
    const uuid = runCommandSync('wmic', ['csproduct', 'get', 'UUID']).split('\r\r\n')[1]?.trim()
    if (!uuid) throw new Error('no product UUID')
    return uuid
  }
  return property(runCommandSync('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']), 'IOPlatformSerialNumber')
}

const property = (listing: string, name: string) =>
  found(new RegExp(`"${name}"\\s*=\\s*"([^"]*)"`).exec(listing)).trim()

function found(match: RegExpExecArray | null): string {
  if (!match?.[1]) throw new Error('no machine id')
  return match[1]
}
