/**
 * The one place where the program runs other programs. Arguments go as a list, never through a shell. A command of a
 * system that this machine isn't (`wmic` on Linux) is answered from `recorded-commands.ts`.
 */
import { execFile, execFileSync, spawn, type ChildProcess, type SpawnOptions } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { recordedAnswer } from './recorded-commands'

export interface RunOptions {
  cwd?: string
  timeout?: number
  /** Added to this program's own environment. */
  env?: Record<string, string>
  /** The command shows a dialog. It is killed when this program ends, since nobody needs the answer then. */
  isDialog?: boolean
  /** How the output's bytes are read; UTF-8 when absent. */
  encoding?: 'utf8' | 'gb18030'
}

const MAX_OUTPUT = 64 * 1024 * 1024

/** Runs a command and returns its output. Rejects when it can't be started or fails. */
export function runCommand(program: string, args: string[] = [], options: RunOptions = {}): Promise<string> {
  const recorded = recordedAnswer(program, args)
  if (recorded !== undefined) return recorded instanceof Error ? Promise.reject(recorded) : Promise.resolve(recorded)
  return new Promise((resolve, reject) => {
    const { cwd, timeout, isDialog } = options
    const env = { ...process.env, ...options.env }
    const child = execFile(
      program,
      args,
      // Besides its console, Windows would also hide the first window of the command.
      { cwd, timeout, env, encoding: 'buffer', maxBuffer: MAX_OUTPUT, windowsHide: !isDialog },
      (error, stdout) => {
        if (error) reject(error)
        else resolve(read(stdout, options))
      },
    )
    if (isDialog) endWithThisProgram(child)
  })
}

/**
 * Runs a command that reads `input` and prints nothing of interest. Rejects when it can't be started or fails. What it
 * leaves running in the background, as the clipboard tools of Linux do, isn't waited for.
 */
export async function feedCommand(program: string, args: string[], input: string): Promise<void> {
  const recorded = recordedAnswer(program, args)
  if (recorded instanceof Error) throw recorded
  if (recorded !== undefined) return
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  // A command that ends without reading tells why by its exit code.
  child.stdin.on('error', () => {}).end(input)
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error(`${program} ended with ${code}`)
}

/** Like `runCommand`, but blocks the main process. Only for what the first start can't go on without. */
export function runCommandSync(program: string, args: string[] = [], options: RunOptions = {}): string {
  const recorded = recordedAnswer(program, args)
  if (recorded instanceof Error) throw recorded
  if (recorded !== undefined) return recorded
  const { cwd, timeout } = options
  return read(
    execFileSync(program, args, { cwd, timeout, maxBuffer: MAX_OUTPUT, windowsHide: true, stdio: 'pipe' }),
    options,
  )
}

function read(output: Buffer, { encoding = 'utf8' }: RunOptions): string {
  return new TextDecoder(encoding).decode(output)
}

/** A program that lives no longer than this one. */
interface StartedProgram {
  /** A string in its command line, to recognise the process by: process ids are reused. */
  mark: string
  end(): unknown
}

const running = new Map<ChildProcess, StartedProgram>()
let tellChange = (_running: typeof running) => {}

/** The listener is called at once with the programs that already run. */
export function onProgramsChanged(listener: typeof tellChange) {
  tellChange = listener
  tellChange(running)
}

/**
 * Where a native helper program isn't installed, the stand-in named by TOLVANE_HELPER_STAND_IN runs in its place. Returns
 * Node's arguments for that: the script and the program's name.
 */
function standInFor(program: string): string[] | undefined {
  const standIn = process.env.TOLVANE_HELPER_STAND_IN
  return standIn && /[\\/]/.test(program) && !existsSync(program) ? [standIn, basename(program)] : undefined
}

/** Like `runCommand`, for a native helper program: its stand-in may run instead. */
export function runHelperProgram(program: string, args: string[], options: RunOptions = {}): Promise<string> {
  const standIn = standInFor(program)
  return standIn
    ? runCommand(process.execPath, [...standIn, ...args], { ...options, cwd: undefined })
    : runCommand(program, args, options)
}

/**
 * Starts a program that goes on beside this one, or its stand-in. Give console programs `windowsHide`, or Windows opens a
 * console for them, and no others: it would hide their first window.
 */
export function startProgram(program: string, args: string[] = [], options: SpawnOptions = {}): ChildProcess {
  const standIn = standInFor(program)
  const child = standIn
    ? spawn(process.execPath, [...standIn, ...args], { ...options, cwd: undefined, windowsHide: true })
    : spawn(program, args, options)
  // A program that can't be started reports it here; without a listener that would end the main process.
  child.on('error', () => {})
  if (!options.detached) endWithThisProgram(child)
  return child
}

/** Kills the child when this program ends or, after a crash, at the next start. */
export function endWithThisProgram(child: ChildProcess, options: Partial<StartedProgram> = {}) {
  if (!child.pid) return
  const [program = '', script = ''] = child.spawnargs
  const mark = program === process.execPath ? script : program
  running.set(child, { mark, end: () => child.kill('SIGKILL'), ...options })
  tellChange(running)
  child.on('exit', () => {
    if (running.delete(child)) tellChange(running)
  })
}

/** Ends every program that was started to live no longer than this one, and waits for those that end in order. */
export async function endStartedPrograms() {
  await Promise.all([...running.values()].map(({ end }) => end()))
  running.clear()
  tellChange(running)
}
