/** What `config.ini` says at start-up: whether usage may be reported, and the language of the first start. */
import { join } from 'node:path'
import { appPaths } from '@/platform/main/app-paths'
import { isWindows } from '@/platform/main/facts'
import { systemLanguage } from '@/platform/main/system-locale'
import { DEFAULT_LANGUAGE, isRtlLanguage, LangMap } from '../common/languages'
import { Storage } from '../common/storage'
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

/**
 * Chooses the first start's language by a Windows language id, else by the system's locale. A chosen language stays.
 * @public
 */
export function initLang(languageId?: string) {
  __log.info(`__initLang__: ${languageId}, true`)
  const currentLanguage = Storage.getItem('currentLanguage')
  const useLogin = JSON.stringify(Storage.getItem('useLogin') ?? {})
  __log.info(`handle-lang, useLogin: ${useLogin}, currentLanguage: ${currentLanguage}, lang: ${DEFAULT_LANGUAGE}`)
  if (currentLanguage) return
  if (languageId) return store(LangMap.find(({ code }) => code === String(languageId))?.region ?? DEFAULT_LANGUAGE)
  const known = systemRegion()
  __log.info(`handle-lang, locale: ${known}`)
  store(known)
}

/** The program's language that the system's own settings ask for. */
export function systemRegion(): string {
  const locale = systemLanguage().replaceAll('-', '_')
  return LangMap.some(({ region }) => region === locale) ? locale : DEFAULT_LANGUAGE
}

function store(language: string) {
  Storage.setItem('currentLanguage', language)
  Storage.setItem('isRtl', isRtlLanguage(language))
}
