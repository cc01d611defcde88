/** Looks up other running programs. */
import { isMac } from '@/platform/main/facts'
import { runPowerShell } from '@/platform/main/powershell'

/** The path of a running program with this file name, such as "adb.exe". */
export async function findProcessPath(fileName: string): Promise<string> {
  if (isMac()) return ''
  const script = 'get-process -Name $env:PROGRAM_NAME | select-object path | format-list'
  const output = await runPowerShell(script, { PROGRAM_NAME: fileName.slice(0, -4) })
  const line = output
    .split('\n')
    .map((text) => text.trim().replace(/^Path\s*:\s*/, ''))
    .find((text) => text.endsWith(fileName))
  if (!line) throw new Error('not found ExecutablePath')
  return line
}
