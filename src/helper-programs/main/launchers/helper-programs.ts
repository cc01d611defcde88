/** The launchers of the native helper programs that need no more than a command line. */
import { PORTS } from '@/base/common/ports'
import { commonLog } from '@/base/common/log'
import { PathUtil } from '@/base/main/paths'
import { startProgram } from '@/platform/main/commands'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { registrationPath } from '../registration'
import { ApplicationProcess, programPath, type LaunchParams } from './application-process'

export class exampleProcessMain extends ApplicationProcess {
  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    return this.start([appHashId, JSON.stringify(params ?? {})])
  }
}

export class XDFSServerProcessMain extends ApplicationProcess {
  override get executePath() {
    return programPath({ windows: 'xdfs/xdfsServer.exe' })
  }

  protected override async launchWorkerProcess(appHashId: string) {
    const port = String(ConnectionConstants.XDFS_PC_PORT)
    const args = ['--port', port, '--log', PathUtil.getXDFSLogPath(), '--appID', appHashId]
    commonLog(`[connectionModule][XDFSServerProcessMain] launchWorkerProcess: ${args.join(' ')}`)
    return this.start(args)
  }
}

export class XDFSClientProcessMain extends ApplicationProcess {
  override get executePath() {
    return programPath({ windows: 'xdfs/xdfs.exe' })
  }

  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    const port = String(ConnectionConstants.XDFS_MOBILE_DEVICE_PORT)
    const log = PathUtil.getXDFSLogPath()
    const args = ['--des', String(params.desPath), '--port', port, '--log', log, '--appID', appHashId]
    commonLog(`[connectionModule][XDFSClientProcessMain] launchWorkerProcess: ${args.join(' ')}`)
    return this.start(args)
  }
}

/** Remote control goes on when this program has ended. */
export class RemoteControlMain extends ApplicationProcess {
  override get executePath() {
    return programPath({
      windows: 'roreVidovuv/rorevidovuv.exe',
      mac: 'roreVidovuv/rorevidovuv.app/Contents/MacOS/rorevidovuv',
    })
  }

  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    commonLog(
      `[connectionModule][RemoteControlMain] launchWorkerProcess: appHashId=${appHashId},params=${JSON.stringify(params)}`,
    )
    const program = this.start([appHashId, `startTime=${params.startTime}`], { detached: true })
    program.unref()
    return program
  }
}

/** The window that shows the progress of files on their way to a phone. */
export class TindrelProcessMain extends ApplicationProcess {
  override get executePath() {
    return programPath({ windows: 'quorScreen/Tindrel.exe', mac: 'quorScreen/Osmerin.app/Contents/MacOS/Osmerin' })
  }

  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    if (typeof params !== 'object' || params === null) {
      commonLog(`[TindrelProcessMain] (hashId=${appHashId}) launchMirrorProcess Parameter type error`)
      throw new Error('Parameter type error')
    }
    const { fromName, ip, port, target, source, fileCount, fileSize } = params
    const values = ip
      ? [fromName, 'SDK_and_WebSocket', '1', appHashId, ip, port, target, source, fileCount, fileSize]
      : [fromName, '1', '1', appHashId, fileCount, fileSize]
    const args = values.map(String)
    commonLog(
      `[connectionModule][TindrelProcessMain] (hashId=${appHashId}) launchWorkerProcess params:${JSON.stringify(args)}`,
    )
    return this.start(args)
  }
}

/** Photo backup. It takes the quotes around its values as part of them. */
export class BackupApplicationMain extends ApplicationProcess {
  override get executePath() {
    return programPath({ windows: 'Backup/QuorBackup.exe', mac: 'Backup/QuorBackup' })
  }

  protected override async launchWorkerProcess(appHashId: string) {
    const args = [
      `--port=${PORTS.localServer}`,
      `--uri="${registrationPath('backup', appHashId)}"`,
      `--logPath="${PathUtil.getQuorBackupLogPath()}"`,
    ]
    commonLog(
      `[connectionModule][BackupApplicationMain] launchWorkerProcess: executePath=${this.executePath} ${args.join(' ')}`,
    )
    return this.start(args)
  }
}

export class QuorScreenCaptureProcessMain extends ApplicationProcess {
  override get executePath() {
    return programPath({
      windows: 'quorScreen/quorScreenCapture.exe',
      mac: 'quorScreen/quorScreenCapture.app/Contents/MacOS/quorScreenCapture',
    })
  }

  protected override async launchWorkerProcess(appHashId: string, params: LaunchParams) {
    commonLog(
      `[QuorScreenCaptureProcessMain] (hashId=${appHashId}) executePath:${this.executePath}, params: ${JSON.stringify(params)}`,
    )
    return this.start([appHashId])
  }
}

/** Starts the connect service's SDK program, once at the start of this program. It isn't tracked, and lives on. */
export class DunmereServiceSDKProcessMain {
  private static instance?: DunmereServiceSDKProcessMain

  static getInstance() {
    return (this.instance ??= new this())
  }

  launchWorkerProcess() {
    const path = programPath({ windows: 'DunmereService/x64/DunmereServiceSDK.exe' })
    commonLog(`[connectionModule][DunmereServiceSDKProcessMain] path is ${path}`)
    if (!path) return
    startProgram(path, ['--LogDir', PathUtil.getLogRootPath()], { stdio: 'ignore', detached: true }).unref()
  }
}
