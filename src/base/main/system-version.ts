/** The operating system's version as the start-up stores it: the major number on Windows, "13.4.1" on macOS. */
import { runCommand, runCommandSync } from '@/platform/main/commands'
import { facts, isWindows } from '@/platform/main/facts'

export function getSysVersion(): string | number {
  const { release, version } = facts
  if (!isWindows()) {
    __log.info(`[mac os version:]${release}`)
    __log.info(`[mac getSysVersion:]${version}`)
    return version
  }
  const kernel = Number.parseInt(release, 10)
  const named = Number(/\d+/.exec(version)?.[0] ?? 10)
  if (named >= 10) {
    __log.info(`[windows win10 getSysVersion:]${named}`)
    return kernel
  }
  try {
    const caption = /\d+/.exec(runCommandSync('wmic', ['os', 'get', 'Caption']))?.[0] ?? 10
    __log.info(`[windows win7 getSysVersion:]${caption}`)
    return caption
  } catch {
    __log.error(`[catch windows win7 getSysVersion:]${version}`)
    return kernel
  }
}

const VERSION_KEY = 'HKLM\\SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion'

/** The major version of Windows as the registry has it; the kernel's where it can't be read. */
export async function getSysVersionByRegistry(): Promise<number> {
  const kernel = Number.parseInt(facts.release, 10)
  if (!isWindows()) return kernel
  try {
    const output = await runCommand('reg', ['query', VERSION_KEY, '/v', 'CurrentMajorVersionNumber'])
    __log.info(`getSystemVersion reg query stdout: ${output}`)
    const value = Number(/CurrentMajorVersionNumber\s+REG_\w+\s+(\S+)/.exec(output)?.[1])
    const major = Number.isNaN(value) ? kernel : value
    __log.info(`getSystemVersion reg query CurrentMajorVersionNumber: ${major}`)
    return major
  } catch (error) {
    __log.info(`getSystemVersion reg query err: ${JSON.stringify(error)}`)
    return kernel
  }
}
