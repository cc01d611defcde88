/** The control kit's own words in the program's languages, such as the names of months. */
import ar from 'element-plus/es/locale/lang/ar-eg.mjs'
import en from 'element-plus/es/locale/lang/en.mjs'
import hi from 'element-plus/es/locale/lang/hi.mjs'
import id from 'element-plus/es/locale/lang/id.mjs'
import ms from 'element-plus/es/locale/lang/ms.mjs'
import ru from 'element-plus/es/locale/lang/ru.mjs'
import th from 'element-plus/es/locale/lang/th.mjs'
import zhCn from 'element-plus/es/locale/lang/zh-cn.mjs'
import zhTw from 'element-plus/es/locale/lang/zh-tw.mjs'
import type { Language } from 'element-plus/es/locale/index.mjs'

/** By the program's locale ids. */
export const controlTexts: Record<string, Language | undefined> = {
  ar_EG: ar,
  en_US: en,
  hi_IN: hi,
  in_ID: id,
  ms_MY: ms,
  ru_RU: ru,
  th_TH: th,
  zh_CN: zhCn,
  zh_TW: zhTw,
}
