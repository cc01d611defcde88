/** The user's language and country, as set in the system. */
import { runCommandSync } from './commands'
import { isMac } from './facts'

interface SystemLocale {
  /** The language with the country that it is named after, such as "zh-CN". */
  language: string
  /** Two letters; undefined when the system names no country. */
  country?: string
}

let read: SystemLocale | undefined

export const systemLanguage = () => (read ??= readLocale()).language
export const systemCountry = () => (read ??= readLocale()).country

/** Node's own answer, but "und" when a variable such as LC_ALL is set and empty. That counts as not set elsewhere. */
function environmentLanguage(): string {
  if (navigator.language !== 'und') return navigator.language
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  const [name = 'en_US'] = /^[a-z]{2,3}(_[A-Z]\w+)*/.exec(LC_ALL || LC_MESSAGES || LANG || '') ?? []
  return name.replaceAll('_', '-')
}

/** Node takes its locale from the environment, where a Mac's terminal puts it, but not what starts the applications. */
function readLocale(): SystemLocale {
  const settings = isMac() ? macSettings() : ''
  const [, language = environmentLanguage()] = /AppleLanguages =\s*\(\s*"?([\w-]+)/.exec(settings) ?? []
  // A region that doesn't go with the language may stand behind it: "en_US@rg=dezzzz" is used in Germany.
  const [, locale = environmentLanguage(), region] =
    /AppleLocale = "?([\w-]+)(?:@[^"\n]*\brg=([a-z]{2})zzzz)?/.exec(settings) ?? []
  const country = region?.toUpperCase() ?? new Intl.Locale(locale.replaceAll('_', '-')).region
  return { language: isMac() ? withUsualCountry(language) : language, country }
}

function macSettings(): string {
  try {
    return runCommandSync('defaults', ['read', '-g'])
  } catch {
    return ''
  }
}

/** macOS adds the user's own country to each language: "zh-Hans-DE" is read by somebody in Germany. */
function withUsualCountry(name: string): string {
  const { language, script } = new Intl.Locale(name)
  return `${language}-${new Intl.Locale(language, { script }).maximize().region}`
}
