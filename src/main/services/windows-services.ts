/**
 * `WinServicesManager`: asks Windows about the maker's connect and sync services and installs and starts them. What
 * needs administrator rights runs through the elevation script, which asks the user.
 */
import { EventEmitter } from 'node:events'
import { commonLog } from '@/base/common/log'
import { PathUtil } from '@/base/main/paths'
import { WinServiceStatus, type SystemServiceName } from '@/helper-programs/common/system-services'
import { handle } from '@/platform/main/channels'
import { runCommand } from '@/platform/main/commands'
import { facts, isWindows } from '@/platform/main/facts'

const FIRST_SUPPORTED_RELEASE = 7
const DOES_NOT_EXIST = 1060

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

  /** Runs a command with administrator rights. */
  static async execute(command: string[]): Promise<void> {
    const elevate = PathUtil.getElevatePath()
    log(` cmd: "${elevate}" ${command.join(' ')}`)
    // cmd strips the outer quotes from a line that begins with a quote; "call" in front prevents that.
    await runCommand('cmd', ['/c', 'call', elevate, ...command])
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
    service.once('install', async () => {
      await this.failureService(service)
      await this.startService(service)
    })
    void this.bringUp(service)
    return service
  }

  private async bringUp(service: WindowsService) {
    const status = await this.getServiceStatus(service.options.name)
    if (status === WinServiceStatus.NOT_STARTED) {
      log('[openService] delete service start')
      try {
        await this.deleteService(service)
      } catch (error) {
        return log(`[deleteService] err: ${error}`)
      }
    }
    const isMissing = status === WinServiceStatus.NOT_STARTED || status === WinServiceStatus.NOT_INSTALLED
    if (isMissing) await this.installService(service)
  }

  async installService(service: WindowsService): Promise<void> {
    const { name, script } = service.options
    // Without quotes of its own, Windows would first try C:\Program.exe for a path below C:\Program Files.
    const settings = ['binpath=', `"${script}"`, 'type=', 'own', 'start=', 'auto', 'displayname=', name]
    try {
      await WinServicesManager.execute(['sc', 'create', name, ...settings])
      log('[installService] cmd succ')
      service.emit('install')
    } catch (error) {
      log(`[installService] err: ${error}`)
      service.emit('error', error as CommandError)
    }
  }

  /** Tells Windows to restart the service when it fails. Returns the error instead of rejecting. */
  async failureService({ options }: WindowsService): Promise<unknown> {
    const restarts = 'actions=restart/1000/restart/1000/restart/1000'
    try {
      await WinServicesManager.execute(['sc', 'failure', options.name, 'reset=86400', restarts])
      log('[failureService] cmd succ')
      return true
    } catch (error) {
      log(`[failureService] err: ${error}`)
      return error
    }
  }

  async startService(service: WindowsService): Promise<void> {
    try {
      await WinServicesManager.execute(['NET', 'START', service.options.name])
      log('[startService] cmd succ')
      service.emit('start')
    } catch (error) {
      service.emit('error', error as CommandError)
    }
  }

  deleteService(service: WindowsService): Promise<true> {
    return this.change(service, 'deleteService', ['sc', 'delete', service.options.name])
  }

  enableService(service: WindowsService): Promise<true> {
    return this.change(service, 'enableService', ['sc', 'config', service.options.name, 'start=auto'])
  }

  private async change(service: WindowsService, operation: string, command: string[]): Promise<true> {
    try {
      await WinServicesManager.execute(command)
      log(`[${operation}] cmd succ`)
      return true
    } catch (error) {
      service.emit('error', error as CommandError)
      throw error
    }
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
