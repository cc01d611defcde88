/** The processor's architecture, as the analytics of the program's start name it. */
import { commonLog } from '@/base/common/log'
import { runCommand } from '@/platform/main/commands'
import { facts, isMac } from '@/platform/main/facts'

/** By the architecture numbers that Windows reports. */
const ARCHITECTURES: Record<number, string> = { 0: 'x86', 5: 'arm64', 6: 'Intel Itanium-based', 9: 'x64', 12: 'arm64' }

/** Null when the system doesn't tell. */
export async function getArchModule(): Promise<string | null> {
  try {
    const name = await (isMac() ? askMac() : askWindows())
    commonLog(`processor architecture: ${name}`)
    return name
  } catch (error) {
    commonLog(`processor architecture is unknown: ${error}`)
    return null
  }
}

async function askWindows(): Promise<string | null> {
  const [, number] = (await runCommand('wmic', ['cpu', 'get', 'architecture'])).split('\n')
  return number?.trim() ? (ARCHITECTURES[Number(number)] ?? null) : null
}

async function askMac(): Promise<string | null> {
  const system = await runCommand('uname', ['-a'])
  if (!system) return null
  return system.includes('ARM') || facts.arch === 'arm64' ? 'arm64' : 'x64'
}
