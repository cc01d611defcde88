/** `config.ini`, which the installer writes on Windows: whether usage may be reported, and the first start's language. */
import { join } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { isWindows } from '@/platform/main/facts'
import { Storage } from '../common/storage'
import { initLang } from './first-language'
import { readIni } from './ini-file'

/** The file's section, named like the program's data folder. */
export const CONFIG_SECTION = 'halvorn'

export const configIniPath = () => join(appPaths.userData, 'config.ini')

export async function getIniData() {
  if (!isWindows()) return
  const path = configIniPath()
  __log.info(`windows iniPath:${path}`)
  try {
    const values = (await readIni(path))[CONFIG_SECTION] ?? {}
    if (values.BuriedPointConfigure) {
      Storage.setItem('reportGameSwitch', values.BuriedPointConfigure)
      __log.info(' find values.BuriedPointConfigure success')
    } else {
      __log.info('con not find values.BuriedPointConfigure')
      defaultReportSwitch(0)
    }
    initLang(values.LanguageID)
  } catch (error) {
    __log.info(`read inifo error:${JSON.stringify(error)}`)
    __log.info(`read inifo error:${error}`)
    defaultReportSwitch(1)
  }
}

/** Where the file can't keep the user's choice, the stored one must outlive the start. */
function defaultReportSwitch(value: 0 | 1) {
  if (!Storage.has('reportGameSwitch')) Storage.setItem('reportGameSwitch', value)
}
