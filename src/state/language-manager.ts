/**
 * The page's language and region. A language that is chosen here turns the page, reaches the store, the main process
 * and every connected phone, and is remembered. Whoever chooses one also switches the texts (`setLocale`).
 */
import { eventBus } from '@/base/event-bus'
import { useDebounceFn } from '@vueuse/core'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { LanguageChange } from '@/base/common/app-messages'
import { RtlScheme } from '@/base/common/app-vocabulary'
import { isWeb } from '@/base/common/build'
import { DEFAULT_LANGUAGE, isKnownLanguage, isRtlLanguage } from '@/base/common/languages'
import { commonLog } from '@/base/common/log'
import { Storage, type StorageKey, type StoredValues } from '@/base/common/storage'
import { getDefaultLanguage } from '@/base/texts'
import { send } from '@/platform/channels'
import { useCommonStore } from './common-store'

/** Several changes within this time reach the phones as one. */
const TELL_PHONES_AFTER_MS = 100

let language = 'zh_CN'
let countryCode = 'cn'

export const LanguageManager = {
  getInstance: () => LanguageManager,

  get language() {
    return language
  },
  get countryCode() {
    return countryCode
  },
  get isRtl() {
    return isRtlLanguage(language)
  },

  /** At the page's start: the stored country, and the language that the texts start in, whose direction the page needs. */
  init() {
    const shown = getDefaultLanguage()
    language = isKnownLanguage(shown) ? shown : DEFAULT_LANGUAGE
    countryCode = Storage.getItem('countryCode') || 'cn'
    handleDom()
    sync()
  },

  chooseLanguage(region: string) {
    language = region
    handleDom()
    sync()
    if (!isWeb) {
      send(APP_MESSAGE_ENUM.APP_LANG_SCHEME_CHANGE, languageChange())
      void sendMsgDebounce()
    }
    Storage.setItem('currentLanguage', language)
    Storage.setItem('isRtl', LanguageManager.isRtl)
  },

  /** Whether the country lies under strict data-protection rules. */
  getIsStrictComp: answers('获取国家是否是强合规地区', 'isStrictComp', false),
  /** Whether the second brand's accounts are served there. */
  getIsSupportPexo: answers('获取国家是否支持pexo', 'isSupportPexo', false),
  getServerRoomLabel: answers('获取国家对应的访问机房', 'serverRoomLabel', ''),
}

const languageChange = (): LanguageChange => ({ lang: language, isRtl: LanguageManager.isRtl })

function handleDom() {
  document.documentElement.dir = LanguageManager.isRtl ? RtlScheme.RTL : RtlScheme.DEFAULT
  document.documentElement.lang = language
}

/** Tells the store. */
function sync() {
  useCommonStore().RECORD_LANG_MODE(language)
  useCommonStore().RECORD_RTL_MODE(LanguageManager.isRtl)
}

const sendMsgDebounce = useDebounceFn(() => eventBus.emit('language-settled', languageChange()), TELL_PHONES_AFTER_MS)

/** The main process stores these answers at each start. A page keeps the first that it reads. */
function answers<K extends StorageKey>(question: string, key: K, absent: StoredValues[K]): () => StoredValues[K] {
  let known: StoredValues[K] | undefined
  return () => {
    commonLog(`${question}:${known === undefined}`)
    if (known === undefined) {
      known = Storage.getItem(key) || absent
      commonLog(`Browser Country ${key}:${known}`)
    }
    return known as StoredValues[K]
  }
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The user has chosen a language, and no other since. Connected devices are told. */
    'language-settled': (change: LanguageChange) => void
  }
}
