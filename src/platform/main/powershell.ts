/** Runs scripts on Windows. */
import { runCommand, type RunOptions } from './commands'

/**
 * The values reach the script as environment variables, `$env:NAME`. Written into its text they could become part of
 * the script: PowerShell takes more characters for quotes than there are on a keyboard.
 */
export function runPowerShell(script: string, values: Record<string, string> = {}, options: RunOptions = {}) {
  return runCommand('powershell', ['-NoProfile', '-STA', '-Command', script], { ...options, env: values })
}
