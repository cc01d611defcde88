/*
 * Checks how language and country are derived from a Mac's recorded `defaults` output and,
 * elsewhere, from environment variables. Each case loads the modules afresh, because the first
 * answer is kept for the life of the module.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

const settings = (language: string, locale: string) => `{
    AppleAccentColor = 4;
    AppleLanguages =     (
        ${language},
        "en-DE"
    );
    AppleLocale = ${locale};
}`

test.each([
  ['"zh-Hans-DE"', '"zh-Hans_DE"', 'zh-CN', 'DE'],
  ['"zh-Hant-HK"', '"zh-Hant_TW@calendar=roc"', 'zh-TW', 'TW'],
  ['en', '"en_FR"', 'en-US', 'FR'],
  ['"en-US"', '"en_US@calendar=gregorian;rg=dezzzz"', 'en-US', 'DE'],
])('a Mac set to %s and %s speaks %s in %s', async (set, locale, language, country) => {
  // Has to precede the imports: the faked platform and command must reach the same module
  // instances that `system-locale` loads.
  vi.resetModules()
  const { pretend } = await import('./facts')
  const { answerCommand } = await import('./recorded-commands')
  const { systemCountry, systemLanguage } = await import('./system-locale')
  onTestFinished(pretend({ platform: 'darwin' }))
  onTestFinished(answerCommand('defaults', settings(set, locale)))
  expect([systemLanguage(), systemCountry()]).toEqual([language, country])
})

test.each([
  ['zh_CN.UTF-8', 'zh-CN', 'CN'],
  ['C.UTF-8', 'en-US', 'US'],
])('with an empty LC_ALL the language is that of LANG, %s', async (LANG, language, country) => {
  vi.resetModules()
  // Only "und" leads on to the variables. "C.UTF-8" has no lowercase language at its start, so
  // "en_US" is used.
  vi.stubGlobal('navigator', { language: 'und' })
  vi.stubEnv('LC_ALL', '')
  vi.stubEnv('LC_MESSAGES', '')
  vi.stubEnv('LANG', LANG)
  const { systemCountry, systemLanguage } = await import('./system-locale')
  expect([systemLanguage(), systemCountry()]).toEqual([language, country])
})
