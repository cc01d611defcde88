/** The two tools of the mirroring program that run at the start of this one, on Windows. */
import { join } from 'node:path'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { appPaths } from '@/platform/main/app-paths'
import { runHelperProgram, startProgram } from '@/platform/main/commands'
import { isWindows } from '@/platform/main/facts'

/** The pre-detector's exit code that asks for its repair program. */
const NEEDS_TAMBERLIN = 22

const folder = () => join(appPaths.exeDir, 'quorScreen')

/** Checks once whether mirroring can work on this computer, and runs the repair program if not. */
export function startTamberlin() {
  if (!isWindows()) return
  const cwd = folder()
  commonLog(`quorPreDetector path:${cwd}`)
  const detector = startProgram(join(cwd, 'quorPreDetector.exe'), [], { cwd, stdio: 'ignore' })
  detector.on('error', (error) => commonLog(`quorPreDetector error: ${error}`))
  detector.once('close', (code) => {
    const isNeeded = code === NEEDS_TAMBERLIN
    commonLog(`[Tamberlin reset and code]:${code} and isClose: ${isNeeded}`, 'error')
    if (!isNeeded) return
    const repair = startProgram(join(cwd, 'Tamberlin.exe'), [], { cwd, stdio: 'ignore', detached: true })
    repair.on('error', (error) => commonLog(`Tamberlin reset error: ${error}`))
  })
}

/** Stores which live-broadcast programs are installed; "" when that can't be found out. */
export async function getLiveBroadcastSoftwares(): Promise<void> {
  if (!isWindows()) return
  const cwd = folder()
  commonLog(`Quenwick path:${cwd}`)
  let found: string | unknown[] | undefined
  try {
    const output = await runHelperProgram(join(cwd, 'Quenwick.exe'), ['-LiveBroadcastSoftwares'], { cwd })
    found = JSON.parse(output).LiveBroadcastSoftwares
  } catch (error) {
    commonLog(`Quenwick error: ${error}`)
  }
  Storage.setItem('liveBroadcastSoftwares', found?.length ? found : '')
}
