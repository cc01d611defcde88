/** The control kit's own words, such as the names of months, in the page's language: fetched when they are first needed. */
import type { Language } from 'element-plus/es/locale/index.mjs'
import { shallowRef, watch, type ShallowRef } from 'vue'
import { locale } from '@/base/texts'

/** By the program's locale ids. English is built in. */
const LANGUAGES: Record<string, () => Promise<{ default: Language }>> = {
  ar_EG: () => import('element-plus/es/locale/lang/ar-eg.mjs'),
  hi_IN: () => import('element-plus/es/locale/lang/hi.mjs'),
  in_ID: () => import('element-plus/es/locale/lang/id.mjs'),
  ms_MY: () => import('element-plus/es/locale/lang/ms.mjs'),
  ru_RU: () => import('element-plus/es/locale/lang/ru.mjs'),
  th_TH: () => import('element-plus/es/locale/lang/th.mjs'),
  zh_CN: () => import('element-plus/es/locale/lang/zh-cn.mjs'),
  zh_TW: () => import('element-plus/es/locale/lang/zh-tw.mjs'),
}

/** For the root view to provide as `localeContextKey`; follows each switch of the language. */
export function useControlTexts(): ShallowRef<Language | undefined> {
  const texts = shallowRef<Language>()
  watch(
    locale,
    async (region) => {
      const language = (await LANGUAGES[region]?.())?.default
      if (region === locale.value) texts.value = language
    },
    { immediate: true },
  )
  return texts
}
