/**
 * `WinServicesManager`: asks Windows about the maker's connect and sync services and installs and starts them. What
 * needs administrator rights runs through the elevation script, which asks the user.
 */
import { EventEmitter } from 'node:events'
import { basename, dirname } from 'node:path'
import { commonLog } from '@/base/common/log'
import { PathUtil } from '@/base/main/paths'
import { WinServiceStatus, type SystemServiceName } from '@/helper-programs/common/system-services'
import { handle } from '@/platform/main/channels'
import { runCommand } from '@/platform/main/commands'
import { facts, isWindows } from '@/platform/main/facts'

const FIRST_SUPPORTED_RELEASE = 7
const DOES_NOT_EXIST = 1060
/** The elevation script adds this to a failed command's exit code for each command that succeeded before. */
const COMMAND_DONE = 65536

const log = (text: string) => commonLog(`[WindowsServicesManager]${text}`)

export interface ServiceOptions {
  name: string
  description: string
  /** The path of the service's program. */
  script: string
}

/** A service that is being installed or started. Its events report the progress. */
class WindowsService extends EventEmitter<{ install: []; start: []; error: [error: CommandError] }> {
  constructor(readonly options: ServiceOptions) {
    super()
  }
}

type CommandError = Error & { code?: unknown }

const COMMANDS = {
  deleteService: ({ name }: ServiceOptions) => ['sc', 'delete', name],
  installService({ name, script }: ServiceOptions) {
    // Without quotes of its own, Windows would first try C:\Program.exe for a path below C:\Program Files.
    return ['sc', 'create', name, 'binpath=', `"${script}"`, 'type=', 'own', 'start=', 'auto', 'displayname=', name]
  },
  /** Tells Windows to restart the service when it fails. */
  failureService({ name }: ServiceOptions) {
    // The "-" lets the next command run also when this one fails.
    return ['-sc', 'failure', name, 'reset=86400', 'actions=restart/1000/restart/1000/restart/1000']
  },
  startService: ({ name }: ServiceOptions) => ['NET', 'START', name],
  enableService: ({ name }: ServiceOptions) => ['sc', 'config', name, 'start=auto'],
}
type Operation = keyof typeof COMMANDS

/** As programs on Windows read their command line. */
const quoted = (word: string) => (/[\s"]/.test(word) ? `"${word.replaceAll('"', '\\"')}"` : word)

/** One running program. Further columns are keyed by their header, without spaces. */
export type ProcessRecord = Record<string, string> & {
  serviceName: string
  sessionName: string
  session: string
  memory: string
}

export class WinServicesManager {
  private static instance?: WinServicesManager

  readonly isSupport = isWindows() && Number.parseInt(facts.release, 10) >= FIRST_SUPPORTED_RELEASE

  static getInstance() {
    return (this.instance ??= new this())
  }

  /**
   * Runs commands in turn with administrator rights, for which the user is asked once. A failure ends it, except that
   * of a command that begins with "-".
   */
  static async execute(...commands: string[][]): Promise<void> {
    const elevate = PathUtil.getElevatePath()
    const line = commands.map((words) => words.map(quoted).join(' ')).join(' / ')
    log(` cmd: "${elevate}" ${line}`)
    // Not as arguments, where cmd would take an "&" in a path for the end of the command.
    const options = { cwd: dirname(elevate), env: { ELEVATED_COMMANDS: line } }
    await runCommand('cmd', ['/c', `.\\${basename(elevate)}`], options)
  }

  /** The running programs; none when the system doesn't tell. */
  static async list(): Promise<ProcessRecord[]> {
    try {
      return readProcessList(await runCommand('tasklist', ['/FO', 'CSV']))
    } catch {
      return []
    }
  }

  constructor() {
    log(` isSupportSystem: ${this.isSupport}`)
  }

  async queryProcList(): Promise<ProcessRecord[]> {
    if (!this.isSupport) throw new Error('not support')
    return WinServicesManager.list()
  }

  /** Whether one of these programs runs. Their names count without regard to case. */
  async checkProcessStatus(imageNames: string | string[]): Promise<boolean> {
    if (!this.isSupport) {
      log(' checkProcessStatus isSupportSystem: false')
      return false
    }
    log(` checkProcessStatus names: ${imageNames}`)
    const wanted = new Set([imageNames].flat().map((name) => name.toLowerCase()))
    if (!wanted.size) return false
    const isRunning = (await this.queryProcList()).some(({ serviceName }) => wanted.has(serviceName.toLowerCase()))
    log(` checkProcessStatus res: ${isRunning}`)
    return isRunning
  }

  async getServiceStatus(name: string): Promise<WinServiceStatus> {
    if (!this.isSupport) throw new Error('not support')
    try {
      const output = (await runCommand('sc', ['query', name])).replaceAll('\r\n', ';')
      log(`[getServiceStatus] ${name}: ${output}`)
      return /;\s*STATE\s*:[^;]*RUNNING\s*;/.test(output) ? WinServiceStatus.STARTED : WinServiceStatus.NOT_STARTED
    } catch (error) {
      return (error as CommandError).code === DOES_NOT_EXIST ? WinServiceStatus.NOT_INSTALLED : WinServiceStatus.UNKNOW
    }
  }

  /** Has the service installed and started, without waiting for that. False when it can't be done. */
  openService(options: ServiceOptions): WindowsService | false {
    log(` startService options: ${JSON.stringify(options)}`)
    if (!this.isSupport || !options.name || !options.script) return false
    const service = new WindowsService(options)
    service.on('error', (error) => logServiceError(options.name, error))
    void this.bringUp(service)
    return service
  }

  private async bringUp(service: WindowsService) {
    const status = await this.getServiceStatus(service.options.name)
    const setup = ['installService', 'failureService', 'startService'] as const
    if (status === WinServiceStatus.NOT_INSTALLED) await this.run(service, ...setup)
    if (status !== WinServiceStatus.NOT_STARTED) return
    log('[openService] delete service start')
    await this.run(service, 'deleteService', ...setup)
  }

  /** Does these in turn, and raises what happened on the service. Returns the error that ended it. */
  private async run(service: WindowsService, ...operations: Operation[]): Promise<true | CommandError> {
    const commands = operations.map((operation) => COMMANDS[operation](service.options))
    const error = await WinServicesManager.execute(...commands).then(
      () => undefined,
      (reason: CommandError) => reason,
    )
    // The system's own errors have strings for codes.
    const code = Number(error?.code) || 0
    const done = error ? Math.floor(code / COMMAND_DONE) : operations.length
    for (const operation of operations.slice(0, done)) {
      if (operation !== 'failureService') log(`[${operation}] cmd succ`)
      if (operation === 'installService') service.emit('install')
      if (operation === 'startService') service.emit('start')
    }
    if (!error) return true
    if (code) error.code = code % COMMAND_DONE
    log(`[${operations[done]}] err: ${error}`)
    service.emit('error', error)
    return error
  }

  /** @public */
  installService = (service: WindowsService) => this.run(service, 'installService')
  /** @public */
  failureService = (service: WindowsService) => this.run(service, 'failureService')
  /** @public */
  startService = (service: WindowsService) => this.run(service, 'startService')
  /** @public */
  deleteService = (service: WindowsService) => this.change(service, 'deleteService')
  enableService = (service: WindowsService) => this.change(service, 'enableService')

  private async change(service: WindowsService, operation: Operation): Promise<true> {
    const result = await this.run(service, operation)
    if (result !== true) throw result
    return result
  }
}

function logServiceError(name: string, error: CommandError) {
  const { code, message } = error
  if (message.includes('service name is invalid')) log('[error] service name is invalid')
  else if (code === 2 && message.includes('already been started')) log(`[error] ${name} is already running`)
  else if (code !== 2 && /Administrator access|Access is denied/.test(message)) {
    log('[error] Permission Denied. Requires administrative privileges.')
  } else log(`[error] ${error}`)
}

/** The table's columns by position, since their headers are in the system's language. */
const COLUMNS: Record<number, string> = { 0: 'serviceName', 2: 'sessionName', 3: 'session', 4: 'memory' }

function readProcessList(output: string): ProcessRecord[] {
  const [header = [], ...rows] = output
    .split('\r\n')
    .slice(0, -1)
    .map((line) => line.slice(1, -1).split('","'))
  const names = header.map((title, at) => COLUMNS[at] ?? title.replaceAll(' ', ''))
  return rows.map((row) => Object.fromEntries(names.map((name, at) => [name, row[at] ?? ''])) as ProcessRecord)
}

/** Where each service's program lies. */
const programs: Record<SystemServiceName, () => string | Promise<string>> = {
  DunmereService: PathUtil.getDunmereServicePath,
  quorSyncService: PathUtil.getSyncServicePath,
}

/** Answers the pages' questions about services. */
export function answerServiceQuestions() {
  const manager = WinServicesManager.getInstance()
  handle('winServices/isRunning', async (_page, name) => {
    if (!manager.isSupport) return true
    const status = await manager.getServiceStatus(name)
    return status === WinServiceStatus.STARTED || status === WinServiceStatus.UNKNOW
  })
  handle('winServices/open', async (_page, name) => {
    manager.openService({ name, description: name, script: await programs[name]() })
  })
  handle('winServices/checkProcessStatus', (_page, imageNames) => manager.checkProcessStatus(imageNames))
}
