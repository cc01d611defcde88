/*
 * Checks the lookup of texts, their fallback to English, the switch of language in a mounted page
 * and the choice of the first language. The active language is module state that outlives a test,
 * so tests that look up texts set it first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { memoryBackend, Storage, setStorageBackend } from './common/storage'
import { LinkedText } from './linked-text'
import { getDefaultLanguage, hasText, setLocale, t, texts } from './texts'

// An empty store for each test, so that a language stored by one doesn't decide the next.
beforeEach(() => setStorageBackend(memoryBackend()))
afterEach(() => vi.restoreAllMocks())

test('placeholders are filled by their number', async () => {
  await setLocale('en_US')
  expect(t('home.pc-find-more-device', 'A', 'B')).toBe('B on A to find more devices')
  expect(t('home.device-unlock-try', 'Tablet')).toBe(
    'Your Tablet screen is locked. Unlock the Tablet screen and try again.',
  )
  expect(t('config.and', '', '')).toBe(' and ')
  // A placeholder without an argument becomes empty, hence the bare brackets.
  expect(t('home.ke-lian-jie-de-device-count', 'Phone')).toBe('Available Phone ()')
  // Arguments go in after the text is cut, so placeholders and replacement patterns inside them
  // stay as they are.
  expect(t('home.dian-nao-yi-duan-kai-lian-jie', '{0} $& {1}')).toBe('Disconnected from {0} $& {1}')
})

test('a language without texts shows the English ones', async () => {
  await setLocale('fr_FR')
  expect(t('home.qu-xiao')).toBe('Cancel')
  expect(hasText('home.setDigFeedBackListLabel6')).toBe(true)
  expect(hasText('home.setDigFeedBackListLabel1')).toBe(false)
})

test('what is shown follows a switch of the language, links inside sentences included', async () => {
  await setLocale('en_US')
  const link = () => h('a', t('home.open-ble'))
  const page = document.createElement('div')
  const app = createApp({
    render() {
      return [this.$t('home.que-ding'), h(LinkedText, { text: 'home.pc-find-more-device' }, { 0: () => 'PC', 1: link })]
    },
  })
  app.use(texts).mount(page)
  expect(page.innerHTML).toContain('OK<a>Turn on Bluetooth</a> on PC to find more devices')
  // Not awaited: the next call overtakes it, and its texts may arrive but must not be shown.
  void setLocale('ar_EG')
  await setLocale('zh_CN')
  await nextTick()
  expect(page.innerHTML).toContain('确定PC<a>打开蓝牙</a>可发现更多设备')
  app.unmount()
})

test.each([
  ['id-ID', 'in_ID'],
  ['zh-Hans-CN', 'zh_CN'],
  ['zh-Hant-TW', 'zh_TW'],
  ['ar-EG', 'ar_EG'],
  ['zh-HK', 'en_US'],
  ['en-GB', 'en_US'],
])('a system in %s starts in %s, unless a language is stored', (system, expected) => {
  // Read before the spy is set, which replaces this very method; only the locale is then
  // exchanged.
  const options = new Intl.PluralRules().resolvedOptions()
  vi.spyOn(Intl.PluralRules.prototype, 'resolvedOptions').mockReturnValue({ ...options, locale: system })
  expect(getDefaultLanguage()).toBe(expected)
  Storage.setItem('currentLanguage', 'ru_RU')
  expect(getDefaultLanguage()).toBe('ru_RU')
})
