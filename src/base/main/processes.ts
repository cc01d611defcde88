/** Looks up other running programs. */
import { runCommand } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'

/** The path of a running program with this file name, such as "adb.exe". */
export async function findProcessPath(fileName: string): Promise<string> {
  if (isMac()) return ''
  const name = fileName.slice(0, -4)
  const output = await runCommand('powershell', [
    '-Command',
    `get-process -Name '${name.replaceAll("'", "''")}' | select-object path | format-list`,
  ])
  const line = output
    .split('\n')
    .map((text) => text.trim().replace(/^Path\s*:\s*/, ''))
    .find((text) => text.endsWith(fileName))
  if (!line) throw new Error('not found ExecutablePath')
  return line
}
