/**
 * Which system the program runs on: the one place that knows. Many rules of the program tell only Windows and macOS
 * apart, so on Linux this says Windows 10. TOLVANE_PLATFORM sets it to `win32` or `darwin`.
 */
import { readFileSync } from 'node:fs'
import os from 'node:os'

export interface PlatformFacts {
  platform: 'win32' | 'darwin'
  /** The kernel's release, such as "10.0.19045". */
  release: string
  /** The system's name with its version, such as "Windows 10 Pro". */
  version: string
  arch: string
  cpuModel: string
}

const KERNELS = { win32: '10.0.19045', darwin: '22.5.0' }
const VERSIONS = { win32: 'Windows 10 Pro', darwin: '13.4.1' }

export const facts: PlatformFacts = readFacts()

function readFacts(): PlatformFacts {
  const wanted = process.env.TOLVANE_PLATFORM
  const platform = wanted === 'darwin' || (!wanted && process.platform === 'darwin') ? 'darwin' : 'win32'
  const isReal = platform === process.platform
  return {
    platform,
    release: isReal ? os.release() : KERNELS[platform],
    version: isReal ? realVersion() : VERSIONS[platform],
    arch: process.arch,
    cpuModel: os.cpus()[0]?.model ?? '',
  }
}

/** On macOS Node gives the kernel's banner in place of the system's version. */
function realVersion(): string {
  if (process.platform !== 'darwin') return os.version()
  const list = readFileSync('/System/Library/CoreServices/SystemVersion.plist', 'utf8')
  return /<key>ProductVersion<\/key>\s*<string>(.*?)</.exec(list)?.[1] ?? os.release()
}

/** True when the system is really the one that the facts name, so that its own commands are there. */
export const isRealSystem = () => facts.platform === process.platform
/** Whether there is a screen on which somebody could see a window. */
export const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
export const isWindows = () => facts.platform === 'win32'
export const isMac = () => facts.platform === 'darwin'

/** For tests: overrides the facts until the returned function is called. */
export function pretend(other: Partial<PlatformFacts>): () => void {
  const before = { ...facts }
  Object.assign(facts, other)
  return () => void Object.assign(facts, before)
}
