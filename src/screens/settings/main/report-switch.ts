/** Keeps the analytics switch in `config.ini`, where the installer has put its first value. */
import { CONFIG_SECTION, configIniPath } from '@/base/main/config-ini'
import { readIni, writeIniValue } from '@/base/main/ini-file'
import { isWindows } from '@/platform/main/facts'

/** One write after the other, so that the last position of the switch is the one that stays. */
let writing = Promise.resolve()

export function saveReportSwitch(isOn: boolean): Promise<void> {
  if (isWindows()) writing = writing.then(() => write(isOn))
  return writing
}

/** The file is the installer's: without it, or without its section, none is made. */
async function write(isOn: boolean) {
  const path = configIniPath()
  try {
    if (!(await readIni(path))[CONFIG_SECTION]) throw new Error(`there is no section "${CONFIG_SECTION}"`)
    await writeIniValue(path, CONFIG_SECTION, 'BuriedPointConfigure', isOn ? '1' : '0')
    __log.info('writ config success')
  } catch (error) {
    __log.info(`writ config err:${error}`)
  }
}
