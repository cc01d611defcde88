/**
 * Ends what a killed run has left behind: each run notes which programs it has started to live no longer than itself, and
 * the next start ends those that still run.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { onProgramsChanged, runCommand } from './commands'

/** A running program, and the path by which its command line is known again: numbers are given to others later. */
interface StartedProgram {
  pid: number
  path: string
}

/** Called once, before any program is started. */
export async function endLeftPrograms(noteFile: string) {
  const left = readNote(noteFile)
  onProgramsChanged((running) => {
    const programs = [...running].map(({ pid, spawnargs: [program = '', script = ''] }) => ({
      pid,
      path: program === process.execPath ? script : program,
    }))
    writeNote(noteFile, programs)
  })
  for (const { pid, path } of left) {
    const commandLine = await commandLineOf(pid).catch(() => '')
    if (!path || !commandLine.includes(path)) continue
    __log.info(`${path} was left by an earlier run and is ended`)
    process.kill(pid, 'SIGKILL')
  }
}

function readNote(file: string): StartedProgram[] {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return []
  }
}

function writeNote(file: string, programs: object[]) {
  try {
    if (programs.length) writeFileSync(file, JSON.stringify(programs))
    else rmSync(file, { force: true })
  } catch (error) {
    __log.error('The started programs could not be noted: ', error)
  }
}

/** Rejects when there is no such process. */
function commandLineOf(pid: number): Promise<string> {
  return process.platform === 'win32'
    ? runCommand('powershell', ['-Command', `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`])
    : runCommand('ps', ['-ww', '-o', 'args=', '-p', String(pid)])
}
