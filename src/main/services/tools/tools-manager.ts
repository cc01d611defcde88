/** `ToolsManager`: asks the maker's tools program to open a web page, or to repair the system services. */
import type { ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { commonLog } from '@/base/common/log'
import { PathUtil } from '@/base/main/paths'
import { startProgram } from '@/platform/main/commands'
import { openAddress } from '@/platform/main/desktop'
import { isMac } from '@/platform/main/facts'

/** There is none for macOS. */
export const TOOLS_PROGRAM = 'brolane_.exe'

export class ToolsManager {
  private static instance?: ToolsManager

  readonly executePath = isMac() ? PathUtil.getSirvanePath() : join(PathUtil.getSirvanePath(), TOOLS_PROGRAM)
  /** The process of the last start. Nothing waits for it. */
  ToolsProcessSpawn?: ChildProcess

  static getInstance() {
    return (this.instance ??= new this())
  }

  private constructor() {
    commonLog(`tools path is: ${this.executePath}`)
  }

  /** Where the tools program isn't installed, the system opens the page itself. */
  openBrower({ url }: { url: string }) {
    if (!isMac() && existsSync(this.executePath)) this.run(url, 'toast err: ')
    else openAddress(url)
  }

  repairService() {
    this.run('repairService', `${TOOLS_PROGRAM} repairService  err: `)
  }

  private run(argument: string, failure: string) {
    // A repair that has begun is finished also when this program ends meanwhile.
    this.ToolsProcessSpawn = startProgram(this.executePath, [argument], { stdio: 'ignore', detached: true })
    this.ToolsProcessSpawn.on('error', (error) => commonLog(failure + error))
  }
}
