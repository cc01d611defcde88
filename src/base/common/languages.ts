/**
 * The nine languages of the program: which there are, in which order they are offered, and which are written from
 * right to left. The main process picks the first language by it, the pages show and switch it.
 * `docs/architecture.md` tells what a further language needs.
 */
export interface Language {
  /** The language's name in English. */
  name: string
  cName: string
  /** The locale id: what the program calls the language everywhere, and the folder of its texts. */
  region: string
  osRegion: string
  /** The Windows language id as a decimal string. */
  code: string
  isRTL: boolean
  langName?: string
  /** The language's native name. */
  displayLangName: string
}

export const DEFAULT_LANGUAGE = 'en_US'

/** These two stand first in the chooser, in this order. */
export const FixedTopLangMap: Language[] = [
  {
    name: 'China',
    cName: '简体中文',
    region: 'zh_CN',
    osRegion: 'zh_rCN',
    code: '2052',
    isRTL: false,
    langName: '简体中文',
    displayLangName: '简体中文',
  },
  {
    name: 'Traditional Chinese (Taiwan)',
    cName: 'framework.langSelect9',
    region: 'zh_TW',
    osRegion: 'zh_rTW',
    code: '1028',
    isRTL: false,
    langName: '繁体中文(台湾)',
    displayLangName: '繁體中文（台灣）',
  },
]

export const PendingSortLangMap: Language[] = [
  {
    name: 'English',
    cName: '英语',
    region: 'en_US',
    osRegion: 'us',
    code: '1033',
    isRTL: false,
    langName: '英语',
    displayLangName: 'English',
  },
  {
    name: 'Hindi',
    cName: '印地语',
    region: 'hi_IN',
    osRegion: 'hi',
    code: '1081',
    isRTL: false,
    langName: '印地语',
    displayLangName: 'हिंदी',
  },
  {
    name: 'Indonesian',
    cName: 'framework.langSelect3',
    region: 'in_ID',
    osRegion: 'in',
    code: '1057',
    isRTL: false,
    langName: '印尼语',
    displayLangName: 'Bahasa Indonesia',
  },
  {
    name: 'Russian',
    cName: '俄语',
    region: 'ru_RU',
    osRegion: 'ru',
    code: '1049',
    isRTL: false,
    displayLangName: 'Русский',
  },
  {
    name: 'Thai',
    cName: 'framework.langSelect4',
    region: 'th_TH',
    osRegion: 'th',
    code: '1054',
    isRTL: false,
    langName: '泰语',
    displayLangName: 'ไทย',
  },
  {
    name: 'Malay',
    cName: 'framework.langSelect5',
    region: 'ms_MY',
    osRegion: 'ms',
    code: '1086',
    isRTL: false,
    langName: '马来语',
    displayLangName: 'Bahasa Melayu',
  },
  {
    name: 'Arabic (Egypt)',
    cName: 'framework.langSelect14',
    region: 'ar_EG',
    osRegion: 'ar_rEG',
    code: '3073',
    isRTL: true,
    langName: '阿拉伯语',
    displayLangName: 'العربية',
  },
]

export const LangMap: readonly Language[] = [...PendingSortLangMap, ...FixedTopLangMap]

/** A locale id that begins with one of these is written from right to left. @public */
export const RTL_Lang_Set = ['ar', 'ur', 'fa', 'he', 'iw']

export function isRtlLanguage(region: string): boolean {
  return RTL_Lang_Set.some((prefix) => region.startsWith(prefix))
}

export function isKnownLanguage(region: unknown): region is string {
  return LangMap.some((language) => language.region === region)
}
