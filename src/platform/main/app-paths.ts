/** The folders that the program uses. TOLVANE_DATA names another application-data directory. */
import { existsSync } from 'node:fs'
import os from 'node:os'
import { join, resolve } from 'node:path'
import { facts } from './facts.ts'

/** Also the name of the program's own folder in the application-data directory. */
export const APP_NAME = 'halvorn'

let executableFolder = resolve('dist')

/** Sets the folder in which the program is installed. Called by the main process's entry. */
export function installedIn(folder: string) {
  executableFolder = folder
}

export const appPaths = {
  /** The per-user application-data directory of the system. */
  get appData(): string {
    return resolve(process.env.TOLVANE_DATA || systemAppData())
  },
  /** The program's own folder in it. */
  get userData(): string {
    return join(appPaths.appData, APP_NAME)
  },
  /** The folder in it that the program shares with the maker's other programs, such as the sync service. */
  get sharedData(): string {
    return join(appPaths.appData, 'brolane')
  },
  get exeDir(): string {
    return executableFolder
  },
  get pages(): string {
    return join(executableFolder, 'pages')
  },
  /** What starts the program: the launcher of its package, or else the one that the build puts beside its folders. */
  get exePath(): string {
    const [packaged, built] =
      process.platform === 'win32' ? ['Tolvane.exe', 'tolvane.cmd'] : ['../MacOS/tolvane', 'tolvane']
    return join(executableFolder, existsSync(join(executableFolder, packaged)) ? packaged : built)
  },
  get resources(): string {
    return facts.platform === 'darwin' ? resolve(executableFolder, '../Resources') : executableFolder
  },
  home: os.homedir(),
  get documents(): string {
    return join(os.homedir(), 'Documents')
  },
}

function systemAppData(): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(os.homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(os.homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(os.homedir(), '.config')
}
