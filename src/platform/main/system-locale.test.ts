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
  vi.resetModules()
  const { pretend } = await import('./facts')
  const { answerCommand } = await import('./recorded-commands')
  const { systemCountry, systemLanguage } = await import('./system-locale')
  onTestFinished(pretend({ platform: 'darwin' }))
  onTestFinished(answerCommand('defaults', settings(set, locale)))
  expect([systemLanguage(), systemCountry()]).toEqual([language, country])
})
