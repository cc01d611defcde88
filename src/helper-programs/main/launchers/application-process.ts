/**
 * `ApplicationProcess`: starts one kind of native helper program, keeps track of the running ones by their `appHashId`,
 * reports when they run and end, and kills them. The helper hub picks the launcher; each subclass is a single instance.
 */
import { ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { commonLog } from '@/base/common/log'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'

export type LaunchParams = Record<string, unknown>

/** A running program, or a proxy for one that another program runs. */
export interface HelperProcess {
  kill(): unknown
  on(event: 'error' | 'message', listener: (value: unknown) => void): unknown
  on(event: 'exit' | 'close', listener: (code: number | null, signal: string | number | null) => void): unknown
  on(event: 'disconnect', listener: () => void): unknown
}

/** In ms. */
export const LAUNCHER_TIMES = {
  /** How long a program that was told to end may take for that before it is forced to. */
  ending: 2000,
}

type Launcher = new () => ApplicationProcess
const instances = new Map<Launcher, ApplicationProcess>()

/** A program's path: beside the executable on Windows, in the bundle on macOS. "" when it doesn't exist for this system. */
export function programPath({ windows = '', mac = '' }): string {
  if (isMac()) return mac && join(appPaths.resources, mac)
  return windows && join(appPaths.exeDir, windows)
}

export class ApplicationProcess {
  /** The program that was started last under each id. */
  readonly processInstanceMap = new Map<string, HelperProcess>()
  /** All running programs, including those replaced by a later start under the same id. */
  private readonly running = new Map<HelperProcess, string>()
  private readonly starting = new Set<{ appHashId: string; isKilled: boolean }>()

  static getInstance<T extends ApplicationProcess>(this: new () => T): T {
    const instance = instances.get(this) ?? new this()
    instances.set(this, instance)
    return instance as T
  }

  get executePath(): string {
    return programPath({ windows: 'example/win-ia32-unpacked/example.exe' })
  }

  /** Starts and tracks the program. `onAlive` gets true once it runs, and false when it ends or fails to start. */
  async launchProcess(appHashId: string, params: LaunchParams, onAlive: (isAlive: boolean) => void): Promise<void> {
    commonLog(
      `[connectionModule][ApplicationProcess] launchProcess appHashId = ${appHashId} params: ${JSON.stringify(params)}`,
    )
    const start = { appHashId, isKilled: false }
    this.starting.add(start)
    try {
      const helper = await this.launchWorkerProcess(appHashId, params)
      if (start.isKilled) {
        helper?.kill()
        throw new Error('killed while it was being started')
      }
      // A missing program may have emitted its end already, and would then count as running for good.
      if (helper instanceof ChildProcess && !helper.pid) throw new Error(`${helper.spawnfile} could not be started`)
      if (helper) this.track(appHashId, helper, onAlive)
      else onAlive(false)
    } catch (error) {
      onAlive(false)
      throw error
    } finally {
      this.starting.delete(start)
    }
  }

  protected async launchWorkerProcess(_appHashId: string, _params: LaunchParams): Promise<HelperProcess | undefined> {
    throw new Error('method is undefined')
  }

  /** Kills the programs of one id, or all of this launcher. Their exits are not waited for. */
  async killProcess(appHashId?: string): Promise<void> {
    const isMeant = (id: string) => appHashId === undefined || id === appHashId
    for (const start of this.starting) if (isMeant(start.appHashId)) start.isKilled = true
    const killed = [...this.running].filter(([, id]) => isMeant(id))
    for (const [helper, id] of killed) {
      this.running.delete(helper)
      this.processInstanceMap.delete(id)
    }
    await Promise.all(killed.map(([helper]) => end(helper)))
  }

  isAlive(appHashId: string): boolean {
    return this.processInstanceMap.has(appHashId)
  }

  private isStarting(appHashId: string): boolean {
    return [...this.starting].some((start) => start.appHashId === appHashId)
  }

  getPrpcessById(appHashId?: string): HelperProcess[] {
    if (appHashId === undefined) return [...this.processInstanceMap.values()]
    const helper = this.processInstanceMap.get(appHashId)
    return helper ? [helper] : []
  }

  /** Starts this launcher's program, with none of its streams connected. */
  protected start(args: string[], options: { detached?: boolean } = {}): ChildProcess {
    if (!this.executePath) throw new Error('The program does not exist on this system')
    return startProgram(this.executePath, args, { stdio: 'ignore', ...options })
  }

  private track(appHashId: string, helper: HelperProcess, onAlive: (isAlive: boolean) => void) {
    const log = (text: string) => commonLog(`[ApplicationProcess] (appHashId=${appHashId}) ${text}`)
    let hasEnded = false
    const ended = () => {
      // Report only once: a second report could abort the opening of the next program.
      if (hasEnded) return
      hasEnded = true
      this.running.delete(helper)
      if (this.processInstanceMap.get(appHashId) === helper) this.processInstanceMap.delete(appHashId)
      if (!this.isAlive(appHashId) && !this.isStarting(appHashId)) onAlive(false)
    }
    helper.on('error', (error) => log(`onerror ${error}`))
    helper.on('message', (message) => log(`onmessage ${JSON.stringify(message)}`))
    helper.on('exit', (code, signal) => {
      log(`onexit: code=${code},signal=${signal}`)
      ended()
    })
    helper.on('close', (code, signal) => {
      log(`onclose: code=${code},signal=${signal}`)
      ended()
    })
    helper.on('disconnect', () => log('ondisconnect'))
    this.running.set(helper, appHashId)
    this.processInstanceMap.set(appHashId, helper)
    onAlive(true)
  }
}

/** A program that doesn't heed the request would block the next one under its id. */
function end(helper: HelperProcess): unknown {
  if (helper instanceof ChildProcess) {
    const force = setTimeout(() => helper.kill('SIGKILL'), LAUNCHER_TIMES.ending)
    force.unref()
    helper.on('exit', () => clearTimeout(force))
  }
  return helper.kill()
}
