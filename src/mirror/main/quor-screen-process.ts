/** `QuorScreenProcessMain`: the helper hub's launcher of the native mirroring program. */
import { dirname } from 'node:path'
import { isJsonObject } from '@/base/common/json'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { settleAcceleration } from '@/data/common/stored-switches'
import {
  ApplicationProcess,
  programPath,
  type LaunchParams,
} from '@/helper-programs/main/launchers/application-process'
import { startProgram } from '@/platform/main/commands'
import type { MirrorLaunchParams } from '../common/launch'
import { mirrorArguments } from './command-line'

export class QuorScreenProcessMain extends ApplicationProcess {
  override get executePath() {
    return programPath({ windows: 'quorScreen/Lumaro.exe', mac: 'quorScreen/quorScreen.app/Contents/MacOS/quorScreen' })
  }

  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    if (!isJsonObject(params)) throw new Error('Parameter type error')
    storeDefaults()
    const bounds = openMainWindow()?.getBounds()
    const args = mirrorArguments(appHashId, params as unknown as MirrorLaunchParams, bounds)
    // Not before: the command line tells whether this is the first start.
    Storage.setItem('isv3flagFn', { value: false })
    return startProgram(this.executePath, args, { cwd: dirname(this.executePath), stdio: 'ignore' })
  }
}

/** So that the settings pages show what the program runs with. */
function storeDefaults() {
  settleAcceleration()
  if (!Storage.has('encodingMode')) Storage.setItem('encodingMode', '0')
  if (!Storage.has('showInternetInfo')) Storage.setItem('showInternetInfo', true)
  if (!Storage.has('networkCompatibility')) Storage.setItem('networkCompatibility', false)
}
