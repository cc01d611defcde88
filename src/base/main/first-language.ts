/** Chooses the language of the first start. */
import { systemLanguage } from '@/platform/main/system-locale'
import { DEFAULT_LANGUAGE, isRtlLanguage, LangMap } from '../common/languages'
import { Storage } from '../common/storage'

/** Goes by the Windows language id, else by the system's locale. A language that the user has chosen stays. */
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
