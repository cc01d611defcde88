/** Where every helper program, service and log folder lies. */
import { dirname, join, resolve } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { runCommand } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'

const ENVIRONMENT_KEY = 'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment'

function logged(label: string, path: string): string {
  globalThis.__log?.info(label + path)
  return path
}

const beside = (...parts: string[]) => join(appPaths.exeDir, ...parts)
const logFolder = (name: string) => join(appPaths.userData, 'log', name)

export const PathUtil = {
  getAppDataPath: () => dirname(appPaths.appData),
  getAppDataRoamingPath: () => appPaths.appData,
  getLogRootPath: () => logged('log root path: ', join(appPaths.userData, 'log')),
  getSyncServiceLogPath: () => logged('sync service log path: ', logFolder('sync_service_log')),
  getFrameworkLogPath: () => logged('framework log path: ', logFolder('framework_log')),
  getMirrorScreenLogPath: () => logged('mirror screen log path: ', logFolder('mirrorscreen_log')),
  getXDFSLogPath: () => logFolder('xdfs_log'),
  getRelayLogPath: () => logFolder('relay_log'),
  getQuorBackupLogPath: () => logFolder('backup_log'),
  getQuorScreenExePath: () => logged('quorScreen path is: ', beside('quorScreen')),
  getRoreVidovuvExePath: () => logged('roreVidovuv path is: ', beside('roreVidovuv')),
  getUpdateApkPath: () => (isMac() ? resolve(appPaths.exeDir, '../Resources/updateApk') : beside('updateApk')),
  /** The folder of the toast programs. */
  getSirvanePath: () => (isMac() ? resolve(appPaths.exeDir, '../MacOS') : appPaths.exeDir),
  getAdbExePath: () => appPaths.exePath,
  getSyncServicePath: () => logged('quorSyncService path: ', beside('syncService', 'quorSyncService.exe')),
  getElevatePath: () =>
    logged(
      'getElevatePath path: ',
      beside('resources', 'app.unpacked', 'service-installer', 'bin', 'elevate', 'elevate.cmd'),
    ),
  getTelnetPath: () => resolve(appPaths.exeDir, '../Resources/telnet/telnet'),

  /** Only logs where the program lies. */
  getDevRootPath() {
    const { appData, exeDir, exePath, userData } = appPaths
    for (const [name, path] of Object.entries({ appData, exeDir, exePath, userData })) logged(`${name}: `, path)
    PathUtil.getQuorScreenExePath()
  },

  /** The connect service's program for this processor. A failed query keeps the 32-bit one. */
  async getDunmereServicePath(): Promise<string> {
    let program = join('win32', 'DunmereService.exe')
    try {
      const output = await runCommand('reg', ['query', ENVIRONMENT_KEY, '/v', 'PROCESSOR_ARCHITECTURE'])
      globalThis.__log?.info(`reg query stdout: ${output}`)
      if (/AMD64|X64/.test(output)) program = join('x64', 'DunmereService_x64.exe')
    } catch (error) {
      globalThis.__log?.info(`reg query err: ${error}`)
    }
    return logged('DunmereService path: ', beside('DunmereService', program))
  },
}
