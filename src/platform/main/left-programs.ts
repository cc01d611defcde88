/** Ends the programs that a killed run had started to live no longer than itself. */
import { onProgramsChanged, runCommand } from './commands'
import { openRunNote } from './run-note'

/** A running program, and the path by which its command line is known again: numbers are given to others later. */
interface StartedProgram {
  pid: number
  path: string
}

/** Called once, before any program is started. */
export async function endLeftPrograms() {
  const { left, write } = openRunNote<StartedProgram>('running-programs')
  onProgramsChanged((running) => {
    const programs = [...running].map(({ pid = 0, spawnargs: [program = '', script = ''] }) => ({
      pid,
      path: program === process.execPath ? script : program,
    }))
    write(programs)
  })
  for (const { pid, path } of left) {
    const commandLine = await commandLineOf(pid).catch(() => '')
    if (!path || !commandLine.includes(path)) continue
    __log.info(`${path} was left by an earlier run and is ended`)
    process.kill(pid, 'SIGKILL')
  }
}

/** Rejects when there is no such process. */
function commandLineOf(pid: number): Promise<string> {
  return process.platform === 'win32'
    ? runCommand('powershell', ['-Command', `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`])
    : runCommand('ps', ['-ww', '-o', 'args=', '-p', String(pid)])
}
