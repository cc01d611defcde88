/** Kills the child programs that an earlier, killed run has left behind. */
import { setTimeout as wait } from 'node:timers/promises'
import { onProgramsChanged, runCommand } from './commands'
import { runPowerShell } from './powershell'
import { openRunJournal } from './run-journal'

/** Most notice by themselves that this program is gone, and exit cleanly within this time. */
const GRACE_MS = 1000

interface LeftProgram {
  pid: number
  mark: string
}

/** Called once, before any program is started. */
export async function endLeftPrograms() {
  const { left, write } = openRunJournal<LeftProgram>('running-programs')
  onProgramsChanged((running) => write([...running].map(([{ pid = 0 }, { mark }]) => ({ pid, mark }))))
  if (left.length) await wait(GRACE_MS)
  for (const { pid, mark } of left) {
    const commandLine = await commandLineOf(pid).catch(() => '')
    if (!mark || !commandLine.includes(mark)) continue
    __log.info(`${commandLine.trim()} was left by an earlier run and is ended`)
    process.kill(pid, 'SIGKILL')
  }
}

/** Rejects when there is no such process. */
function commandLineOf(pid: number): Promise<string> {
  return process.platform === 'win32'
    ? runPowerShell('(Get-CimInstance Win32_Process -Filter "ProcessId=$env:PID_OF_PROGRAM").CommandLine', {
        PID_OF_PROGRAM: String(pid),
      })
    : runCommand('ps', ['-ww', '-o', 'args=', '-p', String(pid)])
}
