import { afterEach, expect, test, vi } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { eventBus } from '@/base/event-bus'
import { useCommonStore } from './common-store'
import { LanguageManager } from './language-manager'

afterEach(() => void vi.useRealTimers())

test.each([
  ['ar_EG', 'ar_EG', 'rtl'],
  ['zh_CN', 'zh_CN', 'ltr'],
  ['xx_XX', 'en_US', 'ltr'],
  [undefined, 'ar_EG', 'rtl'],
])(
  'on an Arabic system, a page that starts with the stored language %s is in %s, written %s',
  (currentLanguage, lang, dir) => {
    const system = { ...new Intl.PluralRules().resolvedOptions(), locale: 'ar-EG' }
    vi.spyOn(Intl.PluralRules.prototype, 'resolvedOptions').mockReturnValue(system)
    setStorageBackend(memoryBackend({ currentLanguage }))
    LanguageManager.init()
    expect([document.documentElement.lang, document.documentElement.dir]).toEqual([lang, dir])
    expect([useCommonStore().lang, useCommonStore().isRtl]).toEqual([lang, dir === 'rtl'])
    expect(Storage.getItem('currentLanguage')).toBe(currentLanguage)
  },
)

test('of several changes in a row the phones hear the last one', () => {
  vi.useFakeTimers()
  const settled = vi.fn()
  eventBus.on('language-settled', settled)
  for (const region of ['zh_CN', 'en_US', 'ar_EG']) {
    LanguageManager.chooseLanguage(region)
    vi.advanceTimersByTime(30)
  }
  expect(settled).not.toHaveBeenCalled()
  vi.advanceTimersByTime(100)
  expect(settled.mock.calls).toEqual([[{ lang: 'ar_EG', isRtl: true }]])
  expect(Storage.getItem('currentLanguage')).toBe('ar_EG')
})

test('a page keeps the first answer about its region', () => {
  setStorageBackend(memoryBackend({ serverRoomLabel: 'eu1' }))
  const answers = () => [LanguageManager.getServerRoomLabel(), LanguageManager.getIsStrictComp()]
  expect(answers()).toEqual(['eu1', false])
  setStorageBackend(memoryBackend({ serverRoomLabel: 'in', isStrictComp: true }))
  expect(answers()).toEqual(['eu1', false])
})
