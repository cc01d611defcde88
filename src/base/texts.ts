/**
 * The page's texts: `t('home.que-ding')` in scripts, `$t('home.que-ding')` in templates. A text that is looked up while
 * something is shown or computed follows each switch of the language. A language is loaded when it is first shown.
 */
import { computed, shallowReactive, shallowRef, type Plugin } from 'vue'
import config from '../lang/en_US/config.json'
import home from '../lang/en_US/home.json'
import { isWeb } from './common/build'
import { DEFAULT_LANGUAGE, isKnownLanguage } from './common/languages'
import { Storage } from './common/storage'

type Pack = Readonly<Record<string, string>>

/** The text's family and key, joined by a dot. */
export type TextKey = `config.${keyof typeof config}` | `home.${keyof typeof home}`

const files = import.meta.glob<Pack>(['../lang/*/*.json', '!../lang/en_US/*'], { import: 'default' })

/** By language and family. English is always there: it stands in for whatever another language lacks. */
const packs = shallowReactive<Record<string, Pack | undefined>>({ 'en_US/config': config, 'en_US/home': home })

const chosen = shallowRef<string>()

/** The active language. Computed lazily, because the page's `Storage` isn't ready when this module loads. */
export const locale = computed(() => chosen.value ?? getDefaultLanguage())

/** Fetches what the language needs to be shown. Until then a page shows English. */
export async function loadTexts(region = locale.value) {
  const load = async (pack: string) => (packs[pack] ??= await files[`../lang/${pack}.json`]?.())
  await Promise.all([load(`${region}/config`), load(`${region}/home`)])
}

let latest: string | undefined

/** Shows the language once its texts are there; of several calls the last one counts. */
export async function setLocale(region: string) {
  latest = region
  await loadTexts(region)
  if (region === latest) chosen.value = region
}

/** The text in the active language, else in English, with {0}, {1}, {2} replaced by the arguments. */
export function t(key: TextKey, ...args: (string | number | undefined)[]): string {
  return cutText(key)
    .map((part, index) => (index % 2 ? (args[Number(part)] ?? '') : part))
    .join('')
}

/** The text cut at its placeholders: text, number of a placeholder, text, number ... */
export function cutText(key: TextKey): string[] {
  return (find(locale.value, key) ?? find(DEFAULT_LANGUAGE, key) ?? key).split(/\{(\d)\}/)
}

function find(region: string, key: string): string | undefined {
  const [family, name] = key.split('.')
  // An empty text counts as none.
  return packs[`${region}/${family}`]?.[name!] || undefined
}

/** Whether a text exists, for keys that are built from a server's answer. */
export function hasText(key: string): key is TextKey {
  return find(DEFAULT_LANGUAGE, key) !== undefined
}

/** The stored language, whatever it is, else the system's. */
export function getDefaultLanguage(): string {
  return Storage.getItem('currentLanguage') || getLocale()
}

/** The language of the system, English when there are no texts in it. @public */
export function getLocale(): string {
  // In the desktop's browser all formatters report one locale, and the first date formatter takes 20 ms to make.
  const formatter = isWeb ? new Intl.DateTimeFormat() : new Intl.PluralRules()
  const system = formatter.resolvedOptions().locale.replaceAll('-', '_')
  if (system === 'id_ID') return 'in_ID'
  if (system.startsWith('zh_Hans')) return 'zh_CN'
  if (system.startsWith('zh_Hant')) return 'zh_TW'
  return isKnownLanguage(system) ? system : DEFAULT_LANGUAGE
}

/** Gives every template `$t`. */
export const texts: Plugin = {
  install(app) {
    app.config.globalProperties.$t = t
    void loadTexts()
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $t: typeof t
  }
}
