/** The server addresses that the main process uses, and the switch file from which every window learns its environment. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseIni } from '@/base/main/ini-file'
import { appPaths } from '@/platform/main/app-paths'
import { answerLookup } from '@/platform/main/channels'
import { isMac } from '@/platform/main/facts'
import { ServerConfig, type RuntimeConfig } from '../common/api-config'
import '../common/switch-host'

const MAC_SWITCH_FILE = '/Library/Preferences/brolane/switch_host.ini'

export class ApiConfig extends ServerConfig {
  static getInstance = () => instance

  override init(): RuntimeConfig {
    const config = super.init()
    globalThis.__log?.info(config)
    return config
  }
}

/** Created at load time, before the country is looked up, so it uses the country of the last run. */
const instance = new ApiConfig({ switchHost: readSwitchHost })

/** @public */
export default instance

/** Lets windows ask for the environment. */
export function shareSwitchHost() {
  answerLookup('data/switchHost', readSwitchHost)
  answerLookup('data/switchSection', readIniConfig)
}

/** The server address that the switch file names. Without a readable file the program uses the production servers. */
function readSwitchHost(): string {
  return readIniConfig().Host ?? ''
}

/** The program's section of the switch file; empty when the file is missing or unreadable. @public */
export function readIniConfig(): Record<string, string> {
  try {
    return parseIni(readFileSync(switchFile(), 'utf8')).Brolane ?? {}
  } catch {
    return {}
  }
}

/** On Windows it lies beside the executable, which is two levels above `APP_DIR` where that is set. */
function switchFile(): string {
  if (isMac()) return MAC_SWITCH_FILE
  const { APP_DIR } = process.env
  return join(APP_DIR ? join(APP_DIR, '..', '..') : appPaths.exeDir, 'switch_host.ini')
}
